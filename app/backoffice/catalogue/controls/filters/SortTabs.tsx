/*
 * Draws the two tabs that set the sorting and the display switches of a filter draft. Neither
 * holds state: values are read from `draft`, and each control sends only the fields it alters
 * through `change`, so the parent has to merge them with the rest. One `sortDirection` serves the
 * orders by code, price and cost, which is why switching any of these also sets the direction.
 */
import { Choice } from '../../../../ui/controls/Choice'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { useProductRights } from '../../useProductRights'
import { Part, type TabProps } from './FiltersTab'

/**
 * The constant assertion keeps the values as literal types, so that a picked value can be typed as
 * a `sortBy`.
 */
const ORDERS = [
  { value: 'none', label: 'Default', help: 'Original order' },
  { value: 'item_code', label: 'Item Code', help: 'Sort by product code' },
  { value: 'newest', label: 'Newest First', help: 'Newest stock-in first' },
] as const

/**
 * Field of the draft, label, help. The literal types let `draft[field]` be checked as one of these
 * fields, and a further on/off field needs only a row here.
 */
const DISPLAY = [
  ['showImages', 'Show Images', 'Display product images on cards'],
  ['showZeroStock', 'Show Zero Stock', 'Include items with no stock'],
  ['showPurchasedOnly', 'Purchased Only', "Only show items you've bought"],
] as const

export function SortTab({ draft, change }: TabProps) {
  const { canViewCost } = useProductRights()
  // Decides the wording of the direction. With both the code order and the price switch on, it
  // reads "A → Z" and not "Low → High". With "Newest First" and neither price nor cost on, no
  // direction is offered. Choosing an order or turning price or cost on or off starts again at
  // ascending, while the low stock switch leaves the direction alone.
  const isByCode = draft.sortBy === 'item_code'
  return (
    <>
      <Choice
        as="list"
        label="Sort By"
        options={ORDERS}
        value={draft.sortBy}
        onChange={sortBy => change({ sortBy, sortDirection: 'asc' })}
      />
      {(isByCode || draft.sortByPrice || draft.sortByCost) && (
        <Choice
          label="Direction"
          options={[
            { value: 'asc' as const, label: isByCode ? 'A → Z' : 'Low → High' },
            { value: 'desc' as const, label: isByCode ? 'Z → A' : 'High → Low' },
          ]}
          value={draft.sortDirection}
          onChange={sortDirection => change({ sortDirection })}
        />
      )}
      <Part title="Additional Sorting">
        <ToggleRow
          label="Low Stock Only"
          help={`Combined stock ≤ ${draft.lowStockThreshold}`}
          checked={draft.sortLowStock}
          onChange={sortLowStock => change({ sortLowStock })}
        />
        <ToggleRow
          label="Sort by Price"
          help="Order by selling price"
          checked={draft.sortByPrice}
          onChange={sortByPrice => change({ sortByPrice, sortDirection: 'asc' })}
        />
        {canViewCost && (
          <ToggleRow
            label="Sort by Cost"
            help="Order by average cost"
            checked={draft.sortByCost}
            onChange={sortByCost => change({ sortByCost, sortDirection: 'asc' })}
          />
        )}
      </Part>
    </>
  )
}

/**
 * The computed key sends one field for each switch, for example `{ showImages: false }`, and
 * leaves the others as they were.
 */
export function DisplayTab({ draft, change }: TabProps) {
  return (
    <Part title="Display Options">
      {DISPLAY.map(([field, label, help]) => (
        <ToggleRow
          key={field}
          label={label}
          help={help}
          checked={draft[field]}
          onChange={isOn => change({ [field]: isOn })}
        />
      ))}
    </Part>
  )
}
