/*
 * Keeps the device's auto-print switch and runs the sticker watcher while it is on. A change made
 * here raises an app event, and one from another window arrives as a storage event; both lead to
 * `follow`, which starts or aborts a single watcher.
 */
import type { SessionUser } from '../../../../auth/types'
import { deviceSetting } from '../../../../foundation/deviceSetting'
import { emitAppEvent, onAppEvent } from '../../../../foundation/events'

const setting = deviceSetting('barcodePrintingV3_autoPrint', stored => (stored === 1 ? 1 : 0))

export const useAutoPrintEnabled = () => setting.use() === 1

export function setAutoPrintEnabled(enabled: boolean): void {
  setting.write(enabled ? 1 : 0)
  emitAppEvent('barcodeAutoPrintChanged', { enabled })
}

/** Prints new stickers by itself while the device's switch is on. A device that has it off loads nothing of it. */
export function startAutoPrint(user: SessionUser): () => void {
  let watching: AbortController | null = null

  function follow(isOn = setting.read() === 1): void {
    if (isOn === (watching !== null)) return
    watching?.abort()
    watching = isOn ? new AbortController() : null
    // The constant ties the import below to this watcher: if the switch goes off while the module
    // loads, its signal is already aborted and nothing starts.
    const signal = watching?.signal
    if (!signal) return
    import('./watchStickers')
      .then(({ watchStickers }) => signal.aborted || watchStickers(user, signal))
      .catch(error => console.error('[auto-print]', error))
  }

  const changed = () => follow()
  const stop = onAppEvent('barcodeAutoPrintChanged', changed)
  window.addEventListener('storage', changed)
  follow()
  return () => {
    stop()
    window.removeEventListener('storage', changed)
    follow(false)
  }
}
