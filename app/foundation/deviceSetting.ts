import { useSyncExternalStore } from 'react'
import { readSetting } from './settingsStore'

const listeners = new Set<() => void>()

function follow(changed: () => void): () => void {
  listeners.add(changed)
  // The browser tells the other windows only.
  window.addEventListener('storage', changed)
  return () => {
    listeners.delete(changed)
    window.removeEventListener('storage', changed)
  }
}

/**
 * A choice kept on this device, made once beside the code that it belongs to. `clean` turns whatever is stored
 * (undefined for nothing) into a sound value. A text is stored as it is, everything else as JSON. The key is taken
 * as given: `lsColon(key)` keeps it apart from the other slots.
 */
export function deviceSetting<Value>(key: string, clean: (stored: unknown) => Value) {
  let last: { text: string | null; value: Value } | undefined

  /** The same object as long as the same is stored. */
  function read(): Value {
    const text = readSetting(key)
    if (last?.text !== text) last = { text, value: clean(parse(text)) }
    return last.value
  }

  function write(value: Value): void {
    try {
      localStorage.setItem(key, toText(value))
    } catch {
      // The storage is full or closed: the choice holds until the page is closed.
      last = { text: readSetting(key), value: clean(value) }
    }
    for (const changed of listeners) changed()
  }

  function remove(): void {
    try {
      localStorage.removeItem(key)
    } catch {
      // A storage that is closed holds nothing.
    }
    last = undefined
    for (const changed of listeners) changed()
  }

  /** For a screen, which then follows every window. */
  const useSetting = () => useSyncExternalStore(follow, read)

  return { read, write, remove, use: useSetting }
}

function parse(text: string | null): unknown {
  try {
    return text === null ? undefined : JSON.parse(text)
  } catch {
    return text
  }
}

/** A text that reads like JSON, such as "12", keeps its quotes, or it would come back as something else. */
const toText = (value: unknown) =>
  typeof value === 'string' && parse(value) === value ? value : JSON.stringify(value ?? null)
