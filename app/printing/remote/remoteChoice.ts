import { emitAppEvent } from '../../foundation/events'
import { readSetting } from '../../foundation/settingsStore'
import { isWindowsDeviceApp } from '../../foundation/shells/nativeDevice'
import { lsColon, lsUnderscore } from '../../foundation/slot'

const PREFERRED_KEY = lsUnderscore('default_remote_printer_user_id')
const WINDOWS_KEY = lsColon('windows_remote_printing')

/** Whose printer a choice means: "remote:7" and what may follow. Null for every other choice. */
export function remoteUserOf(choice: string | null | undefined): number | null {
  return Number(/^remote:(\d+)/.exec(choice ?? '')?.[1]) || null
}

/** At which of his devices it stands: "remote:7:<device>". Null for a choice that names none, or only a number. */
export const remoteDeviceOf = (choice: string | null | undefined): string | null =>
  /^remote:\d+:(.*\D.*)$/.exec(choice ?? '')?.[1] ?? null

export const getDefaultRemotePrinterUserId = () => readSetting(PREFERRED_KEY) || null

export function setDefaultRemotePrinterUserId(userId: number | string | null): void {
  try {
    if (userId) localStorage.setItem(PREFERRED_KEY, String(userId))
    else localStorage.removeItem(PREFERRED_KEY)
  } catch (error) {
    console.error('[RemotePrint] setDefaultRemotePrinterUserId error:', error)
  }
}

export const isWindowsRemotePrintingEnabled = () => readSetting(WINDOWS_KEY) !== 'off'

export function setWindowsRemotePrintingEnabled(isOn: boolean): void {
  try {
    localStorage.setItem(WINDOWS_KEY, isOn ? 'on' : 'off')
  } catch (error) {
    throw new Error('Could not save Remote Printing.', { cause: error })
  }
  emitAppEvent('printerSettingsUpdated', undefined)
}

/** Only the Windows app can keep its printers to itself. */
export const isSharingPrinters = () => !isWindowsDeviceApp() || isWindowsRemotePrintingEnabled()
