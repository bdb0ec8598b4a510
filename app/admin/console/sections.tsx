import { lazy, type ReactNode } from 'react'
import type { PageIconName } from '../../ui/page/icons/glyphs'

const BusinessesBranchesPanel = lazy(async () => ({
  default: (await import('../tenants/BusinessesBranchesPanel')).BusinessesBranchesPanel,
}))

export interface Section {
  id: string
  label: string
  detail: string
  icon: PageIconName
  draw: () => ReactNode
}

/** In the order of the navigation. */
export const ADMIN_SECTIONS: Section[] = [
  // dashboard, outbox
  {
    id: 'businesses',
    label: 'Businesses & branches',
    detail: 'Imports & tenant controls',
    icon: 'business_branch',
    draw: () => <BusinessesBranchesPanel />,
  },
  // logs, db, db-replica
]
