/** Hands over the page that a pressed notification names: at the start, when the press opened this window, and later. */
export function followNotificationPresses(open: (page: string) => void): () => void {
  const address = new URL(location.href)
  const first = address.searchParams.get('page')
  if (first) {
    // A reload begins on the start page again.
    address.searchParams.delete('page')
    history.replaceState(history.state, '', address)
    open(first)
  }

  function hear({ data, ports }: MessageEvent) {
    if (data?.type !== 'OPEN_NOTIFICATION') return
    ports[0]?.postMessage('opened')
    const page = new URL(data.url).searchParams.get('page')
    if (page) open(page)
  }
  navigator.serviceWorker?.addEventListener('message', hear)
  return () => navigator.serviceWorker?.removeEventListener('message', hear)
}
