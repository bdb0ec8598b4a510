/**
 * The browser's history, one entry for each page that was opened. The address never changes; which page an entry
 * stands for lies in its state. Open dialogs add entries of their own, see app/ui/layers/layers.ts.
 */
export interface PageEntry extends PageParams {
  page: string
  /** How many pages of ours lie below. The length of the history does not tell: it counts other sites as well. */
  depth: number
  /** The page's open layer that owns this entry. */
  __modal?: string
}

/** What a page can be opened with, as plain data: Back and Forward bring it back. A new parameter is a line here. */
export interface PageParams {
  /** The tile of "employees" that is open, and the `keyOf` the employee who is chosen in it. */
  section?: string
  employeeId?: string
  /** What "settings" shows in place of its list. */
  settingsPanel?: string
  /** The product of "editProduct". */
  productId?: string | number
  /** The customer whose account the customers page opens; a new key for each request. */
  customerAccount?: { customer: unknown; key: number }
}

export function currentEntry(): Partial<PageEntry> {
  return (history.state as Partial<PageEntry> | null) ?? {}
}

export function pushPage(page: string, params?: PageParams): void {
  const { depth = 0, __modal } = currentEntry()
  const entry: PageEntry = { page, ...params, depth: depth + 1 }
  // Chosen in a menu or dialog, which closes now: its entry would only be in the way of Back and Forward.
  if (__modal) history.replaceState(entry, '')
  else history.pushState(entry, '')
}

export function replacePage(page: string, params?: PageParams): void {
  history.replaceState({ page, ...params, depth: currentEntry().depth ?? 0 } satisfies PageEntry, '')
}

/** Back to the page before; false when this is the first one, and nothing happens. */
export function goBackOnePage(): boolean {
  if (!currentEntry().depth) return false
  history.back()
  return true
}
