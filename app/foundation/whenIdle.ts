/** Lets the first screen appear before anything that can wait. Returns how to call it off. */
export function whenIdle(
  work: () => void,
  { atLatestMs, otherwiseMs }: { atLatestMs: number; otherwiseMs: number },
): () => void {
  if ('requestIdleCallback' in window) {
    const handle = requestIdleCallback(work, { timeout: atLatestMs })
    return () => cancelIdleCallback(handle)
  }
  // Safari knows no idle periods.
  const timer = setTimeout(work, otherwiseMs)
  return () => clearTimeout(timer)
}
