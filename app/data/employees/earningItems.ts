/*
 * Keeps the list of piece work and its rates, with names trimmed and rates rounded to cents before
 * they are stored.
 */
import { roundToCents } from '../../../common/payroll/rounding'
import { listRecords, type RecordOf } from '../records/listRecords'
import { type RecordRef, saveRecords } from '../records/saveRecords'

export type EarningItem = RecordOf<'employee_earnings_items'>

/**
 * In an edit, a field left undefined stays as stored, while a rate of null is passed on as a
 * change.
 */
interface EarningItemInput {
  product_name: string
  rate: number | null
}

const KIND = 'employee_earnings_items'

/**
 * A name of blanks only becomes null.
 */
const cleanName = (name: string) => name.trim() || null

/** The piece work of the branch, by name. */
export async function getLocalEarningsItems(): Promise<EarningItem[]> {
  // Items without a name compare as empty text and so come first.
  return (await listRecords(KIND)).sort((a, b) => (a.product_name ?? '').localeCompare(b.product_name ?? ''))
}

export const createEarningsItem = ({ product_name, rate }: EarningItemInput) =>
  saveRecords(records =>
    records.create(KIND, { product_name: cleanName(product_name), rate: roundToCents(rate) }),
  )

/** Timecards keep the rate that they were written with. */
export const updateEarningsItem = (item: RecordRef, { product_name, rate }: Partial<EarningItemInput>) =>
  saveRecords(records =>
    records.update(KIND, item, {
      ...(product_name !== undefined && { product_name: cleanName(product_name) }),
      ...(rate !== undefined && { rate: roundToCents(rate) }),
    }),
  )

export const deleteEarningsItem = (item: RecordRef) => saveRecords(records => records.remove(KIND, item))
