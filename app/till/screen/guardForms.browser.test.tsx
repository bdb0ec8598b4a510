/*
 * Types and scans into the forms of the till with guardForms listening, and checks that a scan
 * neither confirms a form nor changes what was typed there, while a field for voucher codes takes
 * the next code. The time given to each key is what tells the two apart: keys 100 ms or more apart
 * are a hand, keys 1 or 5 ms apart a scanner. Each test opens the layer in the till's state as
 * well as rendering the form, because the guard acts only while a dialog has the keys.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { Refusal } from '../../../common/refusal'
import { shop } from '../../auth/testing'
import { toProduct } from '../../data/products/product'
import { productRow } from '../../data/products/testing'
import { FALLBACK_METHODS } from '../../data/registers/methodRules'
import { lookupGiftVoucher } from '../../data/vouchers/vouchers'
import { guardTexts } from '../../ui/form/scannedText'
import { hasUnsavedWork } from '../../ui/layers/unsavedWork'
import { press, show } from '../../ui/testing'
import { putOnTop } from '../cart/bill'
import { buildQuickItemLine } from '../cart/newLines'
import { catalogue } from '../catalogue/catalogue'
import { AddNewItemModal } from '../entry/AddNewItemModal'
import { HoldBillNotesModal } from '../held/HoldBillNotesModal'
import { PaymentModal } from '../payment/PaymentModal'
import { payBill } from '../payment/payBill'
import { GiftVoucherPrompt } from '../vouchers/GiftVoucherPrompt'
import { guardForms } from './guardForms'
import { openLayer } from './openLayers'
import { changeBill, createTillStore } from './tillStore'

// With the payment faked, a call to it is the proof that the form was confirmed, and the bill
// stays as it is.
vi.mock('../payment/payBill', () => ({ payBill: vi.fn() }))
vi.mock('../../data/vouchers/vouchers', () => ({ lookupGiftVoucher: vi.fn() }))

test.each(['4791234567890', '10025', '26', '7'])(
  'a scan of %s into the payment pays nothing and leaves the amount as it was; a typed amount pays',
  code => {
    const soap = toProduct(productRow(1, { barcode: code }))
    // Every code counts as goods here. That matters for 26 and 7: a short code that the shop does
    // not have is left in the field as a figure typed fast.
    vi.spyOn(catalogue, 'byCode').mockReturnValue({ matches: [soap], matchType: 'barcode' })
    vi.mocked(payBill).mockClear()
    const till = createTillStore({ id: 7, ...shop })
    till.setState({ paymentMethods: FALLBACK_METHODS })
    changeBill(till, bill => putOnTop(bill, buildQuickItemLine('Soap', 100)))
    onTestFinished(guardForms(till))
    openLayer(till, 'payment')
    show(<PaymentModal till={till} />)
    const field = page.getByLabelText('Paid Amount').element() as HTMLInputElement
    for (const [position, key] of [...'500'].entries()) press(field, key, position * 100)

    // The burst starts 600 ms after the last typed digit, so the 500 before it is what the guard
    // has to put back.
    for (const [position, key] of [...code, 'Enter'].entries()) press(field, key, 1000 + position)
    expect(payBill).not.toHaveBeenCalled()
    expect(field.value).toBe('500')
    // A lone Enter a second later belongs to no scan and passes: Rs 500 are 50,000 cents.
    press(field, 'Enter', 2000)
    expect(payBill).toHaveBeenCalledWith(till, expect.objectContaining({ tenderCents: 50_000 }))
  },
)

test('a scan into the note of a bill that is put aside does not put it aside, and Back does not lose the note', async () => {
  const till = createTillStore({ id: 7, ...shop })
  changeBill(till, bill => putOnTop(bill, buildQuickItemLine('Soap', 100)))
  onTestFinished(guardForms(till))
  openLayer(till, 'holdBillNotes')
  show(<HoldBillNotesModal till={till} />)
  const field = page.getByRole('textbox', { name: 'Notes' }).element() as HTMLTextAreaElement
  for (const [position, key] of ['R', 'e', 'd'].entries()) press(field, key, position * 100)
  // The note already holds text, so the code is taken out again together with its Enter. An empty
  // note would have kept a code that the shop does not know.
  for (const [position, key] of [...'4791234567890', 'Enter'].entries()) press(field, key, 1000 + position)
  expect(field.value).toBe('Red')
  expect(hasUnsavedWork()).toBe(true)
  await expect.element(page.getByRole('button', { name: 'Hold Bill' })).toBeEnabled()
})

test('the next article that is scanned into a new one changes neither its name nor its code', () => {
  const till = createTillStore({ id: 7, ...shop })
  onTestFinished(guardForms(till))
  const data = {
    product_name: 'Bucket',
    selling_price: 450,
    barcode: '4797777777776',
    add_to_inventory: true,
  }
  openLayer(till, 'newItem', data)
  show(<AddNewItemModal till={till} data={data} />)
  // Both fields are filled beforehand, the one with a name and the other with a code, and neither
  // may take a second code in place of its own or behind it.
  for (const label of ['Product Name *', 'Barcode']) {
    const field = page.getByLabelText(label).element() as HTMLInputElement
    const before = field.value
    for (const [position, key] of [...'4791111111111', 'Enter'].entries()) press(field, key, 1000 + position)
    expect(field.value).toBe(before)
  }
  expect(till.getState().bill.lines).toEqual([])
})

test('the voucher that is scanned after a refused one is looked up', async () => {
  const till = createTillStore({ id: 7, ...shop })
  onTestFinished(guardForms(till))
  onTestFinished(guardTexts())
  // No code is one of goods here, so that even the 13 digits of the third round may be a
  // voucher's.
  vi.spyOn(catalogue, 'byCode').mockReturnValue({ matches: [], matchType: 'both' })
  vi.mocked(lookupGiftVoucher).mockRejectedValue(new Refusal('Voucher not found'))
  const data = { remainingCents: 500, usedCodes: [], answer: () => {} }
  openLayer(till, 'voucherTender', data)
  show(<GiftVoucherPrompt till={till} data={data} />)
  const field = page.getByLabelText('Voucher code')
  for (const [round, code] of ['GV-11112222', 'GV-33334444', '4791234567890'].entries()) {
    // Keys 5 ms apart form one scan, and the rounds start a second apart, so the refused code
    // still stands in the field when the next one comes.
    for (const [place, key] of [...code, 'Enter'].entries())
      press(field.element() as HTMLInputElement, key, 1000 * round + 5 * place)
    await expect.element(page.getByText('Voucher not found')).toBeVisible()
    await expect.element(field).toHaveValue(code)
    // The exact argument shows that the new code replaced the refused one and was not added behind
    // it.
    expect(lookupGiftVoucher).toHaveBeenLastCalledWith(code)
  }
  await field.fill('')
  const input = field.element() as HTMLInputElement
  for (const [place, key] of [...'GV-'].entries()) press(input, key, 5000 + 200 * place)
  // Someone has typed the beginning by hand and then takes the scanner. The lookup must get
  // GV-55556666, not GV-GV-55556666.
  for (const [place, key] of [...'GV-55556666', 'Enter'].entries()) press(input, key, 7000 + 5 * place)
  await expect.poll(() => vi.mocked(lookupGiftVoucher).mock.lastCall).toEqual(['GV-55556666'])
})
