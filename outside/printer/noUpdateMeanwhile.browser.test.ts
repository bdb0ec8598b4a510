/*
 * Proves that the app counts as busy during every step of a work that stores records or prints.
 * Each entry of works prepares its data and returns a function that begins the real work. The test
 * then wraps the database's put and the printer's transferOut, and notes at each call whether
 * isSaleInThisWindow holds. Preparation must be over before the wrapping, or its own writes would
 * be noted too.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openRegister } from '../../app/data/registers/openRegister'
import { generateExchangeToken } from '../../app/data/returns/generateExchangeToken'
import { processRefund } from '../../app/data/returns/processRefund'
import { readReturnableBill } from '../../app/data/returns/returnableBill'
import { createSale } from '../../app/data/sales/createSale'
import { openShop } from '../../app/data/sales/testing'
import { getPendingBarcodeProducts } from '../../app/data/stickers/pendingStickers'
import { isSaleInProgress, isSaleInThisWindow } from '../../app/foundation/saleInProgress'
import { printBillReceipt } from '../../app/printing/dispatch/printBillReceipt'
import { findAllowedDevice } from '../../app/printing/dispatch/transports/usbChooser'
import { printSelectedLabels } from '../../app/printing/labels/jobs/printRuns'
import { storeChoice } from '../../app/printing/printers/printerChoice'
import { addPrinter, getAllLocalPrinters } from '../../app/printing/printers/printerRegistry'
import { executeRemotePrintJob } from '../../app/printing/remote/executeJob'
import { sendCashOut } from '../../app/printing/slips/cashOutSlip'
import { fill, row } from '../../app/storage/commits/testing'
import { createDefaultTemplateV2 } from '../../common/labels/factories'
import { newLocalId } from '../../common/records/ids'
import { installUsbPrinter } from './usbPrinter'

const usb = { printer_type: 'usb', connection_string: 'USB-04B8-0202' } as const

beforeEach(async () => {
  await openShop()
  installUsbPrinter()
  // Both records lead to the same device, so one watch on transferOut sees receipts as well as
  // labels.
  await addPrinter({ ...usb, printer_name: 'Counter', is_barcode_printer: false })
  await addPrinter({ ...usb, printer_name: 'Labels', is_barcode_printer: true })
  const [first, second] = await getAllLocalPrinters()
  storeChoice('receipt', first?.id ?? null)
  storeChoice('barcode', second?.id ?? null)
})

// Puts the database's own put back, so that the preparation of the next work is not recorded.
afterEach(() => vi.restoreAllMocks())

async function soldSoap() {
  const { register_number } = await openRegister({ openingCash: 5000 })
  const soap = { product_id: 7, product_name: 'Soap', quantity: 1, unit_price: 100 }
  return createSale({ sale_number: '7', cash_register_id: String(register_number), items: [soap] })
}
/**
 * Returns the whole sale: one soap at 100, which is 10,000 cents. Where the bill cannot be read,
 * the choices are empty.
 */
async function returnedSoap() {
  const sale = await soldSoap()
  const bill = await readReturnableBill(sale)
  const choices = bill?.lines.map(line => ({ ...line, quantity: 1 })) ?? []
  return { local_id: newLocalId(), sale, choices, amountCents: 10_000 }
}

/** Each prepares its work and gives what begins it. */
const works: Record<string, () => Promise<() => Promise<unknown>>> = {
  'a refund': async () => {
    const request = await returnedSoap()
    return () => processRefund(request)
  },
  'an exchange token': async () => {
    const request = await returnedSoap()
    return () => generateExchangeToken(request)
  },
  'a reprint of a bill': async () => {
    const sale = await soldSoap()
    return () => printBillReceipt(sale)
  },
  'a cash slip': async () => () =>
    sendCashOut({
      ...{
        amount: 100,
        reason: 'Tea',
        method: 'cash',
        notes: '',
        createdAt: '9:00',
        registerNumber: 'REG-1',
      },
      ...{ employeeName: 'Amal', cashBreakdown: null, previousCashOuts: [] },
    }),
  'a run of labels with its counts': async () => {
    // The product waits for two stickers, so the run has both something to print and a count to
    // store.
    await fill({
      products: [
        row('product', 7, {
          product_name: 'Soap',
          item_code: 'P7',
          selling_price: 5,
          barcode_sticker_status: 'pending',
          barcode_sticker_count: 2,
        }),
      ],
    })
    const products = await getPendingBarcodeProducts()
    const design = { ...createDefaultTemplateV2(), id: 'one', print_protocol: 'zpl_latin' }
    return () => printSelectedLabels(products, [design])
  },
  "another device's job": async () => () =>
    executeRemotePrintJob({
      action: 'cash_open',
      print_data: {},
      sale_number: '',
      command_id: 'drawer-0001',
    }),
}

test.each(Object.entries(works))('no update comes between the steps of %s', async (_, prepare) => {
  const begin = await prepare()
  const device = await findAllowedDevice('USB-04B8-0202')
  if (!device) throw new Error('The printer is not plugged in.')
  const steps: [string, boolean][] = []
  // Kept from before the spy is set, since calling the prototype's method from inside the spy
  // would call the spy again.
  const put = IDBObjectStore.prototype.put
  // A plain function and not an arrow, because the store being written to arrives as this. Its
  // name tells in a failure which write was not covered.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...given) {
    steps.push([this.name, isSaleInThisWindow()])
    return put.apply(this, given)
  })
  // Bound, as a device's method needs its device when it is called on its own.
  const send = device.transferOut.bind(device)
  vi.spyOn(device, 'transferOut').mockImplementation((...given) => {
    steps.push(['paper', isSaleInThisWindow()])
    return send(...given)
  })
  await begin()
  // Without a single step the next check would pass for a work that did nothing.
  expect(steps.length).toBeGreaterThan(0)
  expect(steps.filter(([, isHeld]) => !isHeld)).toEqual([])
  // Polled, because the hold may end a little after the work's own promise. A hold that stayed
  // would block updates for good.
  await expect.poll(isSaleInProgress).toBe(false)
})
