import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { displayPrefs, onDisplayNotice } from '../displayPrefs'
import { createPrefsEditor, withChanges } from './createPrefsEditor'

export type DisplayChrome = ReturnType<typeof useCustomerDisplayChrome>

/** The preferences and media of the business's displays, for a screen that changes them. */
export function useCustomerDisplayChrome() {
  const [{ store, sync, patchPrefs }] = useState(createPrefsEditor)
  const { changes, media, syncError } = useStore(store)
  const stored = displayPrefs.use()
  // A display in another window stores what the server had before these changes.
  const prefs = useMemo(() => withChanges(stored, changes), [stored, changes])

  useEffect(() => {
    void sync()
    const stop = onDisplayNotice(({ type }) => type === 'media' && sync())
    window.addEventListener('online', sync)
    return () => {
      stop()
      window.removeEventListener('online', sync)
    }
  }, [sync])

  return { prefs, patchPrefs, mediaItems: media, refreshMedia: sync, syncError }
}
