/*
 * Puts records through the functions that bring fields into their declared form and limit their
 * size, and compares what comes out. The first test takes its cases from FIELD_FORMS, so a newly
 * declared field is covered without being listed here. soundRecord looks at the fields of one
 * record, soundWhole also at the entries of its lists and structures. Where nothing has to change,
 * toBe demands the very same object.
 */
import { expect, test } from 'vitest'
import { FIELD_FORMS } from './fieldForms'
import { isTooLarge, soundRecord, soundWhole, withFewNames, withoutManyPictures } from './soundRecord'

test('no declared field of any kind holds what the pages cannot draw', () => {
  const { carried, ...kinds } = FIELD_FORMS
  for (const [kind, text] of Object.entries(kinds))
    for (const [name = '', form = ''] of text.split(' ').map(one => one.split(':'))) {
      // Carried names take their shared form before the one of the kind, so the expectations below
      // would not fit them.
      if (carried.includes(`${name}:`)) continue
      const read = (value: unknown) => soundRecord<Record<string, unknown>>(kind, { [name]: value })[name]
      const place = `${kind}.${name}`
      expect(read({ a: 1 }), place).toEqual(form.includes('s') ? { a: 1 } : null)
      expect(read([{ a: 1 }]), place).toEqual(form.includes('l') ? [{ a: 1 }] : null)
      // Part of an id or a time would be another one, so these become null where other texts are
      // cut to 20,000 letters.
      const isShort =
        /_id$|(_at|date)$|^(clock_in|clock_out|closed_stretch|posting_key|register_number|sale_number|item_code)$/.test(
          name,
        )
      const cut = isShort ? null : 'x'.repeat(20_000)
      if (form === 't') expect([read(7), read('x'.repeat(1e6))], place).toEqual(['7', cut])
      else if (!/[ny]/.test(form)) expect(read(7), place).toBeNull()
      expect(read('[]'), place).toBe('[]')
      if (/(_at|date)$/.test(name)) expect(read('+275760-09'), place).toBeNull()
    }
})

test.each(['held_bills', 'stock_movements'])('neither does what lists draw of %s', kind => {
  const odd = { notes: { a: 1 }, supplier_name: 7, items: [{ a: 1 }], cart: { a: 1 }, held_at: '0001-01-01' }
  // Neither kind declares fields, so the shared list of drawn names applies; items and cart are
  // not in it and pass.
  expect(soundRecord(kind, odd)).toEqual({ ...odd, notes: null, supplier_name: '7', held_at: null })
})

test.each([
  ['cash_registers', 'cash_ins', [{ reason: { a: 1 }, amount: 5 }], [{ reason: null, amount: 5 }]],
  ['employee_loans', 'repayments', '[{"due_date":20270101}]', [{ due_date: '20270101' }]],
  ['bank_account_profiles', 'account_details', { supplier_name: [] }, { supplier_name: null }],
  ['employees', 'allowances', '[{"name":"Food"}]', '[{"name":"Food"}]'],
])('nor does what a field of %s holds: %s', (kind, name, stored, sound) => {
  // Text gives way to the parsed list only when an entry changed: the repayments become a list,
  // the allowances stay text.
  expect(soundWhole(kind, { [name]: stored })).toEqual({ [name]: sound })
})

test('what is right, of an older form or unknown here stays the very same record', () => {
  const record = {
    product_name: 'Soap',
    selling_price: '150',
    is_active: 1,
    tags: '["new"]',
    image_url: `data:image/png;base64,${'A'.repeat(50_000)}`,
    expiry_date: '9999-12-31',
    manufacture_date: '10-05-2024',
    of_a_newer_version: { a: 1 },
  }
  expect(soundRecord('products', record)).toBe(record)
})

test('no record has fields with numbers for names, whose copies would fill the memory', () => {
  // JavaScript puts whole-number names first, so a look at the first name tells whether there are
  // any.
  const odd = { 1022: 1, 2570: 1, status: 'paid' }
  expect(soundWhole('sales', { ...odd, items: [odd] })).toEqual({
    status: 'paid',
    items: [{ status: 'paid' }],
  })
  expect(withFewNames(odd)).toEqual({ status: 'paid' })
})

// The first is 42500e-4, so 4.25, but whoever stops among the zeros reads 42500.
test.each([
  ['sales', 'total_amount', `42500e-${'0'.repeat(250)}4`, 4.25],
  ['sales', 'total_amount', `${'0'.repeat(250)}10`, 10],
  ['cash_registers', 'opening_cash', `10${' '.repeat(250)}x`, null],
  ['sales', 'status', `${' '.repeat(350)}voided`, 'voided'],
  ['sales', 'created_at', `2027-01-01${' '.repeat(250)}`, null],
])('whoever reads only the beginning of a long text finds the same: %s, %s', (kind, name, stored, sound) => {
  expect(soundRecord(kind, { [name]: stored })).toEqual({ [name]: sound })
})

test('only where a picture belongs a text may be as long as one', () => {
  const photo_url = `data:image/png;base64,${'A'.repeat(1e6)}`
  for (const customer_name of [photo_url, JSON.stringify([photo_url])])
    expect(soundRecord('customers', { customer_name }).customer_name).toHaveLength(20_000)
  expect(soundRecord('employees', { photo_url })).toEqual({ photo_url })
  // The database refuses half an emoji.
  const notes = `x${'😀'.repeat(20_000)}`
  // The x and 9,999 emoji of two units each make 19,999; unit 20,000 would be half of the next
  // one.
  expect(soundRecord('customers', { notes }).notes).toBe(notes.slice(0, 19_999))
})

test('pictures are kept and count for nothing, in whatever form an older device sends them', () => {
  expect(soundRecord('transactions', { pictures: '/pos/upload/a.jpg' })).toEqual({
    pictures: ['/pos/upload/a.jpg'],
  })
  const picture = `data:image/png;base64,${'A'.repeat(1e6)}`
  for (const photo_urls of [[picture], JSON.stringify([picture, picture])])
    expect(isTooLarge({ photo_urls })).toBe(false)
  // With the 12 letters around it the text makes 1,000,012, just over the limit of 1,000,000.
  expect(isTooLarge({ notes: 'A'.repeat(1e6) })).toBe(true)
  const few = { photo_urls: [picture], cart: [{ name: 'Tea', image: picture }] }
  expect(withoutManyPictures(few)).toBe(few)
  // Four pictures pass 4,000,000 letters, two do not. Fields named for pictures then go entirely,
  // while one embedded elsewhere leaves an empty text.
  expect(withoutManyPictures({ ...few, photo_urls: [picture, picture, picture] })).toEqual({
    cart: [{ name: 'Tea', image: '' }],
  })
})
