import type { ReactNode } from 'react'
import type { usePermissions } from '../auth/permissions'
import type { SessionUser } from '../auth/types'
import type { PageIconName } from '../ui/page/icons/glyphs'
import type { BackButton, PageFrame } from '../ui/page/usePage'

/** What an entry in the list of pages is drawn with. The screens themselves ask `usePage()`. */
export interface Workspace extends PageFrame {
  user: SessionUser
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
  /** The header offers the branches in place of its title, while the page has no heading of its own. */
  choosesBranch?: boolean
  /** Pages that name the same one share what they draw: it is not begun anew between them. */
  sharesWith?: string
  /** Who finds the page on the home page and in the drawer. Left out: everyone. */
  isOffered?: (viewer: Viewer) => boolean
  /** Where the header's back button leads, when that is not the home page. */
  back?: (workspace: Workspace) => BackButton
  draw: (workspace: Workspace) => ReactNode
}

/** Until somebody's rights are here each page keeps its place and waits for them itself: no tile moves under a finger. */
export const isOfferedTo = (viewer: Viewer, page: Pick<Page, 'isOffered'>) =>
  page.isOffered?.(viewer.loading ? { ...viewer, hasPermission: () => true } : viewer) ?? true
