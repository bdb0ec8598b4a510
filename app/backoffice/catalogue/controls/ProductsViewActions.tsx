/*
 * Gives the page header its buttons: stock report, filters, barcode printing and, for those with
 * the right, adding a product. Whether the filters are open is the parent's state; the button here
 * only reports the click and announces that state. The other buttons start a product action or
 * open another page.
 */
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { barcode, filter, plus, print } from '../../../ui/controls/icons'
import { PageHeaderActions } from '../../../ui/page/PageHeaderActions'
import { usePage } from '../../../ui/page/usePage'
import { useProductActions } from '../actions/ProductActionsLayer'
import { describeFilters } from '../model/filterChips'
import { NO_NAMES } from '../model/names'
import { useScreen } from '../screenState'
import { useProductRights } from '../useProductRights'

/** A phone's header has room for the signs only. */
const WORDS = 'max-wide:sr-only'
/**
 * Belongs with `WORDS`: where the words are hidden, the side padding goes too and the button
 * shrinks to its sign. The words stay readable for screen readers.
 */
const SIGN = 'max-wide:w-control max-wide:px-0 max-sm:-ml-1'

export function ProductsViewActions({
  areFiltersOpen,
  onOpenFilters,
}: {
  areFiltersOpen: boolean
  onOpenFilters: () => void
}) {
  const { canAddProducts } = useProductRights()
  const actions = useProductActions()
  const { openPage } = usePage()
  // Only whether there is any description counts here, not its wording, so `NO_NAMES` will do and
  // the header need not follow the names of the catalogue. One active filter is enough for the
  // dot.
  const isFiltered = useScreen(state => describeFilters(state.filters, NO_NAMES).length > 0)
  return (
    <PageHeaderActions>
      <Button
        variant="quiet"
        className={SIGN}
        aria-label="Stock PDF report"
        title="Stock PDF report"
        onClick={actions.openStockCheck}
      >
        <Icon of={print} />
        <span className={WORDS}>Stock PDF</span>
      </Button>
      <Button
        variant="quiet"
        className={`relative ${SIGN}`}
        aria-label="Product filters and sort"
        title="Product filters and sort"
        aria-haspopup="dialog"
        aria-expanded={areFiltersOpen}
        onClick={onOpenFilters}
      >
        <Icon of={filter} />
        <span className={WORDS}>Filters</span>
        {isFiltered && (
          <span
            role="img"
            aria-label="Filters applied"
            className="absolute top-1 right-1 size-2 rounded-full bg-accent"
          />
        )}
      </Button>
      <Button
        variant="quiet"
        className={SIGN}
        title="Print Barcodes"
        onClick={() => openPage('barcodePrintingV3')}
      >
        <Icon of={barcode} />
        <span className={WORDS}>Print Barcodes</span>
      </Button>
      {canAddProducts && (
        <Button className={SIGN} title="Add Product" onClick={actions.add}>
          <Icon of={plus} />
          <span className={WORDS}>Add Product</span>
        </Button>
      )}
    </PageHeaderActions>
  )
}
