/*
 * Lists the voucher batches as cards with their figures and actions. BatchesTab loads the list and
 * passes its two callbacks on to each card unchanged. Viewing hands the batch id up to the page,
 * which changes the tab, while printing and export start from the card with only the id, so no
 * vouchers are loaded just to draw the list.
 */
import { formatNumericDate } from '../../../../common/time/dateDisplay'
import { formatVoucherMoney, type VoucherBatch } from '../../../../common/vouchers/voucher'
import { usePermissions } from '../../../auth/permissions'
import { getBatchVouchers, listVoucherBatches } from '../../../data/vouchers/vouchers'
import { useLive } from '../../../storage/live/useLive'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { gift } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { Facts } from '../../../ui/lists/Facts'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { exportVoucherBatchCsv, type Print } from './actions'

/**
 * Both come from the page: onView leads to another tab, and print is shared with the tabs for
 * generating and for single vouchers.
 */
interface Actions {
  onView: (batchId: number) => void
  print: Print
}

export function BatchesTab(actions: Actions) {
  const { data, forms } = useLive(['gift_vouchers'], listVoucherBatches)
  // Covers a list that has not arrived as well as an empty one. ListNotice gets the forms from
  // useLive along with the text for each case. Past this point data is known to exist.
  if (!data?.batches.length) {
    return (
      <Card>
        <ListNotice
          {...forms}
          faultTitle="Failed to load batches"
          empty={{ icon: gift, title: 'No batches yet.' }}
        />
      </Card>
    )
  }
  // As many columns as fit, each at least 300px wide. The min() with 100% keeps a card from
  // running over the edge where the space is narrower than that.
  return (
    <div className="grid grid-cols-[repeat(auto-fill,minmax(min(300px,100%),1fr))] gap-space">
      {data.batches.map(batch => (
        <VoucherBatchCard key={batch.id} batch={batch} {...actions} />
      ))}
    </div>
  )
}

function VoucherBatchCard({ batch, onView, print }: { batch: VoucherBatch } & Actions) {
  const { id, quantity, printed_count, unsold_count, redeemed_count, expiry_date } = batch
  // A batch without a name goes by its number, as in "Batch #12". The same text labels the card
  // for screen readers.
  const name = batch.name ?? `Batch #${id}`
  // Without this right the CSV button is left out, not disabled. Viewing and printing are not tied
  // to it here.
  const canExport = usePermissions().hasPermission('gift_vouchers', 'export')
  // A count of 0 or a missing expiry date puts false in place of a fact. Print gets a function
  // instead of a list, so the vouchers of the batch are fetched only when it is called.
  return (
    <article aria-label={name} className="ui-card flex flex-col gap-3">
      <div className="grid grid-cols-[minmax(0,1fr)_max-content] items-start gap-2">
        <h2 className="min-w-0 font-semibold [overflow-wrap:anywhere]">{name}</h2>
        {printed_count > 0 ? <State tone="good">{printed_count} printed</State> : <State>Not printed</State>}
      </div>
      <Facts
        facts={[
          ['Outstanding', formatVoucherMoney(batch.outstanding_balance)],
          ['Vouchers', `${quantity} × ${formatVoucherMoney(batch.face_value)}`],
          unsold_count > 0 && ['Not sold', unsold_count],
          redeemed_count > 0 && ['Used up', redeemed_count],
          !!expiry_date && ['Expires', formatNumericDate(expiry_date)],
        ]}
      />
      <div className="mt-auto flex flex-wrap gap-2">
        <Button variant="quiet" size="sm" onClick={() => onView(id)}>
          View vouchers
        </Button>
        <Button variant="quiet" size="sm" onClick={() => print(() => getBatchVouchers(id))}>
          Print all
        </Button>
        {canExport && (
          <Button variant="quiet" size="sm" onClick={() => exportVoucherBatchCsv(id)}>
            CSV
          </Button>
        )}
      </div>
    </article>
  )
}
