import type { ReactNode } from 'react'
import type { PageIconName } from '../../ui/page/icons/glyphs'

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
  // businesses
  // logs, db, db-replica
]
