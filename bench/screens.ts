/*
 * Puts a React screen into the page, waits until an element of it has been drawn, and reads rows
 * straight from an IndexedDB index.
 */
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { openOfflineDB } from '../app/storage/database/connection'
import { answer } from '../app/storage/database/requests'
import type { StoreName } from '../app/storage/database/schema'

/** The task after a frame begins once the frame is drawn. */
const drawn = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))

export async function shown(selector: string): Promise<HTMLElement> {
  for (;;) {
    const element = document.querySelector<HTMLElement>(selector)
    // The look comes before the wait, so a found element is given back after a drawn frame. A
    // selector that never matches keeps this looping for ever.
    await drawn()
    if (element) return element
  }
}

export function open(screen: ReactNode): () => void {
  const place = document.body.appendChild(document.createElement('main'))
  const root = createRoot(place)
  root.render(screen)
  return () => {
    root.unmount()
    place.remove()
  }
}

export async function readBare(store: StoreName, index: string, key: IDBValidKey | IDBKeyRange) {
  return answer((await openOfflineDB()).transaction(store).objectStore(store).index(index).getAll(key))
}
