import { isBalanceField, type LoadListRow } from './loadList'
import { RECEIPT_LINE } from './receipts'

const SOURCE_LINE = 'Source file: '

export function buildSourceNote(row: LoadListRow, fileName: string, rateText: string | number): string {
  const blocks = row.sourceRows.map(source =>
    [
      `Spreadsheet row ${source.row}`,
      ...source.fields
        .filter(field => !isBalanceField(field))
        .map(({ label, column, value }) => `${label} (${column}): ${value || '—'}`),
    ].join('\n'),
  )
  return [
    SOURCE_LINE + fileName,
    `Source item: ${row.code}`,
    `Exchange rate: ${rateText}`,
    `Original foreign unit cost: ${row.costs.foreign}`,
    blocks.join('\n\n'),
  ].join('\n')
}

const linesOf = (notes: unknown) => String(notes ?? '').split('\n')

/** The line that names the load list, or the empty text. */
export const importSourceOf = (notes: unknown) =>
  linesOf(notes).find(line => line.startsWith(SOURCE_LINE)) ?? ''

/**
 * What people wrote themselves. An import adds the supplier's cells, with his prices and whatever words they hold, and a
 * receipt with a staff address: nothing to be shown outside the back office, or to tell a refund by.
 */
export function withoutImportNotes(notes: unknown): string {
  const lines = linesOf(notes)
  const start = lines.findIndex(line => line.startsWith(SOURCE_LINE) || line.startsWith(RECEIPT_LINE))
  return (start < 0 ? lines : lines.slice(0, start)).join('\n').trim()
}
