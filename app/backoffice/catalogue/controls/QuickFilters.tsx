/*
 * Offers the common filters as chips and shows which filters are in force. Both parts read the
 * same filters from the screen state and send back only the fields that change, so a tap in one
 * shows in the other. Selection mode sits among the chips but is no filter: it has its own state
 * and its own toggle, and Reset is not drawn on its account.
 */
import { Button } from '../../../ui/controls/Button'
import { Chip } from '../../../ui/controls/Chip'
import { Icon } from '../../../ui/controls/Icon'
import { close } from '../../../ui/controls/icons'
import { useCatalogue } from '../catalogueState'
import { describeFilters } from '../model/filterChips'
import { applyFilters, resetFilters, toggleSelectionMode, useScreen } from '../screenState'
import { useProductRights } from '../useProductRights'
import { LowStockLimit } from './LowStockLimit'

/**
 * Further descriptions are folded into one chip: six give four chips and "+2". Categories do not
 * count towards this.
 */
const MOST_CHIPS = 4

/** The filters that are wanted every day, one tap each. */
export function QuickFilters() {
  const { canEditProducts } = useProductRights()
  const filters = useScreen(state => state.filters)
  const selectionMode = useScreen(state => state.selectionMode)
  // Need to Buy and Purchased exclude each other, so each tap sends both fields in one call. With
  // Purchased on, a tap on Need to Buy sends true for itself and false for Purchased. The other
  // chips touch only their own field.
  const { groupBy, sortLowStock, filterNeedToPurchase, filterPurchased, filterWithoutPrice } = filters
  // The row scrolls sideways instead of wrapping. Its padding leaves room for focus outlines that
  // the scrolling box would cut off, and the negative margin takes that room back from the layout.
  return (
    <fieldset
      aria-label="Quick filters"
      data-hscroll
      className="-m-1 flex min-w-0 items-center gap-2 overflow-x-auto p-1 [scrollbar-width:none] *:flex-none"
    >
      <Chip
        name="Group by item name"
        on={groupBy === 'name'}
        onClick={() => applyFilters({ groupBy: groupBy === 'name' ? 'none' : 'name' })}
      >
        Item Name
      </Chip>
      {canEditProducts && (
        <Chip name="Select multiple items to bulk edit" on={selectionMode} onClick={toggleSelectionMode}>
          Select
        </Chip>
      )}
      <Chip on={sortLowStock} onClick={() => applyFilters({ sortLowStock: !sortLowStock })}>
        Low Stock
      </Chip>
      {sortLowStock && (
        <LowStockLimit
          value={filters.lowStockThreshold}
          onChange={lowStockThreshold => applyFilters({ lowStockThreshold })}
        />
      )}
      <Chip
        on={filterNeedToPurchase}
        onClick={() => applyFilters({ filterNeedToPurchase: !filterNeedToPurchase, filterPurchased: false })}
      >
        Need to Buy
      </Chip>
      <Chip
        on={filterPurchased}
        onClick={() => applyFilters({ filterPurchased: !filterPurchased, filterNeedToPurchase: false })}
      >
        Purchased
      </Chip>
      <Chip on={filterWithoutPrice} onClick={() => applyFilters({ filterWithoutPrice: !filterWithoutPrice })}>
        Without price
      </Chip>
    </fieldset>
  )
}

/** Says why the list is not the whole catalogue: filters stay for days, and the next person did not set them. */
export function ActiveFilters() {
  const filters = useScreen(state => state.filters)
  const names = useCatalogue(state => state.names)
  const { selectedCategories } = filters
  // The complete list, categories included. It is also the title of the row, so descriptions
  // folded into the count can still be read there.
  const all = describeFilters(filters, names)
  // Tested on the complete list and not on `chips`: with only a category chosen there may be no
  // chip, yet its button and Reset must be there.
  if (all.length === 0) return null
  // Categories have buttons of their own.
  const chips = describeFilters({ ...filters, selectedCategories: [] }, names)
  return (
    <div className="flex flex-wrap items-center gap-2" title={all.join(' · ')}>
      {selectedCategories.length > 0 && (
        <fieldset aria-label="Selected categories" className="flex min-w-0 flex-wrap gap-2">
          {selectedCategories.map(id => {
            // A category that is not among the names, because they are not read yet or it is gone,
            // shows its id. It can then still be removed.
            const name = names.categoryById.get(id) ?? `Category ${id}`
            // A new array, so the one held in the state is not altered. Removing b from a, b, c
            // sends a, c.
            const others = selectedCategories.filter(other => other !== id)
            return (
              <Button
                key={id}
                variant="quiet"
                size="sm"
                className="max-w-full"
                aria-label={`Remove category ${name}`}
                onClick={() => applyFilters({ selectedCategories: others })}
              >
                <span className="truncate">Category: {name}</span>
                <Icon of={close} size={14} />
              </Button>
            )
          })}
        </fieldset>
      )}
      {chips.slice(0, MOST_CHIPS).map(chip => (
        <Chip key={chip}>
          <span className="truncate">{chip}</span>
        </Chip>
      ))}
      {chips.length > MOST_CHIPS && <Chip>+{chips.length - MOST_CHIPS}</Chip>}
      <Button variant="ghost" size="sm" title="Reset filters and sort" onClick={resetFilters}>
        Reset
      </Button>
    </div>
  )
}
