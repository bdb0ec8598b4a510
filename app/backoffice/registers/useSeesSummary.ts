import { usePermissions } from '../../auth/permissions'

/** Others count blind: nothing tells them what a drawer took or should hold, neither before its close nor after it. */
export const useSeesSummary = () => usePermissions().hasPermission('cash_registry', 'view_sales_summary')
