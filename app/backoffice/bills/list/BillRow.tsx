/*
 * Draws one bill in the list: title and amount in front, supplier, note and date below. A paper
 * clip marks a bill with photos, and their number is told only in its label for screen readers.
 */
import { formatRupeesCompact } from '../../../../common/money'
import { Icon } from '../../../ui/controls/Icon'
import { attachment } from '../../../ui/controls/icons'
import { ListRow } from '../../../ui/lists/List'
import { billDate, billPhotoList, billTitle } from '../billTexts'
import type { ListedBill } from './billList'

export function BillRow({ bill, onOpen }: { bill: ListedBill; onOpen: () => void }) {
  const photos = billPhotoList(bill).length
  const title = (
    <span className="flex items-center gap-1.5">
      {billTitle(bill)}
      {photos > 0 && (
        <span
          role="img"
          className="text-muted"
          title="Photo attachments — open bill to view"
          aria-label={`${photos} photo attachment${photos === 1 ? '' : 's'}`}
        >
          <Icon of={attachment} size={15} />
        </span>
      )}
    </span>
  )
  // Stands in both for a bill without a matching supplier and for one whose supplier has no name.
  // A blank description drops out below, together with its dot.
  const supplier = bill.supplier?.supplier_name || 'Unknown Supplier'
  return (
    <ListRow
      title={title}
      note={
        <span className="line-clamp-2">
          {[supplier, bill.description?.trim()].filter(Boolean).join(' · ')}
        </span>
      }
      end={formatRupeesCompact(bill.bill_amount)}
      endNote={billDate(bill)}
      onClick={onOpen}
    />
  )
}
