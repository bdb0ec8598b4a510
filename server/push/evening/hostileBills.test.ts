/*
 * Sells one product on each of 60 bills, puts odd values into random fields of the bills, their
 * lines and their edits, and checks that no goods leave the shelf unnoticed. The pushes run one
 * after another: drawers open, bills come, edits follow, drawers close. What is stored then has to
 * show a shortage or a large discount, or else the evening notices have to name the bill or its
 * drawer.
 */
import { expect, test } from 'vitest'
import { readCents } from '../../../common/money'
import { FIELD_FORMS } from '../../../common/records/fieldForms'
import { isCountedSale } from '../../../common/sale/classification'
import { hire } from '../../accounts/testing'
import { pushingShop, type Sent, sale } from '../../sync/push/testing'
import { eveningNotices } from './eveningNotices'

/**
 * In rupees, while the checks at the end compare cents: PRICE * 90 is nine tenths of it, 7,650,000
 * of 8,500,000 cents.
 */
const PRICE = 85_000

/** The same numbers each time, so that what fails can be looked into. */
function randomFrom(seed: number) {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // The result may be 0 but never 1, so an index made from it stays within its list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

const ago = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()

/** What only the server should say, and no form of the product declares. */
const OF_SERVER = ['sent_by', 'is_recovered', 'names_no_register', 'shelf_price', 'made_at', 'deleted_by']
const fieldsOf = (kind: keyof typeof FIELD_FORMS) => [
  ...FIELD_FORMS[kind].split(' ').map(one => one.split(':') as [name: string, forms: string]),
  ...OF_SERVER.map(name => [name, 'nty'] as const),
]

/** Some of these fields, each with a value that its form allows and nobody would enter. */
function oddFields(kind: keyof typeof FIELD_FORMS, random: () => number, ownerId: number, kept: string[]) {
  const one = <Value>(list: readonly Value[]) => list[Math.floor(random() * list.length)]
  const values: Record<string, readonly unknown[]> = {
    t: [
      '',
      'x',
      null,
      ago(0),
      ago(30),
      'refunded',
      'completed',
      `${PRICE}`,
      'CHARGE',
      'REFUND',
      `${ownerId}`,
    ],
    n: [0, PRICE, -PRICE, 100, -1, `${'0'.repeat(100)}1`, 1e-7, null, ownerId],
    y: [true, false, 1, 'true', '0'],
    s: [{}, { total_amount: 0, edited_at: ago(0) }, { edited_by: ownerId }, { cash: 100 }, null],
    l: [[], [{ amount: PRICE, method: 'cash' }], null],
  }
  const odd = fieldsOf(kind).filter(([name]) => random() < 0.05 && !kept.includes(name))
  // Picks one letter of the field's forms, then one value from that letter's list: 'nty' gives a
  // number, a text or a yes/no. Without any letter it falls back to 't'.
  return Object.fromEntries(odd.map(([name, forms]) => [name, one(values[one([...forms]) ?? 't'] ?? [])]))
}

test('whatever a device says of a bill, its goods are paid for, missing in a drawer, or told', async () => {
  const { owner, server, businessId, branchId, push, stored, addProduct } = await pushingShop()
  const by = await hire(server, businessId, branchId, 'cashier')
  const random = randomFrom(7)
  // The check relies on these, so they stay as sent. The drawer's number is not among them, so a
  // bill may end up in another drawer or name none.
  const kept = ['sale_number', 'items', 'local_id', 'id', 'payment_method', 'payments', 'product_id']
  const odd = (kind: 'sales' | 'sale_items') => oddFields(kind, random, owner.person.id, kept)
  const paid = (amount: number) => ({ total_amount: amount, payments: [{ method: 'cash', amount }] })
  const cases = await Promise.all(
    Array.from({ length: 60 }, async (_, n) => {
      const product_id = await addProduct({ selling_price: PRICE })
      // Odd bills ask the full price, even ones 100 for the same goods. The closing x keeps R1x
      // from being found within R11x when the notices are searched.
      const [number, asked] = [`R${n}x`, n % 2 ? PRICE : 100]
      const line = { product_id, quantity: 1, unit_price: asked, line_total: asked, ...odd('sale_items') }
      const bill = sale(product_id, 1, {
        ...{ sale_number: `b${n}x`, payment_method: 'cash', cash_register_id: number, created_at: ago(0.3) },
        ...{ ...paid(asked), ...odd('sales'), items: [line] },
      })
      return { number, product_id, bill, edit: odd('sales') }
    }),
  )
  const drawer = (number: string, action: 'create' | 'update', data: object): Sent => ({
    ...{ entity: 'cash_register', action, local_id: number, data: { ...data } },
  })
  const start = { opened_at: ago(0.5), opening_balance: 1000 }
  await push(
    cases.map(({ number }) => drawer(number, 'create', { register_number: number, ...start })),
    { by },
  )
  await push(
    cases.map(({ bill }) => bill),
    { by },
  )
  await push(
    cases.map(({ bill, edit }): Sent => ({ ...bill, action: 'update', data: edit })),
    { by },
  )
  // Counts only the opening 1000, as if no sale had paid anything in. A drawer that expects 85,000
  // more is short by that much, but a bill of 100 hardly shows and has to be told.
  const close = { status: 'closed', closed_at: ago(0), closing_cash: 1000 }
  await push(
    cases.map(({ number }) => drawer(number, 'update', close)),
    { by },
  )

  const evening = (await eveningNotices(server.database, businessId, 0, 1e9)).map(({ body }) => body).join()
  const [products, drawers, bills] = await Promise.all(
    (['products', 'cash_registers', 'sales'] as const).map(stored),
  )
  const unseen = cases.filter(({ number, product_id, bill }) => {
    const isGone = products?.find(({ id }) => id === product_id)?.stock === 9
    const known = bills?.find(one => one.local_id === bill.local_id)
    // A bill that names no drawer lies in one that is open.
    const drawer = drawers?.find(one => one.register_number === known?.cash_register_id)
    const isMissing = readCents(drawer?.difference) < -PRICE * 90
    // Reports sum it up.
    const isDiscount = isCountedSale(known) && readCents(known?.discount_amount) > PRICE * 90
    const isTold = [number, bill.data?.sale_number].some(name => evening.includes(String(name)))
    return isGone && !isMissing && !isDiscount && !isTold
  })
  expect(unseen).toEqual([])
  // Without this the check above would also pass if the odd fields had kept nearly all bills from
  // selling anything.
  expect(products?.filter(({ stock }) => stock === 9).length).toBeGreaterThan(30)
})
