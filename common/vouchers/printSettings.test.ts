/*
 * Checks how a stored print design is cleaned, how the server's answer is merged with the design
 * on the device, and how amounts without a background are given one. The tests are plain function
 * calls without storage or network.
 */
import { expect, test } from 'vitest'
import { assignMissingBackgrounds } from './backgrounds'
import { cleanPrintSettings, mergeServerPrintSettings } from './printSettings'

const PICTURE = 'data:image/png;base64,AAAA'

// Only the fields named in a row are compared. A margin of 5 without `cellSize` counts as the
// former default and becomes 15; with `cellSize` 2 it was chosen and stays.
test.each([
  [{ style: { margin: 5 } }, { style: { margin: 15 } }],
  [{ style: { margin: 5, cellSize: 2 } }, { style: { margin: 5 } }],
  [
    { style: { margin: 25, borderWidth: 0, qrStyle: 'stars', qrColor: '#AABBCC ', borderColor: 'red' } },
    {
      style: { margin: 20, borderWidth: 0.1, qrStyle: 'rounded', qrColor: '#aabbcc', borderColor: '#ffffff' },
    },
  ],
  [
    { footer: 'x'.repeat(200), defaultId: 'neon' },
    { footer: 'x'.repeat(180), defaultId: 'pearl' },
  ],
  [{ footer: '  ' }, { footer: 'Present this voucher at checkout. Not exchangeable for cash.' }],
  [
    { byAmount: { 5000: 'mint' }, elements: [1, { id: 'qr' }] },
    { byAmount: { '5000.00': 'mint' }, elements: [{ id: 'qr' }] },
  ],
  [
    { logo: `${PICTURE}')}</style><script>`, background: PICTURE },
    { logo: '', background: PICTURE },
  ],
])('a stored design is cleaned: %j', (stored, cleaned) => {
  expect(cleanPrintSettings(stored)).toMatchObject(cleaned)
})

test('what the business has emptied is emptied on the device, but a design never saved erases nothing', () => {
  const device = cleanPrintSettings({
    logo: PICTURE,
    footer: 'Mine',
    byAmount: { 1: 'sky', 2: 'sky' },
    defaultId: 'rose',
  })
  const empty = { by_amount: {}, elements: [], logo: '', footer: ' ', style: null }
  expect(mergeServerPrintSettings(device, empty)).toEqual(device)
  // With `updated_at` the empty logo and footer win, but amounts are still merged key by key: 1.00
  // turns to mint, 2.00 stays sky, and the device keeps its rose default.
  expect(
    mergeServerPrintSettings(device, { ...empty, by_amount: { '1.00': 'mint' }, updated_at: 'today' }),
  ).toEqual(cleanPrintSettings({ byAmount: { 1: 'mint', 2: 'sky' }, defaultId: 'rose' }))
})

test('twenty amounts get twenty backgrounds, and the next repeats one', () => {
  const keys = Array.from({ length: 21 }, (_, index) => `${index + 1}.00`)
  const backgrounds = Object.values(assignMissingBackgrounds({ '1.00': 'mint' }, keys).byAmount)
  expect([backgrounds[0], backgrounds.length, new Set(backgrounds.slice(0, 20)).size]).toEqual([
    'mint',
    21,
    20,
  ])
})
