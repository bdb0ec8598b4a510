/*
 * While rights are still loading, only the platform owner passes.
 */
import type { Viewer } from './workspace'

export const maySeeSales = ({ isPlatformOwner, loading, isOwnerOrAdmin, hasPermission }: Viewer): boolean =>
  isPlatformOwner || (!loading && (isOwnerOrAdmin || hasPermission('reports', 'view_sales')))
