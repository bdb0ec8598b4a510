import './productsView.css'
import { lazy, type ReactNode, Suspense, useLayoutEffect, useRef } from 'react'
import { LoadingArea } from '../../ui/controls/Spinner'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { ProductsFilterSortModal } from './controls/filters/ProductsFilterSortModal'
import { ProductList } from './ProductList'
import { useProductRights } from './useProductRights'

const BarcodePrintingV3 = lazy(async () => ({
  default: (await import('../../printing/labels/jobs/screen/BarcodePrintingV3')).BarcodePrintingV3,
}))

interface ProductsViewProps {
  /** The product form, while it is open: beside the list where there is room, else in its place. */
  form?: ReactNode
  /** Changes with the product in the form. */
  formKey?: string
}

/** The products of the branch. The form keeps its place in the tree, so that turning a tablet loses nothing typed. */
export function ProductsView({ form, formKey }: ProductsViewProps) {
  const { isRefused } = useProductRights()
  const isSplit = useMediaQuery('(min-width: 900px)') && !!form && !isRefused
  const panel = useRef<HTMLElement>(null)
  const formCard = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (isSplit) panel.current?.scrollTo({ top: formCard.current?.offsetTop })
  }, [isSplit, formKey])
  const revealFilters = () => panel.current?.scrollTo({ top: 0, behavior: 'smooth' })

  return (
    <div className="products-view" data-split={isSplit}>
      {(isSplit || !form) && <ProductList onRevealFilters={isSplit ? revealFilters : undefined} />}
      {form && (
        <section ref={panel} aria-label="Products tools" className="products-view__panel">
          {isSplit && <ProductsFilterSortModal />}
          <div ref={formCard} key={formKey} className="products-view__form">
            <Suspense fallback={<LoadingArea />}>{form}</Suspense>
          </div>
          {isSplit && (
            <div className="mt-space">
              <Suspense fallback={<LoadingArea />}>
                <BarcodePrintingV3 embedded />
              </Suspense>
            </div>
          )}
        </section>
      )}
    </div>
  )
}
