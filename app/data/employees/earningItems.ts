import { roundToCents } from '../../../common/payroll/rounding'
import { listRecords, type RecordOf } from '../records/listRecords'
import { type RecordRef, saveRecords } from '../records/saveRecords'

export type EarningItem = RecordOf<'employee_earnings_items'>

interface EarningItemInput {
  product_name: string
  rate: number | null
}

const KIND = 'employee_earnings_items'

const cleaned = ({ product_name, rate }: EarningItemInput) => ({
  product_name: product_name.trim() || null,
  rate: roundToCents(rate),
})

/** The piece work of the branch, by name. */
export async function getLocalEarningsItems(): Promise<EarningItem[]> {
  return (await listRecords(KIND)).sort((a, b) => (a.product_name ?? '').localeCompare(b.product_name ?? ''))
}

export const createEarningsItem = (input: EarningItemInput) =>
  saveRecords(records => records.create(KIND, cleaned(input)))

/** Timecards keep the rate that they were written with. */
export const updateEarningsItem = (item: RecordRef, input: EarningItemInput) =>
  saveRecords(records => records.update(KIND, item, cleaned(input)))

export const deleteEarningsItem = (item: RecordRef) => saveRecords(records => records.remove(KIND, item))
