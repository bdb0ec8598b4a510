/*
 * Finds the printer chosen for labels, tells whether it can be reached, and signals when that
 * answer may have changed. `findChosenPrinter` goes from the stored choice to a matching printer
 * and then tests its presence according to its transport. `followChosenPrinter` passes on no
 * result: whoever listens has to look again.
 */
import { type AppEventName, onAppEvent } from '../../../foundation/events'
import { onStored } from '../../../storage/live/onStored'
import { findAllowedDevice } from '../../dispatch/transports/usbChooser'
import { webUsb } from '../../dispatch/transports/webUsb'
import { findLabelPrinter } from '../../printers/chosenLabelPrinter'
import { isPrinter } from '../../printers/printer'
import { readChoice } from '../../printers/printerChoice'
import { getAllLocalPrinters } from '../../printers/printerRegistry'
import { checkRemoteUserAvailableForRole } from '../../remote/onlinePrinters'
import type { FoundLabelPrinter } from './printerStatus'

/** Asks nobody for anything, and never throws: a printer that cannot be read counts as none. */
export async function findChosenPrinter(): Promise<FoundLabelPrinter | null> {
  try {
    const choice = readChoice('barcode')
    if (!choice) return null
    const printers = await getAllLocalPrinters()
    const printer = findLabelPrinter(choice, printers)
    if (!printer) return null
    // `saved` is matched against the choice itself, apart from `findLabelPrinter`, and is
    // undefined when no listed printer fits.
    const found = { printer, saved: printers.find(one => isPrinter(one, choice)) }
    if (printer.transport === 'remote') {
      const isThere = await checkRemoteUserAvailableForRole(printer.userId, 'barcode', { forceRefresh: true })
      return { ...found, isThere }
    }
    // Only remote and USB printers have a presence test here; one on another transport counts as
    // there once it is found.
    if (printer.transport !== 'usb') return { ...found, isThere: true }
    return { ...found, isThere: (await findAllowedDevice(printer.usbId)) !== undefined }
  } catch (error) {
    console.warn('[Labels] The label printer could not be looked for:', error)
    return null
  }
}

const EVENTS = [
  'printerSettingsUpdated',
  'printerConnectionStatusChanged',
  'userOnlineStatusChanged',
  'tavroNativeDeviceResume',
  'tavroNativeUsbPrintersChanged',
  'tavroNativePrinterStatusChanged',
] satisfies AppEventName[]

/** Calls `changed` whenever another look might find something else, until the returned function is called. */
export function followChosenPrinter(changed: () => void): () => void {
  const stops = [onStored(['pos_v3_printers'], changed), ...EVENTS.map(event => onAppEvent(event, changed))]
  const usb = webUsb()
  // Without WebUSB there is nothing to listen to, hence the `?.`. Removal below must pass the same
  // `changed` function.
  for (const event of ['connect', 'disconnect']) usb?.addEventListener(event, changed)
  return () => {
    for (const stop of stops) stop()
    for (const event of ['connect', 'disconnect']) usb?.removeEventListener(event, changed)
  }
}
