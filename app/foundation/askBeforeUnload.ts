/** Until the returned function is called, the browser asks before this window is closed or loaded anew. */
export function askBeforeUnload(): () => void {
  const ask = (event: Event) => event.preventDefault()
  window.addEventListener('beforeunload', ask)
  return () => window.removeEventListener('beforeunload', ask)
}
