/*
 * Draws the lines of one supplier bill as a table under a heading with their count. The columns
 * that need nothing from the props stand ready in `COLUMNS`. The product column is made on each
 * render, as its tooltip depends on `onOpenProduct`, and goes in front of them. An empty list
 * shows a text on how stock gets onto a bill.
 */
import { formatQuantity, formatRupeesCompact } from '../../../../common/money'
import type { SupplierBillLedgerItem as Item } from '../../../data/suppliers/billSummary'
import { box } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { type Column, Table } from '../../../ui/lists/Table'

/**
 * The price decides, also where the sale value is shown. A line with a selling price of 0 gets "-"
 * in both columns, where a formatted zero would look like a real figure.
 */
const ifPriced = (item: Item, rupees: number) => (item.selling_price > 0 ? formatRupeesCompact(rupees) : '-')

const COLUMNS: Column<Item>[] = [
  { title: 'Code', wide: true, cell: item => item.item_code || '-' },
  {
    title: 'Type',
    wide: true,
    cell: item => (item.is_removed ? <State tone="bad">REMOVED</State> : <State>ADDED</State>),
  },
  {
    title: 'Qty',
    number: true,
    cell: item => (
      <span className={item.is_removed ? 'text-bad' : undefined}>{formatQuantity(item.quantity)}</span>
    ),
  },
  { title: 'Unit Cost', number: true, cell: item => formatRupeesCompact(item.unit_cost) },
  { title: 'Selling Price', number: true, wide: true, cell: item => ifPriced(item, item.selling_price) },
  { title: 'Sale Value', number: true, wide: true, cell: item => ifPriced(item, item.line_sale_value) },
]

interface BillItemsProps {
  items: readonly Item[]
  /**
   * Without it the table gets no `onOpen` and the names have no tooltip. With it, a line that has
   * no `productId` still does nothing when opened.
   */
  onOpenProduct?: (productId: string) => void
}

export function BillItems({ items, onOpenProduct }: BillItemsProps) {
  const product: Column<Item> = {
    title: 'Product',
    className: '[overflow-wrap:anywhere]',
    cell: item => (
      <span className="text-base" title={onOpenProduct && 'Click to edit product'}>
        {item.product_name}
      </span>
    ),
  }
  return (
    <section className="-mx-5 border-t border-line pt-3.5 max-sm:pr-2.5">
      <h3 className="flex gap-2 px-5 pb-2 text-sm">
        <span className="font-semibold">ITEMS LIST</span>
        <span className="text-muted tabular-nums">{items.length} items</span>
      </h3>
      <Table
        label="Items of the bill"
        columns={[product, ...COLUMNS]}
        rows={items}
        getKey={item => item.movement.pk}
        resetKey="bill"
        onOpen={onOpenProduct && (item => item.productId && onOpenProduct(item.productId))}
        empty={{
          icon: box,
          title: 'No items added to this bill',
          text: 'Choose this bill when you add stock to a product.',
        }}
      />
    </section>
  )
}
