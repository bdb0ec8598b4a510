/*
 * Pins the lines and digests by which device and server compare tables to fixed values, so that a
 * change of one character fails here. Sales go the whole way from record to line to table digest;
 * the other cases show records and values stored in different forms ending in the same text.
 */
import { expect, test } from 'vitest'
import { fingerprintLine, normBool, normJson, normNum, sha256Hex, startFingerprint } from './fingerprints'

/**
 * The blank in the time, the space after the number and the amount as text must not reach the
 * line: '150.50' becomes 150.5.
 */
const sale = {
  updated_at: '2026-08-01 10:15:30.120Z',
  sale_number: 'ab12cd ',
  total_amount: '150.50',
  status: 'completed',
  paid_amount: 150.5,
}
const line = fingerprintLine('sales', 42, sale)
const other = {
  ...sale,
  updated_at: '2026-08-01T10:16:00Z',
  sale_number: 'ef34gh',
  total_amount: 1000,
  paid_amount: 1000,
}

function fingerprintOf(lines: string[]) {
  const fingerprint = startFingerprint()
  for (const one of lines) fingerprint.add(one)
  return fingerprint.end()
}

test('the digests are those that every version of device and server must give', () => {
  expect(line).toBe('42\t2026-08-01T10:15:30\tab12cd\t150.5\tcompleted\t150.5')
  expect(sha256Hex(line)).toBe('1b6e3a4dc523290c9661af544fa30a02f2be86794cfbd8e25c527c008dc7bb67')
  expect(fingerprintOf([line, fingerprintLine('sales', 43, other)])).toBe(
    'f54703700cd6867102faecf75eae1da827417bb75c85825bfc943e1605fb96c9',
  )
  // Without lines nothing is hashed, which gives the SHA-256 of zero bytes.
  expect(fingerprintOf([])).toBe('e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855')
})

test.each([
  [
    'closed with its time',
    { status: 'open', closed_at: '2026-08-02T18:00:00Z', updated_at: '2026-08-02T18:00:00Z' },
  ],
  ['closed without a time', { status: 'closed', closed_at: 'null', updated_at: '2026-08-02T18:00:00Z' }],
])('a register that is %s', (_, register) => {
  // One digest for both: a closing time makes the first closed, and the second, whose 'null'
  // counts as missing, takes `updated_at` as its closing time.
  expect(sha256Hex(fingerprintLine('cash_registers', 9, { ...register, cashier_id: 5 }))).toBe(
    '35bd6200c258d9ab708d954485fbd5c300e8d5bc0a61b90af6eda555da21a7ce',
  )
})

test('a value gives the same text however it is stored', () => {
  // 3.0000004 is too far from 3 to count as whole, but six decimals leave 3.000000, and the zeros
  // are cut.
  expect([12, '12.000', 0.1 + 0.2, -0.0000001, 3.0000004, true, 'x '].map(normNum)).toEqual([
    '12',
    '12',
    '0.3',
    '0',
    '3',
    '1',
    'x',
  ])
  expect([true, 'Yes', 1, 'f', 2].map(normBool)).toEqual(['1', '1', '1', '0', '2'])
  expect(['[]', {}, '{"b":1,"a":[{"d":1,"c":2}]}', 'plain'].map(normJson)).toEqual([
    '',
    '',
    '{"a":[{"c":2,"d":1}],"b":1}',
    'plain',
  ])
  expect(fingerprintLine('customers', 1, { customer_name: 'Nimal' })).toBe('1\t\tNimal\t\t')
  expect(fingerprintLine('held_bills', 1, { status: ' ' })).toBe('1\t\theld\t')
})
