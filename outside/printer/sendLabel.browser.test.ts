/*
 * Checks what sendLabel does to ZPL on its way to a USB printer or the local print service, and
 * what it reports when nothing is printed. Print defaults and profiles are stored per printer, so
 * each test starts with empty storage and a fresh fake printer, whose jobs are compared as text.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sendLabel } from '../../app/printing/dispatch/sendLabel'
import type { LabelPrinter } from '../../app/printing/printers/chosenLabelPrinter'
import {
  getBarcodePrintDefaults,
  setBarcodePrintDefaults,
  setBarcodePrinterProfile,
} from '../../app/printing/printers/labelPrinterProfile'
import { installUsbPrinter } from './usbPrinter'

const printer: LabelPrinter = { name: 'Labels', key: 'labels', transport: 'usb', usbId: 'USB-04B8-0202' }
/**
 * Brings its own speed (^PR8) and darkness (~SD15), so a rewrite shows; the Hebrew letter shows
 * that text arrives as UTF-8.
 */
const zpl = '^XA^PR8~SD15^FDක^FS^XZ'
const printed = () => window.usbPrinter.jobs.map(job => new TextDecoder().decode(Uint8Array.from(job)))

beforeEach(() => {
  localStorage.clear()
  installUsbPrinter()
})
afterEach(() => vi.restoreAllMocks())

test('labels get the speed and darkness that are set for their printer, within what its model can do', async () => {
  const chosen = { enabled: true, speed: 7, darkness: 5 }
  setBarcodePrintDefaults(printer, chosen)
  await sendLabel({ zpl }, { printer })
  await sendLabel({ zpl }, { printer: { ...printer, key: 'another' } })
  setBarcodePrinterProfile(printer, 'xp_tt426b')
  await sendLabel({ zpl, printerCommand: true }, { printer })
  // The first job gets the chosen 7 and 05. The second has another key without settings and stays
  // as it was. In the third the model's profile lowers 7 to 5, and the darkness stays 15.
  expect(printed()).toEqual(['^XA^PR7~SD05^FDක^FS^XZ', zpl, '^XA^PR5~SD15^FDක^FS^XZ'])
  expect(getBarcodePrintDefaults(printer)).toEqual({ ...chosen, speed: 5 })
  // Reading lowers a stored speed to what the model can do, but saving one that is too high
  // throws.
  expect(() => setBarcodePrintDefaults(printer, chosen)).toThrow('Choose a valid speed and darkness')
})

test('the print service gets labels for its label printer', async () => {
  const fetch = vi.spyOn(window, 'fetch').mockResolvedValue(new Response('{}'))
  const service: LabelPrinter = {
    name: 'Helper',
    key: 'helper',
    transport: 'localService',
    address: 'office',
  }
  expect(await sendLabel({ zpl: '^XA^PR8^XZ' }, { printer: service })).toMatchObject({ success: true })
  expect(fetch).toHaveBeenCalledWith(
    'http://office:9753/print',
    expect.objectContaining({ body: JSON.stringify({ type: 'barcode', content: '^XA^PR5^XZ' }) }),
  )
})

test('what was not printed is never called printed', async () => {
  installUsbPrinter({ isAuthorised: false })
  const results = await Promise.all([
    sendLabel({ zpl }),
    sendLabel({ zpl, protocol: 'escpos' }, { printer }),
    sendLabel({ zpl }, { printer, isAsked: false }),
  ])
  // In order: no printer chosen, ZPL without any ESC/POS data, and a printer the browser doesn't
  // know yet, with isAsked false.
  expect(results).toEqual(
    [
      'Please select a barcode printer in Printer Settings.',
      'No print data generated',
      'Barcode printer not connected.',
    ].map(message => ({ success: false, message })),
  )
})
