import type { ReactNode } from 'react'
import type { usePermissions } from '../auth/permissions'
import type { SessionUser } from '../auth/types'
import type { PageIconName } from '../ui/page/icons/glyphs'

/** What the header says while a page shows something inside itself, such as the account of one customer. */
export interface Heading {
  title: string
  subtitle?: string | null
  /** Where the back button leads then. Without it the page is left as usual. */
  back?: BackButton
}

export interface BackButton {
  label: string
  go: () => void
}

/** What the workspace offers to the pages in it. */
export interface Workspace {
  user: SessionUser
  /** The product that "editProduct" was opened with. */
  productId: string | number | null
  /** The place in the header for the page's own buttons, see `PageHeaderActions`. */
  headerActionsTarget: Element | null
  openPage: (page: string) => void
  goHome: () => void
  /** Until the page is left or sets another one; null takes it away. */
  setHeading: (heading: Heading | null) => void
}

export type Viewer = Pick<
  ReturnType<typeof usePermissions>,
  'loading' | 'userRole' | 'isOwnerOrAdmin' | 'hasPermission'
> & {
  isPlatformOwner: boolean
  /** Something on this device waits to be sent. */
  hasUnsentWork: boolean
}

export interface Page {
  id: string
  /** Stands in the header and under its tile on the home page. */
  title: string
  icon: PageIconName
  /** What it is for, on the home page of a shop that has few tiles yet. */
  about?: string
  /** The room the page takes on a large screen. */
  width?: 'management' | 'wide' | 'full'
  /** Who finds the page on the home page and in the drawer. Left out: everyone. */
  isOffered?: (viewer: Viewer) => boolean
  /** Where the header's back button leads, when that is not the home page. */
  back?: (workspace: Workspace) => BackButton
  draw: (workspace: Workspace) => ReactNode
}
