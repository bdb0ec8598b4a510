/*
 * Shows a small dialog over the panel with one record's details, and the list of its lines. The
 * caller owns the open state: PeekDialog only reports through onClose, after a key that is not its
 * own or a press outside. Both checks start from the same paragraph inside the dialog.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { flushSync } from 'react-dom'
import { formatQuantity, formatWholeRupees } from '../../../common/money'
import { Dialog } from '../../ui/layers/Dialog'
import { isNewestLayer } from '../../ui/layers/layers'
import { useLayerKeys } from '../../ui/layers/useLayerKeys'
import { useMediaQuery } from '../../ui/page/useMediaQuery'

interface PeekDialogProps {
  /** What it shows, for screen readers. */
  name: string
  title: ReactNode
  about: string
  footer: ReactNode
  onClose: () => void
  children: ReactNode
}

/** These work its buttons. */
const OWN_KEYS = ['Tab', 'Shift', 'Enter', ' ']

/** A glance at a card's record. It never stands in the way of selling: a key or a press elsewhere closes it. */
export function PeekDialog({ name, title, about, footer, onClose, children }: PeekDialogProps) {
  // A foothold in the page: from this paragraph the surrounding dialog element is found.
  const inside = useRef<HTMLParagraphElement>(null)
  const hasRoom = useMediaQuery('(min-width: 769px)')
  // At once, so that the till still hears this very key: it may be the first digit of a code.
  useLayerKeys(inside, ({ key }) => OWN_KEYS.includes(key) || flushSync(onClose), { isFirst: true })
  // An effect event sees the newest onClose, although the listener below is added only once.
  const onPress = useEffectEvent(({ target }: PointerEvent) => {
    const dialog = inside.current?.closest('[data-management-dialog]')
    // Measured from the dialog's parent, so a press on what stands beside the dialog in that
    // parent does not close it.
    const isElsewhere = target instanceof Node && !dialog?.parentElement?.contains(target)
    // With another layer on top, such as a question asked from the footer, a press belongs to that
    // layer and this one stays.
    if (dialog && isNewestLayer(dialog) && isElsewhere) onClose()
  })
  // Listens in the capture phase, so a press is noticed even if an element further in stops it.
  // Removal needs the same function and the same flag.
  useEffect(() => {
    const listen = (event: PointerEvent) => onPress(event)
    window.addEventListener('pointerdown', listen, true)
    return () => window.removeEventListener('pointerdown', listen, true)
  }, [])
  return (
    <Dialog
      focusesClose
      size="sm"
      place={hasRoom ? 'inside' : 'center'}
      title={
        <span className="flex flex-wrap items-center gap-2 [overflow-wrap:anywhere]">
          <span className="sr-only">{name}: </span>
          {title}
        </span>
      }
      footer={footer}
      onClose={onClose}
    >
      <p ref={inside} className="text-sm">
        {about}
      </p>
      <div className="grid grid-cols-1 gap-3 text-ink">{children}</div>
    </Dialog>
  )
}

/**
 * Just the fields that are drawn, so cart lines and a token's products both fit.
 */
interface ListedLine {
  product_name: string
  quantity: number
  unit_price: number
  discount_amount: number
  line_total: number
}

export function PeekLines({ lines }: { lines: readonly ListedLine[] }) {
  if (lines.length === 0) return <p className="text-muted">No items.</p>
  // The position is the key because a product may stand in the list twice. A price or discount of
  // zero is left out, and line_total is shown as given, not worked out here.
  return (
    <ul className="grid grid-cols-1 gap-2 border-line border-b pb-3">
      {lines.map(({ product_name, quantity, unit_price, discount_amount, line_total }, position) => (
        <li key={position} className="flex gap-2">
          <span className="text-muted">{formatQuantity(quantity)}×</span>
          <span className="grid min-w-0 flex-1">
            <span className="truncate" title={product_name}>
              {product_name || 'Item'}
            </span>
            <span className="flex gap-3 text-muted text-sm">
              {unit_price > 0 && <span>@ {formatWholeRupees(unit_price)}</span>}
              {discount_amount > 0 && (
                <span title={`Discount on this item: ${formatWholeRupees(discount_amount)}`}>
                  −{formatWholeRupees(discount_amount)}
                </span>
              )}
            </span>
          </span>
          {formatWholeRupees(line_total)}
        </li>
      ))}
    </ul>
  )
}
