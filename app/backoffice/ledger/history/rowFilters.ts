/*
 * Holds the choices of the history view and applies them to the rows. A row passes when it meets
 * direction, status and type and, if there is a search, when its joined words contain the search
 * text. The value 'all' switches a filter off, and the order of the rows is kept.
 */
import { formatPaymentMethodLabel } from '../../../../common/ledger/vocabulary'
import { plainText } from '../../../../common/text/cleanText'
import { type AccountTransactionRow, statusTone } from './accountRows'
import type { Grouping } from './rowGroups'

export interface HistoryView {
  search: string
  direction: string
  status: string
  type: string
  groupBy: Grouping
}

export const NO_FILTERS = { direction: 'all', status: 'all', type: 'all' }
export const FIRST_VIEW: HistoryView = { search: '', ...NO_FILTERS, groupBy: 'week' }

/**
 * A search or a grouping alone does not count as filtered.
 */
export const isFiltered = ({ direction, status, type }: HistoryView) =>
  [direction, status, type].some(choice => choice !== 'all')

export function filterRows(rows: readonly AccountTransactionRow[], view: Omit<HistoryView, 'groupBy'>) {
  const { direction, status, type } = view
  const search = plainText(view.search)
  // A customer payment has no transaction type to compare, so choosing any type drops those rows.
  return rows.filter(
    row =>
      (direction === 'all' || row.direction === direction) &&
      (status === 'all' || statusTone(row.status) === status) &&
      (type === 'all' || (row.source === 'transfer' && plainText(row.raw.type) === type)) &&
      (!search || wordsOf(row).includes(search)),
  )
}

function wordsOf(row: AccountTransactionRow): string {
  const { label, description, reference, status, direction, raw } = row
  const own =
    row.source === 'transfer'
      ? [row.raw.type, row.raw.supplier_name, row.raw.employee_name]
      : [row.raw.reference_number, row.raw.sale_number]
  // The method goes in both as stored and as labelled, so a payment stored as 'Check' is found by
  // 'check' and by 'cheque'.
  return [
    label,
    description,
    reference,
    raw.payment_method,
    formatPaymentMethodLabel(raw.payment_method),
    status,
    direction,
    raw.customer_name,
    raw.notes,
    ...own,
  ]
    .filter(Boolean)
    .join(' ')
    .toLowerCase()
}
