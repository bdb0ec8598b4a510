/*
 * Edits how many pieces of each product a shift holds. The shift's own pieces and the local
 * earning items are merged into one list on each render. The search narrows only the cards, while
 * the summary and the chips cover whatever has a count above 0. Buttons, number fields and chips
 * all go through `count`, which hands the complete list to `onChange`; the caller's `value` is the
 * one place where counts are kept.
 */
import { useState } from 'react'
import { formatPay } from '../../../../common/payroll/display'
import { mergeEarningsItems } from '../../../../common/payroll/productItems'
import { productEarningsOf } from '../../../../common/payroll/timecardPay'
import type { ProductItem } from '../../../../common/records/fields/payroll'
import { getLocalEarningsItems } from '../../../data/employees/earningItems'
import { useLive } from '../../../storage/live/useLive'
import { classes } from '../../../ui/classes'
import { Chip } from '../../../ui/controls/Chip'
import { IconButton } from '../../../ui/controls/IconButton'
import { minus, plus } from '../../../ui/controls/icons'
import { FormSection } from '../../../ui/form/FormSection'
import { NumberField } from '../../../ui/form/NumberField'
import { SearchField } from '../../../ui/form/SearchField'

const nameOf = (item: ProductItem) => item.product_name || 'Product'

interface Props {
  /** One that was counted back to 0 stays among them, so that a deleted earning item can be counted again. */
  value: readonly ProductItem[]
  /**
   * Gets the whole merged list, with the products at 0 in it, and not just the one that changed.
   */
  onChange: (items: ProductItem[]) => void
}

/** The pieces of one shift: those that it holds at their own rates, all other earning items at today's. */
export function CompletedProducts({ value, onChange }: Props) {
  // Until the earning items are read the list is empty, and only the products that the shift
  // already holds are shown.
  const { data = [] } = useLive(['employee_earnings_items'], getLocalEarningsItems)
  const [search, setSearch] = useState('')
  const items = mergeEarningsItems(value, data)
  // With nothing held and nothing on offer the section is left out. This return has to stay below
  // the hooks, which must run in the same order on each render.
  if (items.length === 0) return null

  // Taken from `items` and not from `found`, so a search changes neither the total nor the chips.
  const done = items.filter(({ quantity }) => quantity > 0)
  const total = done.reduce((sum, { quantity }) => sum + quantity, 0)
  // The number is of pieces, not of products: 3 of one and 1 of another read "4 items", and a
  // single piece reads "1 item".
  const summary = `${total} ${total === 1 ? 'item' : 'items'} · ${formatPay(productEarningsOf(done))}`
  // Compares the name as it is shown, without regard to case or outer spaces, so a product without
  // a name is found under "product".
  const found = items.filter(item => nameOf(item).toLowerCase().includes(search.trim().toLowerCase()))
  // Maps over all items and not the found ones, or counting during a search would drop the hidden
  // products from the shift. The item is matched as an object of this render's list. A count below
  // 0 becomes 0, and a number field that was emptied also arrives here as 0.
  const count = (item: ProductItem, quantity: number) =>
    onChange(items.map(one => (one === item ? { ...one, quantity: Math.max(0, quantity) } : one)))

  return (
    <FormSection title="Products completed" about={total > 0 ? summary : 'None selected'}>
      <SearchField
        label="Search products"
        placeholder="Search products…"
        className="col-span-full"
        value={search}
        onChange={setSearch}
      />
      {found.map(item => (
        <div
          key={item.item_id}
          className={classes(
            'flex items-center gap-1 rounded-control border py-2 pr-1 pl-3',
            item.quantity > 0 ? 'border-accent bg-accent-light' : 'border-line',
          )}
        >
          <span className="grid min-w-0 flex-1">
            <span className="leading-tight wrap-anywhere">{nameOf(item)}</span>
            <span className="text-sm text-muted tabular-nums">{formatPay(item.rate)}</span>
          </span>
          <IconButton
            name={`One less ${nameOf(item)}`}
            icon={minus}
            disabled={item.quantity === 0}
            onClick={() => count(item, item.quantity - 1)}
          />
          <NumberField
            hideLabel
            label={`Count of ${nameOf(item)}`}
            kind="whole"
            placeholder="0"
            className="w-16"
            value={item.quantity || null}
            onChange={typed => count(item, typed ?? 0)}
          />
          <IconButton
            name={`One more ${nameOf(item)}`}
            icon={plus}
            onClick={() => count(item, item.quantity + 1)}
          />
        </div>
      ))}
      {found.length === 0 && <p className="col-span-full text-muted">No products match “{search}”</p>}
      {/* Under the cards, which would otherwise jump away from the finger at the first count. */}
      <div className="col-span-full flex flex-wrap gap-2 empty:hidden">
        {done.map(item => (
          <Chip
            key={item.item_id}
            name={`${nameOf(item)} ×${item.quantity}: Tap to reduce`}
            onClick={() => count(item, item.quantity - 1)}
          >
            {nameOf(item)} ×{item.quantity}
          </Chip>
        ))}
      </div>
    </FormSection>
  )
}
