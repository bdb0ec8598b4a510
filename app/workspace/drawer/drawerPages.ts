/*
 * Turns two ordered lists of page ids into the entries a viewer may see. Title, icon and access
 * rule come from the page itself; the lists settle the order and, in places, the label.
 */
import type { PageIconName } from '../../ui/page/icons/glyphs'
import { findPage, HOME } from '../pages'
import { isOfferedTo, type Viewer } from '../workspace'

/** The pages of the drawer in their order, before and after its own entries; some go by a longer name there. */
const BEFORE_TOOLS: [id: string, label?: string][] = [
  ['dashboard'],
  ['businessBranch', 'Business & Branch Settings'],
  ['staff'],
  ['onlinePresence'],
  ['errorInbox', 'Admin Panel'],
  ['profile'],
  ['settings'],
  ['removedStock'],
  ['customerDisplay', 'Customer Display'],
  ['printerSettings'],
  ['offlineDb', 'Offline DB'],
]
const AFTER_TOOLS: typeof BEFORE_TOOLS = [['help'], ['productImport']]

export interface DrawerPage {
  id: string
  label: string
  icon: PageIconName
}

/**
 * An id without a page, or with one not offered to the viewer, is dropped silently. For example,
 * 'staff' takes the title of its page, while 'errorInbox' reads 'Admin Panel'.
 */
const offered = (list: typeof BEFORE_TOOLS, viewer: Viewer): DrawerPage[] =>
  list.flatMap(([id, label]) => {
    const page = id === HOME.id ? HOME : findPage(id)
    if (!page || !isOfferedTo(viewer, page)) return []
    return { id, label: label ?? page.title, icon: page.icon }
  })

export const drawerPagesFor = (viewer: Viewer) => ({
  beforeTools: offered(BEFORE_TOOLS, viewer),
  afterTools: offered(AFTER_TOOLS, viewer),
})
