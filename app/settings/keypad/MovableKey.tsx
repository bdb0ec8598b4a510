/*
 * Draws one key that can be dragged to a slot, tapped or pressed from the keyboard. `useDrag`
 * reports how far the pointer has gone; the start point kept in `grip` turns that into a place on
 * the screen, and `slotAt` into a slot. The parent hears of the slot during the drag and gets the
 * drop at the end, while the arrangement itself is not touched here.
 */
import { useRef, useState } from 'react'
import { type KeypadKey, meaningOf } from '../../till/keypad/keypadLayout'
import { classes } from '../../ui/classes'
import { Icon } from '../../ui/controls/Icon'
import * as icons from '../../ui/controls/icons'
import { useDrag } from '../../ui/designers/useDrag'
import type { Slot } from './arrangement'

/** By what the keys do at the till. */
const FACES: Partial<Record<string, { icon: string; caption: string }>> = {
  backspace: { icon: icons.backspace, caption: 'Backspace' },
  'cash-drawer': { icon: icons.drawer, caption: 'Cash Drawer' },
  'print-last': { icon: icons.print, caption: 'Print Last' },
  'hold-bill': { icon: icons.pause, caption: 'Hold Bill' },
  'open-tokens': { icon: icons.exchange, caption: 'Tokens' },
  'barcode-scanner': { icon: icons.scan, caption: 'Barcode scan' },
  'close-register': { icon: icons.lock, caption: 'Close register' },
  'show-all-items': { icon: icons.box, caption: 'All items' },
  'bill-history': { icon: icons.note, caption: 'Bill history' },
  fullscreen: { icon: icons.fullscreen, caption: 'Fullscreen' },
}

interface MovableKeyProps {
  of: KeypadKey
  isPicked: boolean
  /** A tap or the keyboard picks it up; the next one puts it down. */
  onPress: () => void
  /**
   * Gets null when the pointer is over no slot, and once more when the drag ends, so the outline
   * goes away.
   */
  onOver: (slot: Slot | null) => void
  onDrop: (slot: Slot) => void
}

/**
 * Looks through all elements at the point, not just the topmost, because the dragged key itself
 * lies under the pointer. The coordinates are those of the viewport, as in `clientX` and
 * `clientY`.
 */
function slotAt(x: number, y: number): Slot | null {
  const found = document.elementsFromPoint(x, y).find(element => element.hasAttribute('data-column'))
  if (!found) return null
  return { row: Number(found.getAttribute('data-row')), column: Number(found.getAttribute('data-column')) }
}

export function MovableKey({ of: key, isPicked, onPress, onOver, onDrop }: MovableKeyProps) {
  const [offset, setOffset] = useState<{ dx: number; dy: number } | null>(null)
  // A ref, since the handlers need the current values at once and a change to them should not draw
  // the key again. `hasMoved` outlives the drag so that the click after it can be ignored.
  const grip = useRef<{ x: number; y: number; over: Slot | null; hasMoved: boolean }>(null)
  const { style, ...drag } = useDrag({
    onMove({ dx, dy }) {
      if (!grip.current) return
      // Start plus distance: pressed at x 100 and moved by 30, the key is looked up at 130.
      grip.current.over = slotAt(grip.current.x + dx, grip.current.y + dy)
      grip.current.hasMoved = true
      setOffset({ dx, dy })
      onOver(grip.current.over)
    },
    onEnd() {
      setOffset(null)
      onOver(null)
      // Released outside the slots, `over` is null and the layout stays as it was.
      if (grip.current?.over) onDrop(grip.current.over)
    },
  })
  // A custom key never takes a built-in face. Keys without an entry, such as digits, fall back to
  // their own value, label or id.
  const face = key.type === 'custom' ? undefined : FACES[meaningOf(key)]
  return (
    <button
      type="button"
      {...drag}
      title={face?.caption ?? key.label}
      aria-pressed={isPicked}
      style={{ ...style, translate: offset ? `${offset.dx}px ${offset.dy}px` : undefined }}
      className={classes(
        'grid h-14 w-full cursor-grab select-none grid-cols-1 content-center justify-items-center rounded-control border-2 bg-raised',
        isPicked || offset ? 'border-accent' : 'border-transparent',
        offset && 'relative z-10 opacity-80',
      )}
      onPointerDownCapture={({ clientX: x, clientY: y }) => {
        // The capture phase runs ahead of the bubbling handlers on this button, so the start point
        // is set before a drag begins. It also clears `hasMoved` left by the drag before.
        grip.current = { x, y, over: null, hasMoved: false }
      }}
      // A mouse ends its drag with a click.
      onClick={event => (event.detail === 0 || !grip.current?.hasMoved) && onPress()}
    >
      {face && <Icon of={face.icon} size={18} />}
      <span className={classes('max-w-full', face ? 'text-xs leading-none' : 'truncate font-semibold')}>
        {face?.caption ?? (key.value || key.label || key.id)}
      </span>
    </button>
  )
}
