/*
 * Checks that both ways of testing a printer, testPrinter and runTestPrint, reach the USB printer
 * with real ESC/POS slips. The shop's template asks for A4 receipts, which must not lead the test
 * elsewhere.
 */
import { expect, test } from 'vitest'
import { openShop } from '../../app/data/sales/testing'
import { addPrinter, getAllLocalPrinters } from '../../app/printing/printers/printerRegistry'
import { runTestPrint } from '../../app/printing/printers/screen/testPrint'
import { testPrinter } from '../../app/printing/printers/tab/printerChecks'
import { saveTemplate } from '../../app/printing/receipts/template/templateDatabase'
import { shop } from '../../app/storage/commits/testing'
import { readEscPos } from './readEscPos'
import { installUsbPrinter } from './usbPrinter'

test('a test comes out of the USB printer itself, also in a shop that prints its receipts on A4', async () => {
  await openShop()
  installUsbPrinter()
  await saveTemplate(String(shop.business_id), { use_a4_receipt: true })
  await addPrinter({ printer_name: 'Counter', printer_type: 'usb', connection_string: 'USB-04B8-0202' })
  const printers = await getAllLocalPrinters()
  for (const printer of printers) {
    await testPrinter(printer)
    await runTestPrint([
      { role: 'receipt', choice: printer.id, printers, service: null, windowsPrinters: [], staff: [] },
    ])
  }
  // One printer is registered and tested in two ways, hence two slips; a test diverted to A4 would
  // be missing here.
  expect(readEscPos(Uint8Array.from(window.usbPrinter.jobs.flat())).slips).toHaveLength(2)
})
