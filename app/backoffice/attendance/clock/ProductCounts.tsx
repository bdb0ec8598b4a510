/*
 * Shows each product as a button that counts up on a tap and down for as long as it is held. The
 * counts belong to the caller: a press goes from the card through `count` to `onChange`, and the
 * new quantity comes back in `value`. The card itself knows only whether the pointer is down or a
 * hold is running.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { formatPay } from '../../../../common/payroll/display'
import type { ProductItem } from '../../../../common/records/fields/payroll'
import { useLongPress } from '../../../ui/controls/useLongPress'

const TAKES_OFF_EVERY_MS = 200

interface ProductCountsProps {
  value: readonly ProductItem[]
  onChange: (items: ProductItem[]) => void
}

/** What somebody has completed: a tap counts one, holding counts back. */
export function ProductCounts({ value, onChange }: ProductCountsProps) {
  // Replaces the one item that is the same object, so `item` has to come from the current `value`.
  // A count stops at 0: taking one off 0 leaves 0.
  const count = (item: ProductItem, by: number) =>
    onChange(value.map(one => (one === item ? { ...one, quantity: Math.max(0, one.quantity + by) } : one)))
  return (
    <section className="grid gap-2" aria-label="Products Completed">
      <h3 className="flex flex-wrap justify-between gap-x-3 text-sm">
        <b className="font-semibold text-ink">Products Completed</b>
        <span className="text-muted">Tap to add, hold to take off</span>
      </h3>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(150px,1fr))] gap-2">
        {value.map(item => (
          <ProductCard key={item.item_id} item={item} onCount={by => count(item, by)} />
        ))}
      </div>
    </section>
  )
}

function ProductCard({ item, onCount }: { item: ProductItem; onCount: (by: number) => void }) {
  // Goes from null to 'down' with the primary button, to 'held' once the long press fires, and
  // back to null on letting go. The capture handler sets 'down', which leaves the press hook's own
  // pointer-down handler in place.
  const [touch, setTouch] = useState<'down' | 'held' | null>(null)
  const press = useLongPress({
    onTap: () => onCount(1),
    // The first piece goes at once and the timer takes the others: a hold that lasts 500 ms after
    // this point takes off three, at 0, 200 and 400 ms.
    onHold() {
      onCount(-1)
      // The menu key takes off a single one: nothing would tell that it was let go.
      if (touch) setTouch('held')
    },
  })
  // Each tick has to see the latest `onCount`. A plain closure would keep the item and list from
  // the start of the hold and turn 5 into 4 again and again.
  const takeOff = useEffectEvent(() => onCount(-1))
  useEffect(() => {
    if (touch !== 'held') return
    const timer = setInterval(takeOff, TAKES_OFF_EVERY_MS)
    // Runs when the touch ends and also when the card is unmounted, so no timer goes on counting.
    return () => clearInterval(timer)
  }, [touch])
  // The handlers that use this stand after `{...press}` and replace those of the same name, so the
  // press hook has to be told here that the pointer is gone.
  function letGo() {
    press.onPointerUp()
    setTouch(null)
  }
  return (
    <button
      type="button"
      {...press}
      className={`flex min-h-16 touch-manipulation select-none items-center gap-2 rounded-control border px-3 py-2 text-left text-ink ${item.quantity > 0 ? 'border-accent bg-accent-light' : 'border-line'}`}
      onPointerDownCapture={event => setTouch(event.button === 0 ? 'down' : null)}
      onPointerUp={letGo}
      onPointerLeave={letGo}
      onPointerCancel={letGo}
    >
      <span className="grid min-w-0 flex-1">
        <span className="line-clamp-2 wrap-anywhere leading-tight">{item.product_name || 'Product'}</span>
        <span className="text-muted text-sm tabular-nums">{formatPay(item.rate)}</span>
      </span>
      <b className={`font-semibold text-lg tabular-nums ${item.quantity > 0 ? '' : 'text-muted'}`}>
        {item.quantity}
      </b>
    </button>
  )
}
