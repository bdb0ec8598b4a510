import { useEffect } from 'react'
import { lock } from '../../ui/controls/icons'
import { Notice } from '../../ui/lists/ListNotice'
import { ProductActionsLayer } from './actions/ProductActionsLayer'
import { useCatalogue } from './catalogueState'
import { followCatalogue } from './model/followCatalogue'
import { useProductRights } from './useProductRights'

/** The products of the branch. */
export function ProductsView() {
  const { isRefused } = useProductRights()
  useEffect(followCatalogue, [])

  if (isRefused) return <Notice icon={lock} title="You don't have permission to view products." />
  return (
    <ProductActionsLayer>
      <div className="grid grid-cols-1 gap-space">
        <Results />
      </div>
    </ProductActionsLayer>
  )
}

function Results() {
  const groups = useCatalogue(state => state.visibleGroups)
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(260px,1fr))] gap-space">
      {[...groups].map(([key, [first]]) => (
        <li key={key} className="ui-card">
          {first?.product_name}
        </li>
      ))}
    </ul>
  )
}
