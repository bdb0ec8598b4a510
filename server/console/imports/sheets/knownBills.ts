import type { SheetImportCheck } from '../../../../common/console/sheetImports'
import { readSheetNumber } from '../../../../common/console/sheets'
import { groupBy } from '../../../../common/groupBy'
import { readCents } from '../../../../common/money'
import type { Queries } from '../../../database/database'
import type { Destination } from '../destination'
import { type RowReader, readDay } from './RowReader'

interface KnownBill {
  business_id: number
  branch_id: number | null
  bill_id: string
  date: string
  amount: string
}

/** The bills that the server holds under these ids, in any business; also those that staff entered by hand. */
export async function findKnownBills(queries: Queries, place: Destination, billIds: string[]) {
  const bills = await queries.query<KnownBill>(
    `select business_id, branch_id, data->>'bill_id' as bill_id, left(data->>'bill_date', 10) as date,
            data->>'bill_amount' as amount
       from supplier_bills where data->>'bill_id' = any($1) and deleted_at is null`,
    [billIds],
  )
  const byId = groupBy(bills, bill => bill.bill_id)
  const others = new Map<string, NonNullable<SheetImportCheck['other_targets']>[number]>()
  const counts = { existing_differences: 0, target_conflicts: 0 }

  return {
    /** Whether the branch has the row's bill. Counts what differs, and where else the very same bill lies. */
    has({ text }: RowReader): boolean {
      const known = byId.get(text('source_id')) ?? []
      const isAlike = (bill: KnownBill) =>
        bill.date === readDay(text('date')) &&
        readCents(bill.amount) === readCents(readSheetNumber(text('amount')))
      const own = known.filter(
        bill =>
          bill.business_id === place.business_id && (bill.branch_id ?? place.branch_id) === place.branch_id,
      )
      if (own.length > 0) {
        if (!own.some(isAlike)) counts.existing_differences++
        return true
      }
      // The id alone says nothing: another shop may number its bills 1, 2, 3 as well.
      const elsewhere = known.filter(isAlike)
      if (elsewhere.length > 0) counts.target_conflicts++
      for (const { business_id, branch_id } of elsewhere) {
        const key = `${business_id} ${branch_id}`
        others.set(key, { business_id, branch_id, count: (others.get(key)?.count ?? 0) + 1 })
      }
      return false
    },
    findings: () => ({ ...counts, other_targets: [...others.values()] }),
  }
}
