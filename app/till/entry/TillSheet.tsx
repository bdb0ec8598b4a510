import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { IconButton } from '../../ui/controls/IconButton'
import { close } from '../../ui/controls/icons'
import { useUnsavedWork } from '../../ui/layers/unsavedWork'
import { useManagementDialog } from '../../ui/layers/useManagementDialog'
import type { Till } from '../screen/tillStore'
import { aimKeypad } from './fieldTarget'

interface TillSheetProps {
  till: Till
  title: ReactNode
  /** What is entered in it. Once that has changed, a stray press beside it does not throw it away. */
  values?: unknown
  onClose: () => void
  /** Enter in a field, or the button of the footer that submits. */
  onSubmit: () => void
  children: ReactNode
  footer: ReactNode
}

/** A form that lies over the cart alone: the keypad beside it stays in reach. Stands in a positioned element. */
export function TillSheet({ till, title, values, onClose, onSubmit, children, footer }: TillSheetProps) {
  const entered = JSON.stringify(values)
  const [opened] = useState(entered)
  const isChanged = entered !== opened
  const id = useId()
  const formElement = useRef<HTMLFormElement>(null)
  const onBack = () => {
    onClose()
    return true
  }
  useManagementDialog(id, onClose, { onBack })
  useUnsavedWork(isChanged)
  useEffect(() => {
    const form = formElement.current
    return () => {
      if (form?.isConnected) return
      till.setState(({ entry }) => ({ entry: { ...entry, keypadTarget: null } }))
    }
  }, [till])
  return (
    <div
      className="absolute inset-0 z-20 grid grid-rows-[minmax(0,1fr)] items-start justify-items-center rounded-card bg-scrim p-3"
      onPointerDown={event => {
        if (event.target === event.currentTarget && !isChanged) onClose()
      }}
    >
      <div role="dialog" aria-labelledby={`${id}-title`} data-management-dialog={id} className="ui-dialog">
        <form
          ref={formElement}
          className="contents"
          autoComplete="off"
          onFocus={event => aimKeypad(till, event)}
          onSubmit={event => {
            event.preventDefault()
            onSubmit()
          }}
        >
          <h2 id={`${id}-title`} className="ui-dialog__title">
            {title}
          </h2>
          <div className="ui-dialog__body">{children}</div>
          <footer className="ui-dialog__footer">{footer}</footer>
          <IconButton className="ui-dialog__close" name="Close" icon={close} onClick={onClose} />
        </form>
      </div>
    </div>
  )
}
