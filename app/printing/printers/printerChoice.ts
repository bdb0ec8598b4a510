import { useSyncExternalStore } from 'react'
import { emitAppEvent, onAppEvent } from '../../foundation/events'
import { readSetting } from '../../foundation/settingsStore'
import { lsUnderscore } from '../../foundation/slot'
import type { PrinterRole } from './printer'

// Where this device prints: the id of a printer, or one of the roads below. It stays when somebody else signs in, and
// means nothing to a person who has no such printer.

const KEYS: Record<PrinterRole, string> = {
  receipt: lsUnderscore('default_pos_printer'),
  barcode: lsUnderscore('default_barcode_printer_id'),
}

/** The print service of this computer; it has a printer for each role. */
export const PRINT_SERVICE: Record<PrinterRole, string> = {
  receipt: 'localhost:pos',
  barcode: 'localhost:barcode',
}
/** For receipts, in the Windows app. */
export const PRINT_DIALOG = 'web:print-dialog'

export const readChoice = (role: PrinterRole): string | null => readSetting(KEYS[role]) || null

export function storeChoice(role: PrinterRole, id: string | null): void {
  if (id) localStorage.setItem(KEYS[role], id)
  else localStorage.removeItem(KEYS[role])
  emitAppEvent('printerSettingsUpdated', undefined)
}

/** Also what another window of this device chooses. */
export function followChoices(onChange: () => void): () => void {
  const stop = onAppEvent('printerSettingsUpdated', onChange)
  window.addEventListener('storage', onChange)
  return () => {
    stop()
    window.removeEventListener('storage', onChange)
  }
}

export const useChoice = (role: PrinterRole) => useSyncExternalStore(followChoices, () => readChoice(role))
