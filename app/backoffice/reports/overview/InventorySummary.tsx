/*
 * Shows the totals of the product catalogue from one of two sources. The server summary is
 * preferred, and a count of the local products stands in while there is none. Both are asked for
 * only with the permission.
 */
import { formatQuantity, formatWholeRupees } from '../../../../common/money'
import { type ProductsSummary, summarizeInSteps } from '../../../../common/products/summary'
import { usePermissions } from '../../../auth/permissions'
import { getLocalProducts } from '../../../data/products/catalogue'
import { useServerSummary } from '../../../data/products/useServerSummary'
import { runInSlices } from '../../../storage/database/pacing'
import { useLive } from '../../../storage/live/useLive'
import { Figures } from '../../../ui/page/Figures'

const countCatalogue = async () => runInSlices(summarizeInSteps(await getLocalProducts(), new Map()))

/** What lies on the shelves now, whatever the period. Without the right to it there are zeros, also offline. */
export function InventorySummary() {
  const isAllowed = usePermissions().hasPermission('products', 'view_summary')
  const fromServer = useServerSummary(isAllowed)
  // The count is tied to the local products and runs in slices, as a large catalogue takes time to
  // add up.
  const local = useLive(['products'], async () => (isAllowed ? countCatalogue() : undefined), isAllowed)
  // The permission is tested here once more, so that figures already read vanish as soon as it is
  // gone.
  const summary = isAllowed ? (fromServer ?? local.data) : undefined
  // A failed local count ends the waiting, and the formats then receive undefined.
  const isLoading = isAllowed && !summary && !local.error
  const figure = (label: string, field: keyof ProductsSummary, format = formatQuantity) => ({
    label,
    value: isLoading ? '…' : format(summary?.[field]),
  })
  return (
    <Figures
      label="Inventory summary"
      title="Total Products"
      figures={[
        figure('Category', 'totalCategories'),
        figure('Items', 'totalItems'),
        figure('Items with Variant', 'totalVariants'),
        figure('Stock Qty', 'totalStockQty'),
        figure('Total Cost', 'totalCost', formatWholeRupees),
        figure('Total Sale', 'totalSale', formatWholeRupees),
      ]}
    />
  )
}
