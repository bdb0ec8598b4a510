/*
 * Finds out which sheet column holds which field of an imported item, and reads the items again by
 * that mapping. detectColumnMapping proposes columns from headers and sample values,
 * isMappingConfirmed tells whether a proposal can stand without being asked about, and
 * applyColumnMapping rewrites a row from the cells of its packing rows. Columns are known by their
 * letters throughout.
 */
import { isBalanceField, type LoadListRow, normalizeHeader, plainNumber, type SourceRow } from './loadList'
import { COLUMN_MAPPING_FIELDS, type ColumnMapping, type MappingField, TOTALS } from './mappingFields'

export interface ColumnSample {
  column: string
  label: string
  samples: string[]
}

const describe = (field: MappingField) => COLUMN_MAPPING_FIELDS.find(one => one.field === field)

export const columnOf = (field: MappingField, mapping: ColumnMapping | undefined): string =>
  mapping?.[field] ?? describe(field)?.column ?? ''

const isBasisText = (text: string) => /p\s*\/\s*(cbm|qty)/i.test(text)

/**
 * Keeps up to three different non-empty values for each column, under the label met first. The
 * columns stand in the order in which they were first met, and detectColumnMapping relies on that
 * for its neighbours.
 */
export function collectColumnSamples(rows: readonly LoadListRow[]): ColumnSample[] {
  const columns = new Map<string, ColumnSample>()
  for (const field of rows.flatMap(row => row.sourceRows).flatMap(source => source.fields)) {
    if (isBalanceField(field)) continue
    const { column, label, value } = field
    if (!columns.has(column)) columns.set(column, { column, label, samples: [] })
    const samples = columns.get(column)?.samples ?? []
    if (value !== '' && samples.length < 3 && !samples.includes(value)) samples.push(value)
  }
  return [...columns.values()]
}

export function detectColumnMapping(rows: readonly LoadListRow[]): ColumnMapping {
  const mapping: ColumnMapping = Object.fromEntries(COLUMN_MAPPING_FIELDS.map(one => [one.field, one.column]))
  const columns = collectColumnSamples(rows)
  const named = columns.find(({ label }) => ['totalclearance', ...TOTALS].includes(normalizeHeader(label)))
  if (named) mapping.clearanceTotal = named.column

  // The basis column is known by its values, such as "P/CBM"; the rate is expected just before it
  // and the total two before. Without a match the place is -1, all three lookups give undefined,
  // and the usual columns stay.
  const place = columns.findIndex(({ samples }) => samples.some(isBasisText))
  const [total, rate, basis] = [columns[place - 2], columns[place - 1], columns[place]]
  if (basis) mapping.clearanceBasis = basis.column
  if (rate) mapping.clearanceRate = rate.column
  // A bare "total" is too common a header to trust by itself, so it counts only in this position
  // and when no clearer header was found.
  if (!named && total && normalizeHeader(total.label) === 'total') mapping.clearanceTotal = total.column
  return mapping
}

/**
 * A column without samples is never confirmed, nor is a numeric field with a sample that is no
 * number, even if the user has confirmed it. A confirmation names its column, so it lapses when
 * the field is mapped to another.
 */
export function isMappingConfirmed(
  field: MappingField,
  mapping: ColumnMapping,
  columns: readonly ColumnSample[],
): boolean {
  const found = columns.find(({ column }) => column === mapping[field])
  if (!found?.samples.length) return false
  const isText = field === 'code' || field === 'name' || field === 'clearanceBasis'
  if (!isText && found.samples.some(sample => plainNumber(sample) === null)) return false
  if (mapping.__confirmed?.[field] === found.column) return true
  if (field === 'clearanceBasis') return found.samples.every(isBasisText)
  const headers: readonly string[] = describe(field)?.headers ?? []
  return headers.includes(normalizeHeader(found.label))
}

export const cellOf = (source: SourceRow | undefined, column: string) =>
  source?.fields.find(field => field.column === column)

/** The item's own packing rows, without the components that only share its quantity. */
export function packingRows(row: LoadListRow): SourceRow[] {
  // The code may already have been replaced through a mapping; sourceCode keeps the one that the
  // packing rows carry in column B.
  const code = row.sourceCode ?? row.code
  const own = row.sourceRows.filter(source => cellOf(source, 'B')?.value.trim() === code)
  // If no row carries the code, the first one stands in for the item.
  return own.length > 0 ? own : row.sourceRows.slice(0, 1)
}

/** A merged cell counts once. Null when any of the rows has no number there. */
export function sumColumn(sources: readonly SourceRow[], column: string): number | null {
  // Keyed by the cell's reference, which the rows under a merged cell share. Two rows that both
  // point to F5 with 10 and a third with 4 in F7 add up to 14, not 24.
  const numbers = new Map<string, number>()
  for (const source of sources) {
    const cell = cellOf(source, column)
    const number = plainNumber(cell?.value)
    if (!cell || number === null) return null
    numbers.set(cell.ref, number)
  }
  return numbers.size > 0 ? [...numbers.values()].reduce((sum, number) => sum + number) : null
}

/**
 * Returns a copy. A field whose column is the usual one keeps the value that the row already has;
 * the others are read from the cells, texts and price from the first packing row, the quantity as
 * a sum over all. A sourceQuantityOverride outranks both quantities. If the sum cannot be formed,
 * originalSheetQuantity becomes null but quantity 0.
 */
export function applyColumnMapping<Row extends LoadListRow>(row: Row, mapping: ColumnMapping = {}): Row {
  const sources = packingRows(row)
  const isUsual = (field: MappingField) => columnOf(field, mapping) === columnOf(field, undefined)
  const text = (field: MappingField) => cellOf(sources[0], columnOf(field, mapping))?.value.trim() ?? ''
  const sum = sumColumn(sources, columnOf('quantity', mapping))
  return {
    ...row,
    columnMapping: mapping,
    sourceCode: row.sourceCode ?? row.code,
    code: isUsual('code') ? row.code : text('code'),
    product_name: isUsual('name') ? row.product_name : text('name'),
    originalSheetQuantity: isUsual('quantity') ? (row.originalSheetQuantity ?? row.quantity) : sum,
    quantity: row.sourceQuantityOverride ?? (isUsual('quantity') ? row.quantity : (sum ?? 0)),
    costs: { ...row.costs, foreign: isUsual('price') ? row.costs.foreign : plainNumber(text('price')) },
  }
}
