import { type ReactNode, type SubmitEvent, useEffect, useId, useRef, useState } from 'react'
import { Button } from '../controls/Button'
import { ignoreHeldEnter } from '../controls/ignoreHeldEnter'
import { Dialog, type DialogProps } from '../layers/Dialog'
import { Message } from './Message'
import { keepScanOut } from './scannedText'
import type { Form } from './useForm'

interface FormDialogProps
  extends Pick<DialogProps, 'title' | 'size' | 'place' | 'historyMark' | 'closeName' | 'keepOpen'> {
  form: Pick<Form<object>, 'submit' | 'fault' | 'isBusy' | 'isChanged'>
  /** One quiet line under the title. */
  about?: ReactNode
  saveLabel?: string
  busyLabel?: string
  /** Something is still on its way into the form, such as a photo: it is neither saved nor closed before that. */
  isWaiting?: boolean
  /** There is nothing to save yet, but it may be left. */
  cannotSave?: boolean
  /** Further buttons, at the far end from "Save": "Delete", say. */
  actions?: ReactNode
  /** In a form of several steps, called in place of saving. False: this step has a fault. */
  onNext?: () => boolean
  /** Puts "Back" in the place of "Cancel". */
  onBack?: () => void
  /** Called when the form is left, and after it was saved. */
  onClose: () => void
  children: ReactNode
}

/** A form in a dialog. Enter saves; while it saves, nothing can be typed and nothing closes it. */
export function FormDialog(props: FormDialogProps) {
  const {
    form,
    about,
    isWaiting = false,
    cannotSave = false,
    saveLabel = 'Save',
    busyLabel = 'Saving…',
    actions,
    onNext,
    onBack,
    children,
    ...dialog
  } = props
  const id = useId()
  const element = useRef<HTMLFormElement>(null)
  const [setback, setSetback] = useState<{ focused: Element | null } | null>(null)

  useEffect(() => {
    if (setback && element.current) pointAtFault(element.current, setback.focused)
  }, [setback])

  async function submit(event: SubmitEvent<HTMLFormElement>) {
    event.preventDefault()
    // React would hand it on to the form of a dialog under this one.
    event.stopPropagation()
    if (isWaiting || cannotSave) return
    const focused = document.activeElement
    if (hasUnreadText(event.currentTarget) || !(onNext ? onNext() : await form.submit()))
      setSetback({ focused })
    else if (!onNext) dialog.onClose()
  }

  return (
    <Dialog
      {...dialog}
      busy={form.isBusy || isWaiting}
      // A stray press beside the dialog must not throw away what was typed.
      keepOpen={dialog.keepOpen || form.isChanged}
      footer={
        <>
          {actions && (
            <fieldset disabled={form.isBusy} className="mr-auto flex gap-2">
              {actions}
            </fieldset>
          )}
          <Button variant="ghost" disabled={form.isBusy || isWaiting} onClick={onBack ?? dialog.onClose}>
            {onBack ? 'Back' : 'Cancel'}
          </Button>
          <Button
            type="submit"
            form={id}
            disabled={isWaiting || cannotSave}
            busy={form.isBusy}
            // The first press may have made another button of it: "Preview" becomes "Save".
            onClick={event => !onNext && event.detail > 1 && event.preventDefault()}
            onKeyDown={ignoreHeldEnter}
          >
            {form.isBusy ? busyLabel : saveLabel}
          </Button>
        </>
      }
    >
      <form
        ref={element}
        id={id}
        noValidate
        aria-busy={form.isBusy}
        className="grid gap-3.5"
        onKeyDownCapture={keepScanOut}
        onSubmit={submit}
      >
        {about && <p className="-mt-2.5 pr-10 text-sm text-muted">{about}</p>}
        <Message isFault>{form.fault}</Message>
        <fieldset disabled={form.isBusy} className="grid min-w-0 grid-cols-1 gap-3.5">
          {children}
        </fieldset>
      </form>
    </Dialog>
  )
}

/** A field holds text that it could make no value of, such as the 31st of February. */
const hasUnreadText = (form: HTMLFormElement) =>
  [...form.querySelectorAll('input')].some(input => input.validity.customError)

function pointAtFault(form: HTMLFormElement, focusedBefore: Element | null) {
  // The fields lost the focus while they were closed for saving.
  const field = form.querySelector('[aria-invalid="true"]') ?? focusedBefore
  if (field instanceof HTMLElement) field.focus()
  // Nobody sees what stands there: half a PIN would become part of the next one.
  if (field instanceof HTMLInputElement && field.type === 'password') field.select()
  form.querySelector('[role="alert"]')?.scrollIntoView({ block: 'nearest' })
}
