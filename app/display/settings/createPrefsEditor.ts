import { createStore } from 'zustand/vanilla'
import { DISPLAY_PATH, type DisplayMedia } from '../../../common/display/media'
import { type DisplayPrefs, type DisplaySettings, normalizeDisplayPrefs } from '../../../common/display/prefs'
import { callServer } from '../../foundation/api'
import { displayPrefs } from '../displayPrefs'

const SETTINGS = `${DISPLAY_PATH}/settings`
const SAVE_AFTER_MS = 450
const NOT_LOADED = 'Could not load display settings'

/** It is made again on the server's record, so making it twice must do no more than once. */
type PrefsChange = (prefs: DisplayPrefs) => Partial<DisplayPrefs>

export function withChanges(prefs: DisplayPrefs, changes: readonly PrefsChange[]): DisplayPrefs {
  let changed = prefs
  for (const change of changes) changed = normalizeDisplayPrefs({ ...changed, ...change(changed) })
  return changed
}

/**
 * The record is saved whole, and this device's copy may be old or only the defaults. So every save first loads the
 * server's and lays the changes over it: a slider never costs a business its greetings.
 */
export function createPrefsEditor() {
  const store = createStore(() => ({
    /** Not saved yet. */
    changes: [] as readonly PrefsChange[],
    /** Null until the server has told it. */
    media: null as DisplayMedia[] | null,
    syncError: '',
  }))
  const { getState, setState } = store
  let timer: ReturnType<typeof setTimeout> | undefined
  let last = Promise.resolve()

  async function loadAndSave(): Promise<void> {
    const loaded = await callServer<DisplaySettings | null>(SETTINGS, { fallback: NOT_LOADED })
    if (!loaded.ok || !loaded.data?.prefs) return setState({ syncError: loaded.message || NOT_LOADED })
    const { changes } = getState()
    const prefs = withChanges(normalizeDisplayPrefs(loaded.data.prefs), changes)
    setState({ media: loaded.data.media })
    if (changes.length > 0) {
      const fallback = 'Could not save settings'
      const saved = await callServer(SETTINGS, { method: 'PUT', body: { prefs }, fallback })
      if (!saved.ok) return setState({ syncError: saved.message })
    }
    const later = getState().changes.slice(changes.length)
    displayPrefs.write(withChanges(prefs, later))
    setState({ changes: later, syncError: '' })
  }

  /** Loads, and saves what waits. One at a time, so that no late answer takes a change back. */
  function sync(): Promise<void> {
    clearTimeout(timer)
    last = last.then(loadAndSave)
    return last
  }

  function patchPrefs(change: Partial<DisplayPrefs> | PrefsChange): void {
    const made = typeof change === 'function' ? change : () => change
    displayPrefs.write(withChanges(displayPrefs.read(), [made]))
    setState(({ changes }) => ({ changes: [...changes, made] }))
    clearTimeout(timer)
    timer = setTimeout(sync, SAVE_AFTER_MS)
  }

  return { store, sync, patchPrefs }
}
