import { type MouseEvent, type ReactNode, useId, useRef } from 'react'
import { createPortal } from 'react-dom'
import { classes } from '../classes'
import { IconButton } from '../controls/IconButton'
import { close } from '../controls/icons'
import { isNewestLayer } from './layers'
import { useDialogViewport } from './useDialogViewport'
import { useManagementDialog } from './useManagementDialog'

export interface DialogProps {
  open?: boolean
  title: ReactNode
  /** Called by Escape, Back, the close button and a press beside the dialog. */
  onClose: () => void
  children?: ReactNode
  /** What screen readers say of the cross. */
  closeName?: string
  /** The focus begins at the cross: for dialogs whose first field is not what people come for. */
  focusesClose?: boolean
  /** Buttons at the foot, the next step last. */
  footer?: ReactNode
  size?: 'sm' | 'md' | 'lg' | 'full'
  /** `side`: a sheet at the right edge, on phones from below. `inside`: over the positioned element that it stands in. */
  place?: 'center' | 'side' | 'inside'
  /** Something is being saved: the dialog cannot be closed now. */
  busy?: boolean
  /** A press beside the dialog does not close it: for long forms. */
  keepOpen?: boolean
  /** A scan goes on to the page below. */
  takesScans?: boolean
  /** A question that must be answered; spoken at once by screen readers. */
  alert?: boolean
  /** Marks the dialog's history entry, where a page asks for it ("shopfront-ovl-"). */
  historyMark?: string
}

export function Dialog({ open = true, ...props }: DialogProps) {
  if (!open) return null
  const dialog = <OpenDialog {...props} />
  return props.place === 'inside' ? dialog : createPortal(dialog, document.body)
}

let lastClicked: EventTarget | null = null

/** The first half of a double tap has opened this dialog, or closed one above it: the second was not aimed here. */
function dropStrayClick(event: MouseEvent<HTMLElement>) {
  const { currentTarget: overlay, target } = event
  // React also hands on the clicks of what this dialog has opened.
  if (!(target instanceof Node) || !overlay.contains(target)) return
  if (event.detail > 1 && lastClicked !== overlay) {
    event.stopPropagation()
    event.preventDefault()
  }
  if (event.type === 'click') lastClicked = overlay
}

function OpenDialog(props: Omit<DialogProps, 'open'>) {
  const {
    title,
    children,
    footer,
    closeName = 'Close',
    focusesClose,
    size = 'md',
    place = 'center',
    busy = false,
    keepOpen,
    takesScans,
    alert,
    historyMark,
  } = props
  const id = useId()
  const overlay = useRef<HTMLDivElement>(null)
  const isPressedBeside = useRef(false)

  function onClose() {
    if (busy) return 'blocked' as const
    props.onClose()
    return true
  }
  useDialogViewport(true, overlay, '.ui-dialog__body')
  useManagementDialog(id, onClose, { onBack: onClose, isBusy: () => busy, mark: historyMark })

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape for it
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same
    <div
      ref={overlay}
      className={classes('ui-overlay', place !== 'center' && `ui-overlay--${place}`)}
      onPointerDownCapture={event => {
        // A press that closes a list of choices, or that marks text and ends out here, is not meant for the dialog.
        const dialog = event.currentTarget.firstElementChild
        isPressedBeside.current = event.target === event.currentTarget && !!dialog && isNewestLayer(dialog)
      }}
      // Its press would take the focus from the first field, and what is typed next would go nowhere.
      onMouseDownCapture={dropStrayClick}
      onClickCapture={dropStrayClick}
      onClick={event => {
        if (event.target === event.currentTarget && isPressedBeside.current && !keepOpen) onClose()
      }}
    >
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles support aria-modal */}
      <div
        className={`ui-dialog ui-dialog--${size}`}
        role={alert ? 'alertdialog' : 'dialog'}
        aria-modal={place !== 'inside'}
        aria-labelledby={`${id}-title`}
        data-management-dialog={id}
        data-takes-scans={takesScans}
      >
        <h2 id={`${id}-title`} className="ui-dialog__title">
          {title}
        </h2>
        {children != null && <div className="ui-dialog__body">{children}</div>}
        {footer && <footer className="ui-dialog__footer">{footer}</footer>}
        {/* Last, so that the first field gets the focus. */}
        {!alert && (
          <IconButton
            className="ui-dialog__close"
            name={closeName}
            icon={close}
            autoFocus={focusesClose}
            disabled={busy}
            onClick={onClose}
          />
        )}
      </div>
    </div>
  )
}
