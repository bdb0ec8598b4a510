/*
 * Writes sample receipts in each form they can take, for a person to look at: printer bytes and a
 * preview for both rolls, a page in A4 and its PDF. All of them use the settings that
 * `normalizeReceiptSettings` gives for null. The files are named after their case, and an error in
 * any of the forms fails the test.
 */
import { expect, test } from 'vitest'
import { commands } from 'vitest/browser'
import { readEscPos } from '../../../outside/printer/readEscPos'
import { prepareReceiptBytes } from './escpos/prepareReceiptBytes'
import { generateA4ReceiptHTML } from './page/a4Receipt'
import { renderA4ReceiptPdf } from './page/a4ReceiptPdf'
import { generateThermalPreviewHTML } from './page/rollPage'
import { sampleItem, sampleReceipt } from './samples'
import { normalizeReceiptSettings } from './settings/receiptSettings'

/**
 * The sums of `full` agree, so change them together: 3000 + 181.58 + 1234567.89 - 2500 is the
 * subtotal of 1235249.47. Less 100 and 250, plus 10.5 of tax, it is 1234909.97, of which 1000 is
 * cash and the rest credit. With its items shown, `many` has at least 120 rows of 28 dots on paper
 * 80, so the drawing goes out as several pictures.
 */
const cases = {
  plain: sampleReceipt(),
  full: sampleReceipt({
    businessName: 'සමන් වෙළඳසැල Saman & Sons Super Centre',
    items: [
      sampleItem({ name: 'Anchor full cream milk powder 400 g family pack with a very long name', quantity: 2, price: 1500, discount: 100, item_code: 'A-1002' }),
      sampleItem({ name: 'රතු කැකුළු සහල් 5kg', quantity: 0.755, price: 240.5, total: 181.58 }),
      sampleItem({ name: 'தேங்காய் எண்ணெய்', variant_name: '1 L', price: 1234567.89, warranty: '1 year' }),
      sampleItem({ name: 'Returned kettle', price: -2500, is_exchange_return: true }),
    ],
    subtotal: 1235249.47, discount: 250, tax: 10.5, total: 1234909.97,
    paymentMethod: '{"cash":1000,"credit_sale":1233909.97}', onAccountCredit: 1233909.97, paidAtRegister: 1000, change: 0,
    customerName: 'Kumari Wickramasinghe Arachchilage', customerDueBefore: 1200, customerCreditAdded: 1233909.97,
    exchangeDetails: [{ tokenNumber: '#ABC234', originalBill: 'X1Y2Z3', returnedProducts: 'Kettle', returnedValue: 2500 }],
  }),
  refund: sampleReceipt({ items: [sampleItem({ price: -500, total: -500 })], subtotal: -500, total: -500, discount: 0, is_refund: true, change: 0, paidAmount: 500, paymentMethod: '[{"method":"cash","amount":500}]' }),
  many: sampleReceipt({ items: Array.from({ length: 60 }, (_, i) => sampleItem({ name: `Item number ${i + 1}`, item_code: `C${i}` })), subtotal: 6000, total: 6000 }),
}
test('look', async () => {
  for (const [name, receipt] of Object.entries(cases)) {
    const settings = normalizeReceiptSettings(null)
    for (const paper of [58, 80] as const) {
      const bytes = prepareReceiptBytes(receipt, settings, paper)
      // `btoa` takes characters up to 255, so each byte becomes one character first. What is
      // written is the Base64 text.
      await commands.writeFile(`node_modules/.look/${name}-${paper}.bin`, btoa(Array.from(bytes, b => String.fromCharCode(b)).join('')))
      await commands.writeFile(`node_modules/.look/${name}-${paper}.html`, generateThermalPreviewHTML(receipt, settings, paper))
    }
    await commands.writeFile(`node_modules/.look/${name}-a4.html`, generateA4ReceiptHTML(receipt, settings))
    // The time taken includes building the page once more, not only the PDF.
    const at = performance.now()
    const pdf = await renderA4ReceiptPdf(generateA4ReceiptHTML(receipt, settings))
    console.error(name, 'pdf', pdf.size, performance.now() - at)
    const buffer = new Uint8Array(await pdf.arrayBuffer())
    let text = ''
    // Spreading makes every byte an argument, and a call can take only so many. In steps of 16384,
    // a PDF of 40000 bytes needs three rounds.
    for (let i = 0; i < buffer.length; i += 16384) text += String.fromCharCode(...buffer.subarray(i, i + 16384))
    await commands.writeFile(`node_modules/.look/${name}.pdf.b64`, btoa(text))
  }
  expect(readEscPos).toBeTruthy()
})
