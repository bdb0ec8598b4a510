/** The photos that cards have asked for, by a key of the caller's. The oldest go first. */
export function createPhotoCache(limit: number) {
  const entries = new Map<string, { address: Promise<string>; loading: AbortController }>()

  function drop(key: string) {
    entries.get(key)?.loading.abort()
    entries.delete(key)
  }

  /** The empty text when there is no such photo, or it was dropped on its way. */
  function get(key: string, load: (signal: AbortSignal) => Promise<Blob | null>): Promise<string> {
    const known = entries.get(key)
    if (known) return known.address
    const loading = new AbortController()
    const { signal } = loading
    const address = load(signal).then(
      photo => {
        if (!photo || signal.aborted) return ''
        const url = URL.createObjectURL(photo)
        signal.addEventListener('abort', () => URL.revokeObjectURL(url))
        return url
      },
      error => {
        if (!signal.aborted) drop(key)
        throw error
      },
    )
    entries.set(key, { address, loading })
    const [oldest] = entries.keys()
    if (oldest && entries.size > limit) drop(oldest)
    return address
  }

  return { get, clear: () => [...entries.keys()].forEach(drop) }
}
