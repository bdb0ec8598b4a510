/** Keeps the last answers of a costly function; the one made first leaves first. */
export function keepRecent<Value>(most: number, make: (key: string) => Value): (key: string) => Value {
  const kept = new Map<string, { value: Value }>()
  return key => {
    let entry = kept.get(key)
    if (!entry) {
      entry = { value: make(key) }
      const [oldest = ''] = kept.keys()
      if (kept.size >= most) kept.delete(oldest)
      kept.set(key, entry)
    }
    return entry.value
  }
}
