import '../../app/ui/ui.css'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer } from '../../app/auth/testing'
import { createSale } from '../../app/data/sales/createSale'
import { openShop } from '../../app/data/sales/testing'
import { printBillReceipt } from '../../app/printing/dispatch/printBillReceipt'
import { NO_ANSWER, NO_PRINTER, PRINTER_GONE } from '../../app/printing/dispatch/printResult'
import { sendReceipt } from '../../app/printing/dispatch/sendReceipt'
import { transportTo } from '../../app/printing/dispatch/transports/transportTo'
import { findAllowedDevice } from '../../app/printing/dispatch/transports/usbChooser'
import { storeChoice } from '../../app/printing/printers/printerChoice'
import type { ReceiptPrinter } from '../../app/printing/printers/receiptPrinter'
import { toBytes } from '../../app/printing/receipts/escpos/commands'
import { buildReceiptPayloadFromSale } from '../../app/printing/receipts/payload/buildReceiptPayload'
import { printExchangeToken } from '../../app/printing/slips/exchangeTokenSlip'
import { sendXReport, xReportSlip } from '../../app/printing/slips/xReportSlip'
import { sampleItem, sampleReceipt } from '../../common/receipt/samples'
import { buildXReportPayload } from '../../common/register/registerReport'
import { readEscPos } from './readEscPos'
import { installUsbPrinter } from './usbPrinter'

const usb: ReceiptPrinter = { name: 'Counter', transport: 'usb', usbId: 'USB-04B8-0202' }
const service: ReceiptPrinter = { name: 'Helper', transport: 'localService', address: ':9000' }
const isAsked = false
const printedByUsb = () => window.usbPrinter.jobs.map(job => readEscPos(Uint8Array.from(job)))

beforeEach(() => installUsbPrinter())
// Also runs after a failed test, so fake timers, spies or a stored choice cannot reach the next
// one.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  storeChoice('receipt', null)
})

test('a long receipt arrives whole, in pictures that small printers can hold', async () => {
  const items = Array.from({ length: 80 }, (_, index) => sampleItem({ name: `අයිතමය ${index}` }))
  const receipt = sampleReceipt({ items })
  // Both jobs start at once on one device, so they also show that two receipts do not mix. They
  // are expected in the order in which they were started.
  const jobs = [58, 80].map(paper_width => sendReceipt(receipt, { paper_width }, { printer: usb, isAsked }))
  expect(await Promise.all(jobs)).toMatchObject([{ success: true }, { success: true }])
  const [narrow, wide] = printedByUsb()
  // The text is empty because the whole receipt is drawn. The widths are 48 mm and 72 mm at 8 dots
  // per mm, less than the paper itself.
  expect(narrow).toMatchObject({ unknown: [], slips: [{ isCut: true, text: '', dots: { width: 384 } }] })
  expect(wide).toMatchObject({ unknown: [], slips: [{ isCut: true, text: '', dots: { width: 576 } }] })
  expect(wide?.slips[0]?.dots.rows.length).toBeGreaterThan(4_000)
})

test('letters of Sinhala and Tamil print on a device that has no such fonts', async () => {
  const lettersOf = async (name: string) => {
    // Emptied first, so that the job at index 0 is the one sent below.
    window.usbPrinter.jobs.length = 0
    const receipt = sampleReceipt({ items: [sampleItem({ name })] })
    await sendReceipt(receipt, null, { printer: usb, isAsked })
    return printedByUsb()[0]?.slips[0]?.dots.rows.join()
  }
  // Boxes would all be the same.
  expect(await lettersOf('ක')).not.toBe(await lettersOf('ම'))
  expect(await lettersOf('க')).not.toBe(await lettersOf('ம'))
})

test('a font that does not arrive holds up no receipt', async () => {
  // This promise never settles, so the receipt can only succeed if the wait for fonts has a limit.
  vi.spyOn(document.fonts, 'load').mockReturnValue(new Promise(() => {}))
  expect(await sendReceipt(sampleReceipt(), null, { printer: usb, isAsked })).toMatchObject({ success: true })
})

test('a slip draws the names for which a printer has no letters, and writes the rest', () => {
  const report = buildXReportPayload({ employee_name: 'නිමල් පෙරේරා', register_number: 'REG-1' })
  const { slips, unknown } = readEscPos(toBytes(xReportSlip(report).text(58)))
  expect({ slips, unknown }).toMatchObject({ slips: [{ dots: { width: 384 } }], unknown: [] })
  // The register stands right below the heading in text, while the Sinhala name is found only in
  // the dots.
  expect(slips[0]?.text).toMatch(/SESSION\nRegister: +REG-1\n-+\nSUMMARY/)
})

test('a printer without paper, or one that is taken or gone, is one sentence and holds up nothing', async () => {
  const print = () => sendReceipt(sampleReceipt(), null, { printer: usb, isAsked })
  window.usbPrinter.fault = 'held'
  expect(await print()).toMatchObject({ success: false, message: expect.stringContaining('Another program') })

  window.usbPrinter.fault = 'noPaper'
  // Only these two are faked, so the time limit of a stuck job passes without a real wait.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const stuck = print()
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(10_000)
    // While the job is pending, null wins the race and fails the match, so waitFor moves the clock
    // on by another ten seconds. Once the job has settled, its result comes first.
    expect(await Promise.race([stuck, null])).toMatchObject({
      success: false,
      message: expect.stringContaining('Check its paper'),
    })
  })
  vi.useRealTimers()
  window.usbPrinter.fault = ''
  // The stuck job must have let go of the device, or this one would wait behind it.
  expect(await print()).toMatchObject({ success: true })

  // Another model is plugged in now, so the printer's usbId no longer finds a device.
  installUsbPrinter({ productId: 9 })
  expect(await print()).toMatchObject({ success: false, message: expect.stringContaining('not connected') })
})

