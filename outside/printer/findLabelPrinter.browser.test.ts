import { expect, test } from 'vitest'
import { signIn } from '../../app/auth/testing'
import { askForDevice } from '../../app/printing/dispatch/transports/usbChooser'
import { findChosenPrinter } from '../../app/printing/labels/jobs/findChosenPrinter'
import { storeChoice } from '../../app/printing/printers/printerChoice'
import { addPrinter, getAllLocalPrinters } from '../../app/printing/printers/printerRegistry'
import { withoutOfflineDB } from '../../app/storage/testing'
import { installUsbPrinter } from './usbPrinter'

test('a label printer that was picked in the browser’s list is there, whatever model its record names', async () => {
  await withoutOfflineDB()
  signIn()
  installUsbPrinter({ isAuthorised: false })
  const connection_string = 'USB-0A5F-00A3'
  await addPrinter({
    printer_name: 'Labels',
    printer_type: 'usb',
    connection_string,
    is_barcode_printer: true,
  })
  storeChoice('barcode', (await getAllLocalPrinters())[0]?.id ?? null)
  // Without this first answer the last one would prove nothing about the pick.
  expect(await findChosenPrinter()).toMatchObject({ isThere: false })
  await askForDevice(connection_string)
  expect(await findChosenPrinter()).toMatchObject({ isThere: true })
})
