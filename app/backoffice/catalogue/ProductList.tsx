/*
 * Puts the product list together: summary, search, filters, groups and the dialogs that belong to
 * them. While it is mounted it follows the catalogue, listens for the Page Down key and keeps the
 * screen state in step with the rights of the user. Filters open in a dialog when the list stands
 * alone, and through `onRevealFilters` when the form is beside it. The parts share their data
 * through `screenState` and `catalogueState` rather than props.
 */
import { useEffect, useState } from 'react'
import { formatQuantity } from '../../../common/money'
import { productIds } from '../../data/products/product'
import { showToast } from '../../foundation/events'
import { IconButton } from '../../ui/controls/IconButton'
import { filter, lock } from '../../ui/controls/icons'
import { Notice } from '../../ui/lists/ListNotice'
import { StockAdjustmentModal } from '../stock/StockAdjustmentModal'
import { ProductActionsLayer, useProductActions } from './actions/ProductActionsLayer'
import { catalogueState } from './catalogueState'
import { ProductsFilterSortModal } from './controls/filters/ProductsFilterSortModal'
import { ProductsViewActions } from './controls/ProductsViewActions'
import { ActiveFilters, QuickFilters } from './controls/QuickFilters'
import { SearchBar } from './controls/SearchBar'
import { SummaryCard } from './controls/SummaryCard'
import { useScrollPlace } from './controls/useScrollPlace'
import { ProductGroupGrid } from './groups/ProductGroupGrid'
import { followCatalogue } from './model/followCatalogue'
import { useShopfrontSwitches } from './model/useShopfrontSwitches'
import {
  closeStockModal,
  dropCostFilters,
  endSelection,
  screenState,
  showMore,
  useScreen,
} from './screenState'
import { useProductRights } from './useProductRights'

/** `onRevealFilters` is given while the form stands beside the list: the header is the form's then. */
export function ProductList({ onRevealFilters }: { onRevealFilters?: () => void }) {
  const { areKnown, isRefused, canViewSummary, canViewCost } = useProductRights()
  const [areFiltersOpen, setFiltersOpen] = useState(false)
  // False while the form is beside the list; the header actions are left out then.
  const isActive = !onRevealFilters
  // Nothing is followed until the rights are known. Cost filters are dropped first, so that a user
  // who may not see costs doesn't start with a list narrowed by them. What `followCatalogue`
  // returns is the cleanup, so it runs before a restart with other rights and when the list goes.
  useEffect(() => {
    if (!areKnown) return
    if (!canViewCost) dropCostFilters()
    return followCatalogue({ canViewCost })
  }, [areKnown, canViewCost])
  // The function is the effect itself: it adds the key listener and returns what removes it.
  useEffect(showMoreOnPageDown, [])
  // Forgotten, it would be edited along with what is selected on the next visit.
  useEffect(() => endSelection, [])
  useScrollPlace(isActive)
  useShopfrontSwitches()

  // Comes after all the hooks, which must run in the same order on every render.
  if (isRefused) return <Notice icon={lock} title="You don't have permission to view products." />
  return (
    <ProductActionsLayer>
      {isActive && (
        <ProductsViewActions areFiltersOpen={areFiltersOpen} onOpenFilters={() => setFiltersOpen(true)} />
      )}
      <div className="grid grid-cols-1 gap-space">
        {canViewSummary && <Summary />}
        <div className="flex flex-wrap items-start gap-x-4 gap-y-space">
          <SearchBar />
          <div className="flex min-h-field min-w-0 items-center gap-2">
            {onRevealFilters && (
              <IconButton name="Filter & Sort" icon={filter} variant="quiet" onClick={onRevealFilters} />
            )}
            <QuickFilters />
          </div>
        </div>
        <ActiveFilters />
        <ProductGroupGrid />
      </div>
      {areFiltersOpen && <ProductsFilterSortModal onClose={() => setFiltersOpen(false)} />}
      <StockDialog />
    </ProductActionsLayer>
  )
}

/**
 * A component of its own because `useProductActions` throws outside `ProductActionsLayer`, which
 * `ProductList` draws and so isn't inside of. Without the right to see costs the card gets no
 * report to open.
 */
function Summary() {
  const { canViewCost } = useProductRights()
  const { openSupplierReports } = useProductActions()
  return <SummaryCard onOpenReport={canViewCost ? openSupplierReports : undefined} />
}

function StockDialog() {
  // Selects only the first id of the product, which is what the dialog needs; without a product
  // nothing is drawn.
  const productId = useScreen(({ stockProduct }) => stockProduct && productIds(stockProduct)[0])
  // The state outlives the component. Left set, it would open the dialog again on the next visit.
  useEffect(() => () => screenState.setState({ stockProduct: null }), [])
  return (
    productId && (
      <StockAdjustmentModal
        productId={productId}
        onClose={closeStockModal}
        // The dialog is gone, and the card may not be in sight.
        onSuccess={({ result: { product_name, new_stock } }) =>
          showToast(`${product_name || 'Product'}: ${formatQuantity(new_stock)} in stock`, {
            type: 'success',
          })
        }
      />
    )
  )
}

/** The key goes on to turn the page. */
function showMoreOnPageDown(): () => void {
  function onKey({ key, target }: KeyboardEvent) {
    // `closest` also finds a field around the target, such as an editable box around the element
    // that has the focus.
    const isTyping = target instanceof Element && target.closest('input, textarea, [contenteditable]')
    // `hasMore` is read at the moment of the key press, so one listener serves for as long as the
    // list stands.
    if (key === 'PageDown' && !isTyping && catalogueState.getState().hasMore) showMore()
  }
  addEventListener('keydown', onKey)
  return () => removeEventListener('keydown', onKey)
}