test('a slow job arrives whole, in small pieces', async () => {
  const device = await findAllowedDevice(usb.usbId)
  if (!device) throw new Error('The printer is not plugged in.')
  const transfers = vi.spyOn(device, 'transferOut')
  const bytes = Uint8Array.from({ length: 70 }, (_, index) => index)
  await transportTo(usb)?.print(bytes, { isAsked, isSlow: true })
  // 70 bytes are sent as 32 + 32 + 6, and the printer still receives them as one job.
  expect(transfers.mock.calls.map(([, piece]) => piece.byteLength)).toEqual([32, 32, 6])
  expect(window.usbPrinter.jobs).toEqual([[...bytes]])
})

test('the drawer opens by the same five bytes on every road', async () => {
  await transportTo(usb)?.openDrawer()
  expect(window.usbPrinter.jobs).toEqual([[0x1b, 0x70, 0x00, 0x19, 0xfa]])
  const fetch = vi.spyOn(window, 'fetch').mockResolvedValue(new Response('{}'))
  await transportTo(service)?.openDrawer()
  // The command is the same five bytes in base64, and the address without a host is taken as this
  // computer.
  expect(fetch).toHaveBeenCalledWith(
    'http://127.0.0.1:9000/print',
    expect.objectContaining({ body: JSON.stringify({ type: 'cash_drawer', command: 'G3AAGfo=' }) }),
  )
})

// An empty body with status 200 counts as printed. A refusal in the body overrules a good status,
// and a bad status overrules a body that claims success.
test.each([
  [200, '{"ok":true}', true, 'Printed'],
  [200, '', true, 'Printed'],
  [200, '{"ok":false,"message":"Out of paper"}', false, 'Out of paper'],
  [500, '{"status":"success"}', false, 'Print failed'],
])('the print service answers %i %s', async (status, body, success, message) => {
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response(body, { status }))
  expect(await transportTo(service)?.print(Uint8Array.of(1), { isAsked })).toEqual({ success, message })
})

test('a print service that is slow may print yet, so nobody is told to print again at once', async () => {
  // The kind of error that fetch gives when the time limit of its signal runs out.
  vi.spyOn(window, 'fetch').mockRejectedValue(new DOMException('signal timed out', 'TimeoutError'))
  expect(await transportTo(service)?.print(Uint8Array.of(1), { isAsked })).toEqual({
    success: false,
    message: NO_ANSWER,
  })
})

test('a sale is printed with the cents it was stored with, and a till without printer only says so', async () => {
  await openShop()
  fakeServer().isOnline = false
  const sale = await createSale({
    items: [
      {
        item_code: 'QUICK-ITEM',
        product_name: 'Cloth',
        quantity: 3,
        unit_price: 33.335,
        discount_amount: 0.1,
      },
      {
        item_code: 'QUICK-ITEM',
        product_name: 'Cloth',
        quantity: 3,
        unit_price: 33.335,
        discount_amount: 0.1,
      },
    ],
    discount_amount: 10,
    tax_amount: 1.25,
    payments: [
      { method: 'cash', amount: 100, amount_applied: 100 },
      { method: 'card', amount: 91.06, amount_applied: 91.06 },
    ],
  })
  const receipt = await buildReceiptPayloadFromSale(sale, null)
  expect(receipt).toMatchObject({
    subtotal: 200.02,
    discount: 10,
    tax: 1.25,
    total: sale.total_amount,
    change: 0,
  })
  // Each line is rounded first: 3 x 33.335 = 100.005 becomes 100.01, and less 0.10 that is 99.91.
  // Two lines make 199.82, and 199.82 - 10 + 1.25 = 191.07. Rounding only at the end would give
  // 191.06.
  expect(receipt.total).toBe(191.07)
  expect(receipt.items.map(({ total }) => total)).toEqual([99.91, 99.91])

  // No printer has been chosen, and a bill only reports that. The X report does the same unless
  // somebody pressed for it, in which case the browser's print dialog opens.
  expect(await printBillReceipt(sale)).toEqual({ success: false, message: NO_PRINTER })
  const report = buildXReportPayload({ register_number: 'REG-1' })
  expect(await sendXReport(report, { isPressed: false })).toEqual({ success: false, message: NO_PRINTER })
  const token = { token_id: 'EX-1', token_number: '12', original_bill_number: 'B1', products: [], amount: 50 }
  // A customer waits for his token.
  for (const printing of [sendXReport(report, { isPressed: true }), printExchangeToken(token)])
    expect(await printing).toEqual({ success: true, message: 'Print dialog opened' })
  // A choice whose printer is not in the registry gets a message of its own, different from having
  // made no choice.
  storeChoice('receipt', "somebody else's")
  expect(await printBillReceipt(sale)).toEqual({ success: false, message: PRINTER_GONE })
})
