/** Where a receipt may be cut into pages, in pixels from its top. */
export interface PageBoxes {
  /** The lower ends of blocks and rows. */
  ends: readonly number[]
  /** The head of the item table; of no height without a table. */
  head: { top: number; height: number }
  /** From the top of the first row to the end of the last one. */
  rows: { top: number; end: number }
}

interface PageSlice {
  start: number
  height: number
  /** The page goes on with items, so the table's head stands above them again. */
  repeatsHead: boolean
}

/** Pages end between rows. Only a block that is higher than a page is cut. */
export function paginateA4Receipt({ ends, head, rows }: PageBoxes, pageHeight: number): PageSlice[] {
  const contentHeight = Math.max(0, ...ends)
  const slices: PageSlice[] = []
  for (let start = 0; start < contentHeight; ) {
    const isAmongRows = start >= rows.top && start < rows.end
    const repeatsHead = start > 0 && isAmongRows && head.height > 0 && head.height < pageHeight
    const limit = Math.min(contentHeight, start + pageHeight - (repeatsHead ? head.height : 0))
    const fitting = ends.filter(end => end > start && end <= limit)
    const end = fitting.length > 0 ? Math.max(...fitting) : limit
    slices.push({ start, height: end - start, repeatsHead })
    start = end
  }
  return slices
}
