import { useSyncExternalStore } from 'react'

function subscribe(changed: () => void) {
  const observer = new MutationObserver(changed)
  observer.observe(document.documentElement, { attributeFilter: ['data-theme'] })
  return () => observer.disconnect()
}

/** The theme of the application, which stands on the root of the document. */
export const useDocumentTheme = () =>
  useSyncExternalStore(subscribe, () => document.documentElement.dataset.theme)
