/*
 * Draws today's takings from the banner state it is handed. A list in `to.shops` gives each shop
 * its own line with final figures; null gives one line whose amount and bill count run from `from`
 * to `to` through useCount. The surrounding element carries the swipe handlers, which call
 * `onDismiss` once the card has left.
 */
import './todaySales.css'
import { formatApiTimeShort } from '../../../common/time/dateDisplay'
import { Icon } from '../../ui/controls/Icon'
import { forward } from '../../ui/controls/icons'
import type { ShopSalesFigure } from './figures'
import { amountMs, billsMs, useCount } from './useCount'
import { useSwipeAway } from './useSwipeAway'
import type { TodaySalesBannerState } from './useTodaySales'

interface TodaySalesBannerProps {
  banner: TodaySalesBannerState
  /** Left out where there is nothing to open. */
  onTap?: () => void
  onDismiss: () => void
}

export function TodaySalesBanner({ banner, onTap, onDismiss }: TodaySalesBannerProps) {
  // The handlers sit outside the button, so the click that ends a drag is stopped in the capture
  // phase and does not reach `onTap`.
  const swipe = useSwipeAway(onDismiss)
  const { shops } = banner.to
  const content = shops ? shops.map(shop => <Shop key={shop.id} {...shop} />) : <OneShop {...banner} />
  return (
    <div {...swipe} role="status" className="today-sales" data-shops={shops !== null}>
      {onTap ? (
        <button type="button" className="today-sales__card" title="Open the reports" onClick={onTap}>
          {content}
          <Icon of={forward} size={16} className="today-sales__arrow" />
        </button>
      ) : (
        <div className="today-sales__card">{content}</div>
      )}
    </div>
  )
}

const bills = (count: number) => (count === 1 ? 'bill' : 'bills')

function Shop({ name, total, count, lastBillAt }: ShopSalesFigure) {
  return (
    <span className="today-sales__shop">
      <span title={name}>{name}</span>
      <b>Rs. {Math.round(total).toLocaleString()}</b>
      <small>
        {count} {bills(count)}
        {lastBillAt && (
          <span className="today-sales__last"> · Last bill {formatApiTimeShort(lastBillAt)}</span>
        )}
      </small>
    </span>
  )
}

/**
 * The noun follows the final count, not the running one, so it does not change while the number
 * runs.
 */
function OneShop({ from, to, animKey, updatedAt }: TodaySalesBannerState) {
  // Rounded before counting, so a change within the same rupee does not run: 900.2 to 900.4 is 900
  // to 900, and useCount sets the value at once.
  const amount = useCount(Math.round(from.total), Math.round(to.total), animKey, amountMs)
  const count = useCount(from.count, to.count, animKey, billsMs)
  return (
    <>
      <i className="today-sales__dot" aria-hidden="true" />
      {/* Running figures would be read out one by one. */}
      <span className="sr-only">
        Sales Rs. {Math.round(to.total).toLocaleString()}, {to.count} {bills(to.count)}
      </span>
      <span className="today-sales__word" aria-hidden="true">
        Sales
      </span>
      <b key={animKey} className="today-sales__amount" aria-hidden="true">
        Rs. {amount.toLocaleString()}
      </b>
      <span className="today-sales__count" aria-hidden="true">
        {count} {bills(to.count)}
      </span>
      {to.lastBillAt && (
        <small className="today-sales__newest" title="Most recent completed bill today">
          Last bill {formatApiTimeShort(to.lastBillAt)}
        </small>
      )}
      <small className="today-sales__updated">{formatApiTimeShort(updatedAt)}</small>
    </>
  )
}
