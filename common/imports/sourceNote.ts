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

/** For notes that leave the back office: what an import wrote holds the supplier's prices and a staff address. */
export function withoutImportNotes(notes: unknown): string {
  const lines = String(notes ?? '').split('\n')
  const start = lines.findIndex(line => line.startsWith(SOURCE_LINE) || line.startsWith(RECEIPT_LINE))
  return (start < 0 ? lines : lines.slice(0, start)).join('\n').trim()
}
