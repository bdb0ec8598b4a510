/*
 * Draws one bill as a row that opens the bill when pressed. The caller passes the amount already
 * formatted, along with what the user may see. When the list is about a single figure, `figure` is
 * set and the row is cut down to time, number and amount; otherwise it also carries quantity,
 * marks, payment methods, customer and discount.
 */
import { formatQuantity } from '../../../../common/money'
import type { BillRow } from '../../../../common/reports/billLists'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { classes } from '../../../ui/classes'
import { CopyBillNumber } from '../../../ui/controls/CopyBillNumber'
import { Icon } from '../../../ui/controls/Icon'
import { bank, card, cash, cheque, device, gift, globe, note, wallet } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { money } from '../formats'
import type { BillView } from './billViews'

/**
 * A `Map` answers undefined for any key it doesn't hold, whereas a plain object would also find
 * inherited names. `MethodSymbol` relies on this for its fallback.
 */
const ICONS = new Map(
  Object.entries({
    cash,
    card,
    credit: note,
    cheque,
    bank,
    mobile: device,
    qr: device,
    online: globe,
    voucher: gift,
    gift_voucher: gift,
  }),
)
/**
 * Looked up by the row's `kind`. A normal bill gets a transparent stripe instead of none, which
 * keeps its text in line with the others.
 */
const STRIPES = {
  refund: 'border-l-bad',
  exchange: 'border-l-info',
  edited: 'border-l-warn',
  normal: 'border-l-transparent',
}
const TONES = { Refunded: 'bad', Edited: 'warn', Exchange: 'info' } as const

/**
 * Methods without an icon of their own are drawn as a wallet, so an unfamiliar key still shows
 * something.
 */
export const MethodSymbol = ({
  method,
  size = 16,
}: {
  method: BillRow['methods'][number]
  size?: number
}) => <Icon of={ICONS.get(method.key) ?? wallet} size={size} />

/**
 * The amount is a finished text, while `row.cents` is still needed for its sign.
 */
interface BillRowProps extends Pick<BillView, 'figure'> {
  row: BillRow
  amount: string
  showsMethods: boolean
  showsDiscount: boolean
  onOpen: () => void
}

export function BillRowView({ row, amount, figure, showsMethods, showsDiscount, onOpen }: BillRowProps) {
  const { sale } = row
  // Discounts count as a loss even though their cents may be positive. With a figure such as
  // profit, -4000 cents is shown as bad and 4000 as good; without a figure, a positive amount
  // keeps the normal colour.
  const isLoss = figure === 'discount' || row.cents < 0
  // The button lies across the whole row as a sibling of the content, since a button may not
  // contain another one. The bill number and the method symbols are `relative` and come later, so
  // they sit above it: copying the number doesn't open the bill, and the symbols can still show
  // their titles.
  return (
    <div className={classes('ui-row relative border-l-4 pl-3 hover:bg-raised', STRIPES[row.kind])}>
      <button
        type="button"
        aria-label={`Open bill ${sale.sale_number}`}
        className="absolute inset-0 -outline-offset-2"
        onClick={onOpen}
      />
      <div className="grid min-w-0 flex-1 gap-0.5">
        <div className="flex flex-wrap items-center gap-x-2 text-sm text-muted tabular-nums">
          {formatApiDateTime(sale.created_at)}
          {!figure && row.quantity > 0 && <span>{`× ${formatQuantity(row.quantity)}`}</span>}
          {!figure &&
            row.marks.map(mark => (
              <State key={mark} tone={TONES[mark]}>
                {mark}
              </State>
            ))}
        </div>
        <div className="flex min-w-0 items-center gap-2">
          <CopyBillNumber number={sale.sale_number} className="relative shrink-0 font-semibold" />
          {!figure &&
            showsMethods &&
            row.methods.map(method => (
              <span
                key={method.key}
                role="img"
                aria-label={method.label}
                title={method.label}
                className="relative shrink-0 text-muted"
              >
                <MethodSymbol method={method} />
              </span>
            ))}
          {!figure && <span className="truncate text-sm text-muted">{row.customer}</span>}
        </div>
      </div>
      <div className="ui-row__end">
        <span className={classes('font-semibold', isLoss ? 'text-bad' : figure && 'text-good')}>
          {amount}
        </span>
        {!figure && showsDiscount && row.discountCents > 0 && (
          <span className="ui-row__note">−{money(row.discountCents)}</span>
        )}
      </div>
    </div>
  )
}
