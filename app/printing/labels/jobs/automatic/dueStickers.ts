interface Counted {
  key: string
  sticker_count: number
  item_code: string
}

/** What automatic printing knows of the pending list, by product key. */
export interface Watch {
  /** The counts as last seen; null until the first look, which prints nothing. */
  baseline: Map<string, number> | null
  due: Set<string>
  /** Counts that somebody set by hand, and that the list does not show yet. */
  typed: Map<string, number>
  /** What failed, and is not tried again as long as it is the same. */
  attempted: Map<string, string>
}

export const newWatch = (): Watch => ({
  baseline: null,
  due: new Set(),
  typed: new Map(),
  attempted: new Map(),
})

export const attemptOf = ({ sticker_count, item_code }: Counted) => `${sticker_count}:${item_code}`

/** Takes a look at the list: a product that is new on it is due, and one whose count has risen, unless by hand. */
export function compareCounts(watch: Watch, list: readonly Counted[]): void {
  const { baseline, due, typed, attempted } = watch
  const counts = new Map(list.map(product => [product.key, product.sticker_count]))
  watch.baseline = counts
  if (!baseline) {
    typed.clear()
    return
  }
  for (const [key, count] of counts) {
    const before = baseline.get(key)
    const byHand = typed.get(key) ?? -1
    const isNew = before === undefined || (count > before && count > byHand)
    if (isNew || count === byHand) typed.delete(key)
    if (!isNew) continue
    due.add(key)
    attempted.delete(key)
  }
  for (const key of due) if (!counts.get(key)) due.delete(key)
  for (const key of typed.keys()) if (!counts.has(key)) typed.delete(key)
}

export const isDue = ({ due, attempted }: Watch, product: Counted) =>
  due.has(product.key) && product.sticker_count > 0 && attempted.get(product.key) !== attemptOf(product)
