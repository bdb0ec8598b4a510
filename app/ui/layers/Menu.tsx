import { Menu as Base } from '@base-ui/react/menu'
import { type KeyboardEvent, type ReactElement, type ReactNode, useEffect, useRef } from 'react'
import { classes } from '../classes'
import { usePopupLayer } from './usePopupLayer'

export interface MenuItem {
  label: string
  /** Where two entries may read the same. */
  key?: string
  /** Of an entry that is switched on and off. */
  isChecked?: boolean
  icon?: ReactNode
  disabled?: boolean
  danger?: boolean
  onSelect: () => void
}

interface MenuProps {
  /** The button that opens the menu. */
  trigger: ReactElement
  /** Spoken name of the list. */
  label: string
  items: readonly MenuItem[]
  /** For whoever opens it in other ways too. */
  layer?: ReturnType<typeof usePopupLayer>
}

export function Menu({ trigger, label, items, layer }: MenuProps) {
  const own = usePopupLayer()
  const { open, onOpenChange } = layer ?? own
  const button = useRef<HTMLButtonElement>(null)
  const list = useRef<HTMLDivElement>(null)

  useEffect(() => {
    if (!open) return
    // The list is placed first; until then it cannot take the focus.
    const frame = requestAnimationFrame(() => enabledItems(list.current)[0]?.focus())
    return () => cancelAnimationFrame(frame)
  }, [open])

  function openByKey(event: KeyboardEvent) {
    if (open || !['Home', 'End'].includes(event.key)) return
    event.preventDefault()
    onOpenChange(true)
  }

  /** The arrows pass over entries that cannot be chosen. */
  function move(event: KeyboardEvent) {
    const enabled = enabledItems(list.current)
    const at = enabled.findIndex(item => item.matches(':focus'))
    const next = { ArrowDown: at + 1, ArrowUp: at < 0 ? -1 : at - 1, Home: 0, End: -1 }[event.key]
    if (next === undefined) return
    event.preventDefault()
    event.stopPropagation()
    enabled.at(next % enabled.length)?.focus()
  }

  return (
    <Base.Root open={open} onOpenChange={onOpenChange} modal={false}>
      <Base.Trigger ref={button} render={trigger} onKeyDown={openByKey} />
      <Base.Portal>
        <Base.Positioner className="ui-popup-place" align="end" sideOffset={6}>
          <Base.Popup
            ref={list}
            className="ui-popup"
            aria-label={label}
            onKeyDownCapture={move}
            finalFocus={() => list.current?.contains(document.activeElement) && button.current}
          >
            {items.map(item => (
              <Base.Item
                key={item.key ?? item.label}
                {...(item.isChecked !== undefined && {
                  role: 'menuitemcheckbox',
                  'aria-checked': item.isChecked,
                })}
                disabled={item.disabled}
                className={classes('ui-option', item.danger && 'ui-option--danger')}
                onClick={event => {
                  // The focus is back on the button before the action runs: a dialog that it opens returns it there.
                  event.preventBaseUIHandler()
                  onOpenChange(false)
                  button.current?.focus()
                  item.onSelect()
                }}
              >
                {item.icon}
                {item.label}
              </Base.Item>
            ))}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  )
}

const enabledItems = (list: HTMLElement | null) => [
  ...(list?.querySelectorAll<HTMLElement>('[role^="menuitem"]:not([data-disabled])') ?? []),
]
