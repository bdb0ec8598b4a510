import { usePermissions } from '../../auth/permissions'

/** What the signed-in person may do with products. All is "no" until the rights are known: no cost shows too early. */
export function useProductRights() {
  const { loading, hasPermission } = usePermissions()
  return {
    areKnown: !loading,
    isRefused: !loading && !hasPermission('products', 'view'),
    canAddProducts: hasPermission('products', 'add'),
    canEditProducts: hasPermission('products', 'edit'),
    canDeleteProducts: hasPermission('products', 'delete'),
    canViewSummary: hasPermission('products', 'view_summary'),
    /** Costs, on the cards and in reports, and the report by suppliers. */
    canViewCost: hasPermission('products', 'view_supply_summary'),
  }
}
