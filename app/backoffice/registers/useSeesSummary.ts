import { usePermissions } from '../../auth/permissions'

/** Others count blind: they read what a drawer took and should hold only once it is closed. */
export const useSeesSummary = () => usePermissions().hasPermission('cash_registry', 'view_sales_summary')
