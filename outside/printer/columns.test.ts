/*
 * Turns receipts into ESC/POS bytes and reads those back with readEscPos, so what is compared is
 * the paper that comes out and not the commands. A payload is laid out under normalized settings,
 * fitted to a paper width by receiptInColumns and encoded by toBytes. One test compares whole
 * slips with snapshots, the other puts printer commands into names and expects them to do nothing.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { receiptInColumns } from '../../app/printing/receipts/escpos/columns'
import { toBytes } from '../../app/printing/receipts/escpos/commands'
import { receiptLayout } from '../../app/printing/receipts/layout/receiptLayout'
import type { PaperWidth } from '../../common/receipt/paper'
import type { ReceiptPayload } from '../../common/receipt/receiptPayload'
import { normalizeReceiptSettings } from '../../common/receipt/receiptSettings'
import { sampleItem, sampleReceipt } from '../../common/receipt/samples'
import { receiptTotals } from '../../common/receipt/totals'
import { readEscPos } from './readEscPos'

/**
 * Gives the text of the first slip only, or undefined where the bytes hold no slip. A template may
 * name just the settings that matter to a test, as normalizeReceiptSettings takes it before the
 * layout does.
 */
const print = (receipt: ReceiptPayload, paper: PaperWidth, template = {}) =>
  readEscPos(toBytes(receiptInColumns(receiptLayout(receipt, normalizeReceiptSettings(template)), paper)))
    .slips[0]?.text

// Without an address for customers a receipt has no code.
beforeEach(() => void vi.stubEnv('VITE_API_FALLBACK_BASE_URL', 'https://pos.example.lk'))

test('a receipt adds up, on narrow and on wide paper', () => {
  const items = [
    sampleItem({ name: 'Milk powder', quantity: 2, price: 1500, discount: 100, item_code: 'A-2' }),
    sampleItem({ name: 'Rice', quantity: 0.755, price: 240.5, total: 181.58 }),
  ]
  // The 150 covers both kinds of discount: 100 belongs to the milk powder, which leaves 50 for the
  // order. The goods come to 3,000.00 + 181.58 = 3,181.58, and 3,181.58 - 150 + 10 gives the total
  // of 3,041.58.
  const sale = { discount_amount: 150, tax_amount: 10, total_amount: 3041.58 }
  const receipt = sampleReceipt({ items, ...receiptTotals(sale, items) })
  // A row on this paper holds 32 signs. The discount and the total of an item would need 3 + 16 +
  // 18 = 37, so the total moves to a row of its own, and the exchange note of 36 signs wraps.
  expect(print(receipt, 58, { show_item_code: true })).toMatchInlineSnapshot(`
    "SAMAN STORES
    Bill: #K7P2QX
    19.12.2026 - 03:45 PM
    Cashier: Nimali Perera
    12 Galle Road, Colombo 03
    Tel: 011 234 5678
    Branch: Main

    --------------------------------
    1. Milk powder A-2
       2 x 1,500.00 =       3,000.00
       Disc:-Rs. 100.00
                  Total:Rs. 2,900.00
    2. Rice
       0.755 x 240.50 =       181.58
    --------------------------------
    Subtotal            Rs. 3,181.58
    Item Disc            -Rs. 100.00
    Order Disc            -Rs. 50.00
    Tax                    Rs. 10.00
    ================================
    TOTAL               Rs. 3,041.58
    ================================
    Cash                      500.00
    Change                    400.00
    --------------------------------
    Exchange within 3 days with
    receipt.
    No cash refunds.
    Thank you!
    "
  `)
  // With 48 signs a row the same 37 and 36 fit, so neither breaks.
  expect(print(receipt, 80, { show_barcode: false })).toMatchInlineSnapshot(`
    "SAMAN STORES
    Bill: #K7P2QX
    19.12.2026 - 03:45 PM
    Cashier: Nimali Perera
    12 Galle Road, Colombo 03
    Tel: 011 234 5678
    Branch: Main
    ------------------------------------------------
    1. Milk powder
       2 x 1,500.00 =                       3,000.00
       Disc:-Rs. 100.00           Total:Rs. 2,900.00
    2. Rice
       0.755 x 240.50 =                       181.58
    ------------------------------------------------
    Subtotal                            Rs. 3,181.58
    Item Disc                            -Rs. 100.00
    Order Disc                            -Rs. 50.00
    Tax                                    Rs. 10.00
    ================================================
    TOTAL                               Rs. 3,041.58
    ================================================
    Cash                                      500.00
    Change                                    400.00
    ------------------------------------------------
    Exchange within 3 days with receipt.
    No cash refunds.
    Thank you!
    "
  `)
})

test('a name cannot open the drawer', () => {
  // The item's name carries the five bytes that open a drawer, and the customer's name carries a
  // paper cut.
  const receipt = sampleReceipt({
    items: [sampleItem({ name: 'Soap\x1bp\x00\x19\xfa' })],
    customerName: 'A\x1dV\x00',
  })
  const bytes = toBytes(receiptInColumns(receiptLayout(receipt, normalizeReceiptSettings({})), 80))
  // The receipt in columns is not cut by itself, so a cut here could only come from the name. An
  // empty list of unknown commands shows that no fragment of either sequence is left over.
  expect(readEscPos(bytes)).toMatchObject({ drawerPulses: 0, unknown: [], slips: [{ isCut: false }] })
})
