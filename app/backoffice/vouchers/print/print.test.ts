/*
 * Checks the rules behind printing on plain values with worked numbers: which layout a stored list
 * counts as, how fields are kept within the card, how the background of a logo is cleared, where
 * the parts of an envelope lie and which vouchers of a batch are printed.
 */
import { expect, test } from 'vitest'
import type { GiftVoucher, VoucherBatch } from '../../../../common/vouchers/voucher'
import { vouchersToPrint } from './batches/batchRules'
import { clearFlatBackground } from './card/flatBackground'
import {
  applySampleLayout,
  detectSampleLayout,
  movedBy,
  patchVoucherField,
  resizedBy,
  resolveVoucherLayout,
  type VoucherPrintElement,
} from './design/fields'
import { DEFAULT_LAYOUT, SAMPLE_LAYOUTS } from './design/sampleLayouts'
import { envelopeGeometry } from './envelope/envelope'

/**
 * The fallback is there for the type. Were the id gone, the case that expects "ticket" would fail.
 */
const ticket = applySampleLayout([], SAMPLE_LAYOUTS.find(({ id }) => id === 'ticket') ?? DEFAULT_LAYOUT)

test.each([
  ['nothing', [], 'big-amount-flip'],
  ['a hidden field', [{ id: 'title', enabled: false }], 'big-amount-flip'],
  ['an earlier base place', [{ id: 'logo', x: 3, y: 4, w: 33, h: 44 }], 'big-amount-flip'],
  ['a field moved by 0.05', patchVoucherField(ticket, 'qr', { x: 4.05 }), 'ticket'],
  ['a field moved by 0.06', patchVoucherField(ticket, 'qr', { x: 4.06 }), undefined],
])('the layout of %s', (_, list, id) => {
  expect(detectSampleLayout(list)?.id).toBe(id)
})

test('fields stay inside the card, and only colours of their own stay on another background', () => {
  // The dark colour of the logo counts as automatic and gives way to the ink of the rose
  // background, while the red of the shop name is kept and only put in lower case.
  const stored = [
    { id: 'logo', x: 99, w: 3, font: 40, color: '#0f172a' },
    { id: 'store', font: 'big', color: '#7F1D1D', enabled: false },
  ]
  const [logo, store] = resolveVoucherLayout(stored, 'rose')
  expect(logo).toMatchObject({ x: 96, w: 6, font: 28, color: '#3d0618' })
  expect(store).toMatchObject({ font: 5.2, color: '#7f1d1d', enabled: false })
  // An empty list gives the default layout, whose logo is mirrored from x 2 and width 28 to x 70.
  const first = resolveVoucherLayout([], '')[0] as VoucherPrintElement
  expect(first).toMatchObject({ x: 70, w: 28, align: 'right', color: '#ffffff' })
  expect(movedBy(first, 50, -50)).toEqual({ x: 72, y: 0 })
  expect(resizedBy({ ...first, x: 95 }, 50, -50)).toEqual({ w: 5, h: 6 })
})

test('the white around a logo goes, the white inside it stays', () => {
  // A ring with a hole: pixel 0 lies outside, 6 on the ring, and 12 is the enclosed white.
  const picture = ['.....', '.###.', '.#.#.', '.###.', '.....'].join('')
  const data = Uint8ClampedArray.from(
    [...picture].flatMap(dot => (dot === '#' ? [0, 0, 0, 255] : [255, 255, 255, 255])),
  )
  expect(clearFlatBackground({ data, width: 5, height: 5 })).toBe(true)
  expect([0, 6, 12].map(pixel => data[pixel * 4 + 3])).toEqual([0, 255, 255])
  // The first run changed the data in place, so nothing is left to clear.
  expect(clearFlatBackground({ data, width: 5, height: 5 })).toBe(false)
})

test.each([
  [
    'small',
    true,
    {
      bowX: 80,
      bowY: 23.12,
      title: { x: 87.2, y: 47.43, w: 20.4, h: 48.83, font: 17.29, spacing: 0.81 },
      logo: { y: 100.33, h: 39.67 },
    },
  ],
  [
    'large',
    false,
    { bowX: 36.53, bowY: 38.53, title: { x: 48.53, y: 79.05, w: 34, h: 96 }, logo: { y: 183.05, h: 78 } },
  ],
])('a %s envelope', (size, centered, geometry) => {
  expect(envelopeGeometry(size, centered)).toMatchObject(geometry)
})

// Voucher 2 has no printing date, yet the second case prints nothing: a printed count equal to the
// quantity is enough. The cancelled voucher is left out even of a reprint.
test.each([
  [1, false, [2]],
  [2, false, []],
  [2, true, [1, 2]],
])('a batch of two with %i printed, reprint %s, prints %j', (printed_count, canReprint, ids) => {
  const known: Partial<GiftVoucher>[] = [
    { id: 1, printed_at: 'today' },
    { id: 2 },
    { id: 3, status: 'cancelled' },
  ]
  const vouchers = known as GiftVoucher[]
  const batch = { quantity: 2, printed_count } as VoucherBatch
  expect(vouchersToPrint(batch, vouchers, canReprint).map(({ id }) => id)).toEqual(ids)
})
