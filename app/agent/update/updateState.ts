import { createStore } from 'zustand/vanilla'

export interface UpdateState {
  /** Null until the server or the shell has said. */
  latestVersion: string | null
  buildTime: string | null
  /** The latest version is another one than this window runs. */
  pendingUpdate: boolean
  /** All of it lies on this device. */
  isDownloaded: boolean
  forceUpdate: boolean
  /** It starts with an empty local database. */
  clearOfflineOnUpdate: boolean
  /** That version runs here already, but still on the former data. */
  resetRequired: boolean
  /** An update runs, and will reload the window by itself. */
  isApplying: boolean
}

const NOTHING_KNOWN: UpdateState = {
  latestVersion: null,
  buildTime: null,
  pendingUpdate: false,
  isDownloaded: false,
  forceUpdate: false,
  clearOfflineOnUpdate: false,
  resetRequired: false,
  isApplying: false,
}

/** What the update service knows, for every screen that offers an update. */
export const updateState = createStore(() => NOTHING_KNOWN)
