export const TOTALS = ['totalclearancecharge', 'totalclearancecharges', 'clearingtotal'] as const

/** In the panel's order. `headers` are those under which a column needs no confirming. */
export const COLUMN_MAPPING_FIELDS = [
  { field: 'code', label: 'Item code', column: 'B', headers: ['itemno', 'itemcode'] },
  { field: 'name', label: 'Item name', column: 'D', headers: ['description', 'itemname'] },
  { field: 'cartons', label: 'Cartons', column: 'E', headers: ['ctn', 'cartons'] },
  { field: 'perCarton', label: 'Items per carton', column: 'F', headers: ['qty', 'pcs', 'itemspercarton'] },
  { field: 'quantity', label: 'Total quantity', column: 'G', headers: ['tqty', 'totalquantity'] },
  { field: 'price', label: 'Price (RMB)', column: 'I', headers: ['price', 'pricermb'] },
  { field: 'totalCbm', label: 'T.CBM', column: 'L', headers: ['tcbm', 'totalcbm'] },
  { field: 'totalGrossWeight', label: 'T.GW', column: 'N', headers: ['tgw', 'totalgrossweight'] },
  { field: 'clearanceTotal', label: 'Total clearance charge', column: 'P', headers: ['total', ...TOTALS] },
  {
    field: 'clearanceRate',
    label: 'Clearance rate',
    column: 'Q',
    headers: ['clearingcharges', 'clearancerate'],
  },
  { field: 'clearanceBasis', label: 'Clearance basis', column: 'R', headers: [] },
] as const

export type MappingField = (typeof COLUMN_MAPPING_FIELDS)[number]['field']

/** Column letters by field; the empty text where none is chosen. */
export interface ColumnMapping extends Partial<Record<MappingField, string>> {
  /** What somebody picked in the panel. */
  __confirmed?: Partial<Record<MappingField, string>>
}
