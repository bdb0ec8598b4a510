/**
 * The browser's history, one entry for each page that was opened. The address never changes; which page an entry
 * stands for lies in its state. Open dialogs add entries of their own, see app/ui/layers/layers.ts.
 */
export interface PageEntry {
  page: string
  productId?: string | number
  /** How many pages of ours lie below. The length of the history does not tell: it counts other sites as well. */
  depth: number
  /** The page's open layer that owns this entry. */
  __modal?: string
}

type PageFields = Pick<PageEntry, 'productId'>

export function currentEntry(): Partial<PageEntry> {
  return (history.state as Partial<PageEntry> | null) ?? {}
}

export function pushPage(page: string, fields?: PageFields): void {
  const { depth = 0, __modal } = currentEntry()
  const entry: PageEntry = { page, ...fields, depth: depth + 1 }
  // Chosen in a menu or dialog, which closes now: its entry would only be in the way of Back and Forward.
  if (__modal) history.replaceState(entry, '')
  else history.pushState(entry, '')
}

export function replacePage(page: string, fields?: PageFields): void {
  history.replaceState({ page, ...fields, depth: currentEntry().depth ?? 0 } satisfies PageEntry, '')
}

/** Back to the page before; false when this is the first one, and nothing happens. */
export function goBackOnePage(): boolean {
  if (!currentEntry().depth) return false
  history.back()
  return true
}
