import { applyColumnMapping } from '../../common/imports/columnMapping'
import type { LoadListRow } from '../../common/imports/loadList'
import type { ColumnMapping } from '../../common/imports/mappingFields'

export const MAPPED_COLUMNS = 'row_id text, code text, code_order text, name text, quantity double precision'

/** Each search reads all of it. The whole text stays with the item. */
const LONGEST_SEARCHED = 500

/** What rows are searched, sorted and counted by. */
export function mappedFields(row: LoadListRow, mapping: ColumnMapping | undefined) {
  const { quantity, ...texts } = applyColumnMapping(row, mapping)
  const code = texts.code.slice(0, LONGEST_SEARCHED)
  return {
    row_id: row.id,
    code,
    // "A2" comes before "A10".
    code_order: code.toLowerCase().replace(/\d+/g, digits => digits.padStart(20, '0')),
    name: texts.product_name.slice(0, LONGEST_SEARCHED),
    quantity: Number.isFinite(quantity) ? quantity : 0,
  }
}
