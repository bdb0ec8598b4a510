/*
 * Draws one voucher as a card that can be unfolded to show its actions. The card's own state is
 * limited to whether the actions are open and which dialog is up; the figures come from the
 * `voucher` prop. Copying and cancelling go to the shared actions, adjusting and history open
 * dialogs here, and printing is handed to the parent through `onPrint`. Permissions and the
 * voucher's status together decide which actions are offered.
 */
import { useState } from 'react'
import { formatNumericDate } from '../../../../common/time/dateDisplay'
import { formatVoucherMoney, type GiftVoucher, type VoucherStatus } from '../../../../common/vouchers/voucher'
import { usePermissions } from '../../../auth/permissions'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { down, up } from '../../../ui/controls/icons'
import { State, type Tone } from '../../../ui/controls/State'
import { Facts } from '../../../ui/lists/Facts'
import { voucherPrintBlockReason } from '../print/sheets/printVouchers'
import { AdjustDialog } from './AdjustDialog'
import { askToCancel, copyCode } from './actions'
import { HistoryDialog } from './HistoryDialog'

/**
 * The full `Record` makes the type check fail when a status is added without a label. The filter
 * chips of the vouchers tab take their words from here too, so a changed label shows in both
 * places.
 */
export const VOUCHER_STATUS_LABELS: Record<VoucherStatus, string> = {
  unsold: 'Not sold',
  active: 'Sold',
  redeemed: 'Used up',
  expired: 'Expired',
  cancelled: 'Cancelled',
}

/**
 * `Partial` because `redeemed` has no entry: its lookup gives undefined, and the badge is then
 * drawn without a tone.
 */
const TONES: Partial<Record<VoucherStatus, Tone>> = {
  unsold: 'info',
  active: 'good',
  expired: 'warn',
  cancelled: 'bad',
}

/**
 * A balance of 1250 on a value of 5000 gives 25. The cap keeps the bar inside its track when the
 * balance is above the initial value: 6000 on 5000 would be 120 and becomes 100. Rounding can show
 * 0 while a little is left, as with 10 of 5000.
 */
const voucherRemainingPercent = ({ balance, initial_value }: GiftVoucher) =>
  Math.min(100, Math.round((balance / initial_value) * 100))

export function VoucherCard({ voucher, onPrint }: { voucher: GiftVoucher; onPrint: () => void }) {
  const { code, status, serial_no, customer_name, discount_percent, sold_at, expiry_date } = voucher
  const { hasPermission } = usePermissions()
  const [isOpen, setOpen] = useState(false)
  // One value for both dialogs, so they can't be open together. They are rendered outside the
  // unfolded part, so folding the card does not close a dialog.
  const [dialog, setDialog] = useState<'history' | 'adjust' | null>(null)
  // Also gates Adjust, which additionally needs `sold_at`. An unsold voucher can therefore be
  // cancelled but not adjusted.
  const canCancel = hasPermission('gift_vouchers', 'cancel') && status !== 'cancelled'
  // Holds the reason why printing is blocked, or something falsy when it is allowed. The same
  // value disables the button, serves as its tooltip and is written out below the buttons, as a
  // disabled button alone would not explain itself.
  const whyNotPrint = voucherPrintBlockReason(voucher, hasPermission('gift_vouchers', 'reprint'))
  const left = voucherRemainingPercent(voucher)

  return (
    <article aria-label={code} className="ui-card relative grid grid-cols-1 gap-2.5">
      <div className="flex items-center gap-2">
        <span className="text-sm text-muted tabular-nums">#{serial_no}</span>
        <State tone={TONES[status]}>{VOUCHER_STATUS_LABELS[status]}</State>
        {voucher.printed_at && <State>Printed</State>}
        {/* It covers the card, under the other buttons. */}
        <button
          type="button"
          className="ml-auto text-muted after:absolute after:inset-0"
          aria-label={`Actions of ${code}`}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          <Icon of={isOpen ? up : down} />
        </button>
      </div>
      <Button
        variant="quiet"
        className="relative justify-between"
        title="Tap to copy the code"
        onClick={() => copyCode(code)}
      >
        <code>{code}</code>
        <span className="text-sm font-normal text-muted">Copy</span>
      </Button>
      <dl className="flex flex-wrap justify-between gap-x-4 tabular-nums">
        <div>
          <dt className="text-sm text-muted">Balance</dt>
          <dd className="text-lg font-semibold">{formatVoucherMoney(voucher.balance)}</dd>
        </div>
        <div className="ml-auto text-right">
          <dt className="text-sm text-muted">Value</dt>
          <dd className="text-lg">{formatVoucherMoney(voucher.initial_value)}</dd>
        </div>
      </dl>
      <div
        role="img"
        aria-label={`${left}% of the value is left`}
        className="h-1.5 overflow-hidden rounded-full bg-line"
      >
        <div
          className={status === 'active' ? 'h-full bg-accent' : 'h-full bg-muted'}
          style={{ width: `${left}%` }}
        />
      </div>
      {discount_percent > 0 && (
        <p className="text-sm text-muted">
          <strong className="font-semibold text-accent-ink">{discount_percent}%</strong> discount when used
        </p>
      )}
      {(customer_name || sold_at || expiry_date) && (
        <Facts
          facts={[
            !!customer_name && ['Customer', customer_name],
            !!sold_at && ['Sold on', formatNumericDate(sold_at)],
            !!expiry_date && ['Expires', formatNumericDate(expiry_date)],
          ]}
        />
      )}
      {isOpen && (
        <div className="relative flex flex-wrap gap-2">
          <Button variant="quiet" size="sm" onClick={() => setDialog('history')}>
            History
          </Button>
          <Button
            variant="quiet"
            size="sm"
            disabled={!!whyNotPrint}
            title={whyNotPrint || 'Print this voucher'}
            onClick={onPrint}
          >
            Print
          </Button>
          {canCancel && sold_at && (
            <Button variant="quiet" size="sm" onClick={() => setDialog('adjust')}>
              Adjust
            </Button>
          )}
          {canCancel && (
            <Button variant="danger" size="sm" onClick={() => askToCancel(voucher)}>
              Cancel
            </Button>
          )}
          {whyNotPrint && <p className="w-full text-sm text-muted">{whyNotPrint}.</p>}
        </div>
      )}
      {dialog === 'history' && <HistoryDialog voucher={voucher} onClose={() => setDialog(null)} />}
      {dialog === 'adjust' && <AdjustDialog voucher={voucher} onClose={() => setDialog(null)} />}
    </article>
  )
}
