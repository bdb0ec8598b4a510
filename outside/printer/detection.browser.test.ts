import { beforeEach, expect, test, vi } from 'vitest'
import { signIn } from '../../app/auth/testing'
import { onAppEvent } from '../../app/foundation/events'
import { webUsb } from '../../app/printing/dispatch/transports/webUsb'
import {
  autoDetectPrinters,
  detectedPrinters,
  startPrinterDetection,
} from '../../app/printing/printers/detection'
import { addPrinter } from '../../app/printing/printers/printerRegistry'
import { withoutOfflineDB } from '../../app/storage/testing'
import { installUsbPrinter } from './usbPrinter'

/**
 * Undefined as long as there is no list, so a wait for a status goes on until the first detection
 * has finished.
 */
const statuses = () => detectedPrinters.getState().printers?.map(({ status }) => status)

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  await addPrinter({ printer_name: 'Counter', printer_type: 'usb', connection_string: 'usb-04b8-0202' })
})

test('a printer is known to be there once it is plugged in, and forgotten with the session', async () => {
  installUsbPrinter({ isAuthorised: false })
  const heard = vi.fn()
  const stopListening = onAppEvent('printersDetected', heard)
  const stop = startPrinterDetection()
  await vi.waitFor(() => expect(statuses()).toEqual(['not_connected']), { timeout: 10_000 })
  await webUsb()?.requestDevice({ filters: [] })
  webUsb()?.dispatchEvent(new Event('connect'))
  await vi.waitFor(() => expect(statuses()).toEqual(['connected']), { timeout: 10_000 })
  expect(heard.mock.lastCall).toMatchObject([{ total: 1, connected: 1 }])

  // This detection is under way when the session ends. Its late result must not bring the list
  // back.
  const late = autoDetectPrinters()
  stop()
  await late
  expect(detectedPrinters.getState().printers).toBeNull()
  stopListening()
})
