/*
 * Shows the movements of one voucher in a dialog, below its balance and its discount. The balance
 * comes from the voucher that was passed in, while the movements are loaded by its id and drawn
 * row by row by drawEntry.
 */
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import {
  formatVoucherMoney,
  type GiftVoucher,
  type VoucherHistoryEntry,
} from '../../../../common/vouchers/voucher'
import { getVoucherHistory } from '../../../data/vouchers/vouchers'
import { useLive } from '../../../storage/live/useLive'
import { State } from '../../../ui/controls/State'
import { Dialog } from '../../../ui/layers/Dialog'
import { List, ListRow } from '../../../ui/lists/List'

export function HistoryDialog({ voucher, onClose }: { voucher: GiftVoucher; onClose: () => void }) {
  const { id, code, balance, initial_value, discount_percent } = voucher
  const { data, forms } = useLive(['gift_vouchers'], () => getVoucherHistory(id), id)
  // Until the history arrives the list gets an empty array, together with the forms from useLive.
  return (
    <Dialog title={code} onClose={onClose}>
      <p className="tabular-nums">{`Balance ${formatVoucherMoney(balance)} of ${formatVoucherMoney(initial_value)}`}</p>
      {discount_percent > 0 && <p className="text-sm text-muted">{discount_percent}% discount when used</p>}
      <div className="-mx-4 mt-2">
        <List
          {...forms}
          items={data?.history ?? []}
          getKey={entry => entry.id}
          renderItem={drawEntry}
          empty={{ title: 'No movements yet.' }}
        />
      </div>
    </Dialog>
  )
}

function drawEntry({ type, amount, balance_after, bill_number, note, created_at }: VoucherHistoryEntry) {
  // A redemption counts as taken whatever the sign of its amount. For other types the sign
  // decides, so an adjustment of -500 is taken and one of 500 is added.
  const isTaken = type === 'redeem' || amount < 0
  // The sign is written by hand in front of the absolute amount, so a redemption stored as 500 or
  // as -500 reads the same, with one minus. Filtering drops a missing bill number or note, which
  // leaves no stray dot between them.
  return (
    <ListRow
      title={
        <span className="flex flex-wrap items-center gap-x-2 whitespace-normal">
          <State tone={isTaken ? 'warn' : 'good'}>{type}</State>
          {[bill_number && `Bill ${bill_number}`, note].filter(Boolean).join(' · ')}
        </span>
      }
      note={formatApiDateTime(created_at)}
      end={`${isTaken ? '-' : '+'}${formatVoucherMoney(Math.abs(amount))}`}
      endNote={`bal ${formatVoucherMoney(balance_after)}`}
    />
  )
}
