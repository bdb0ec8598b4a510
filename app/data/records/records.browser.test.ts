/*
 * Runs the record store against the browser's database: what saving, editing, deleting and listing
 * leave behind, and which events they send out. Most tests fill the tables, let `saveRecords` work
 * in one transaction, then compare the rows, the outbox and the events heard. The last two need no
 * database: one checks keys and links as plain values, the other only has meaning for the type
 * checker.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { Refusal } from '../../../common/refusal'
import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { signIn } from '../../auth/testing'
import { onAppEvent } from '../../foundation/events'
import { contents, expectAllOrNothing, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { updateLocalProduct } from '../products/productWrites'
import type { RegisterSession } from '../registers/session'
import { isLinked, keyOf, linkTo } from './links'
import { listRecords } from './listRecords'
import { type Records, saveRecords } from './saveRecords'
import { readUserNames } from './userNames'

const bill = { bill_date: '2026-08-01', bill_amount: 250 }

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
})

/** What starts the push, and what the other devices are told. */
function listen() {
  // `onAppEvent` hands back the function that stops listening, so nothing that a later test causes
  // lands in these arrays. Call this before the save whose events are to be counted.
  const heard = { pushes: [] as object[], relays: [] as object[] }
  onTestFinished(onAppEvent('outboxChange', detail => heard.pushes.push(detail)))
  onTestFinished(onAppEvent('changeCommitted', change => heard.relays.push(change)))
  return heard
}

async function addSupplierWithBill(records: Records) {
  const supplier = await records.create('suppliers', { supplier_name: 'Perera' })
  // The supplier has no server id yet, so the bill can hold on to it only by its local id.
  await records.create('supplier_bills', { ...bill, ...linkTo('supplier_id', supplier) })
  return supplier
}

test('records are stored together with their changes, or not at all', async () => {
  const heard = listen()
  const refused = saveRecords(async records => {
    await addSupplierWithBill(records)
    throw new Refusal('No')
  })
  await expect(refused).rejects.toThrow('No')
  // Both records had been written when the refusal came, so empty tables show that the transaction
  // was rolled back.
  expect(await contents()).toMatchObject({ tables: [], outbox: [] })
  await expectAllOrNothing(() => saveRecords(addSupplierWithBill), 3)
  // Two new records make one event with a count of 2. The refused save above announced nothing.
  expect(heard).toEqual({ pushes: [{ count: 2 }], relays: [] })
})

test('steps that nobody awaits are stored all the same, each on top of the last', async () => {
  await fill({ tables: [row('suppliers', 7)] })
  await saveRecords(records => {
    // Both steps queue up behind each other, and `saveRecords` waits for the last before it ends.
    // The second reads the row that the first has written; with a stale reading it would put back
    // a row without the phone.
    void records.update('suppliers', 7, { phone: '077' })
    void records.update('suppliers', 7, { city: 'Galle' })
  })
  expect(await listRecords('suppliers')).toMatchObject([{ phone: '077', city: 'Galle' }])
})

test('a bill that is saved twice is stored once; that of another supplier is another bill', async () => {
  const save = (local_id: string) =>
    saveRecords(records =>
      records.create('supplier_bills', {
        ...bill,
        bill_number: 'A7',
        ...linkTo('supplier_id', { local_id }),
      }),
    )
  // Three transactions for two bills: the second "s" finds the first still waiting in the outbox
  // and gets that record back, so three results have two keys.
  const saved = await Promise.all([save('s'), save('s'), save('t')])
  expect(new Set(saved.map(keyOf)).size).toBe(2)
  expect((await contents()).outbox).toHaveLength(2)
})

test('an import starts one push and leaves the other devices to the server', async () => {
  const heard = listen()
  await saveRecords(async records => {
    for (let n = 0; n < 60; n++) await records.create('suppliers', { supplier_name: `Supplier ${n}` })
  })
  expect(heard).toEqual({ pushes: [{ count: 60 }], relays: [] })
})

test('an edit sends what it was given, and leaves what others have changed since', async () => {
  await fill({ tables: [row('suppliers', 7, { supplier_name: 'Perera', city: 'Galle', local_id: 's' })] })
  // An old copy serves only to find the record, here by its local id. Its city "Kandy" must not
  // reach the stored row.
  const seenBefore = { id: null, local_id: 's', city: 'Kandy' }
  await saveRecords(records => records.update('suppliers', seenBefore, { phone: '077', city: undefined }))
  expect(await listRecords('suppliers')).toMatchObject([{ id: 7, phone: '077', city: 'Galle' }])
  const { outbox } = await contents()
  expect(outbox).toMatchObject([
    { entity: 'supplier', action: 'update', entity_id: 7, data: { phone: '077' } },
  ])
  // `toMatchObject` lets extra fields pass, so the absence of the city needs its own check.
  expect(outbox[0]?.data).not.toHaveProperty('city')
})

test('what is deleted, or of another shop, is neither listed nor changed', async () => {
  const others = [row('supplier_bills', 2, { branch_id: 9 }), row('supplier_bills', 3, { business_id: 9 })]
  await fill({ tables: [row('supplier_bills', 1), ...others] })
  // The second removal of 1 finds nothing and passes silently, as do 2 and 3, which belong to
  // another branch and another business.
  for (const id of [1, 1, 2, 3]) await saveRecords(records => records.remove('supplier_bills', id))
  expect(await listRecords('supplier_bills')).toEqual([])
  for (const id of [1, 2, 3]) {
    await expect(saveRecords(records => records.update('supplier_bills', id, bill))).rejects.toThrow(Refusal)
  }
  expect((await contents()).outbox).toMatchObject([{ action: 'delete', entity_id: 1 }])
})

test('whoever works in two businesses has a name in both, whichever of them sent him last', async () => {
  await fill({ tables: [row('users', 7, { full_name: 'Kumari', business_id: 9 })] })
  expect(await readUserNames()).toEqual(new Map([['7', 'Kumari']]))
})

test('a secret is sent to the server alone and lies on no record', async () => {
  await fill({ tables: [row('suppliers', 7)] })
  const heard = listen()
  await saveRecords(async records => {
    const one = await records.create('suppliers', { supplier_name: 'Perera' }, { sendOnly: { a: 'secret' } })
    // The new supplier is still waiting to be sent, so its edit joins the queued creation, which
    // then carries both secrets. Record 7 gets an entry of its own.
    for (const each of [one, 7])
      await records.update('suppliers', each, { city: 'Galle' }, { sendOnly: { b: 'secret' } })
  })
  const { tables, outbox } = await contents()
  expect(outbox).toMatchObject([
    { data: { a: 'secret', b: 'secret', city: 'Galle' } },
    { data: { b: 'secret' } },
  ])
  // Without a relay, the check below would say nothing about what other devices hear.
  expect(heard.relays).toHaveLength(1)
  expect(JSON.stringify([tables, heard])).not.toContain('secret')
})

test('keys and links hold, whichever side gets the server’s id first', () => {
  const [before, after] = [{ local_id: 's' }, { id: 7, local_id: 's' }]
  expect(keyOf(after)).toBe(keyOf(before))
  for (const linked of [before, after]) {
    const link = linkTo('supplier_id', linked)
    // A link made from either form must find both, and a missing record must match nothing.
    const candidates = [before, after, { id: 8 }, { local_id: 't' }, null]
    expect(candidates.filter(one => isLinked(link, 'supplier_id', one))).toEqual([before, after])
  }
  // Nulls rather than absent fields: an update skips undefined, so only null clears a link.
  expect(linkTo('sale_id', null)).toEqual({ sale_id: null, local_sale_id: null })
})

test('a misspelt field does not compile', () => {
  const misspelt = { supplier_name: 'Perera', phnoe: '077' }
  // These functions are never called. Each expected error becomes an error itself once the line
  // below it compiles, which shows when types are checked, not when the test runs.
  void (async (records: Records) => {
    // @ts-expect-error: also where it comes in a variable
    await records.create('suppliers', misspelt)
    // @ts-expect-error: or in a spread
    await records.update('supplier_bills', 1, { ...bill, ...linkTo('suplier_id', null) })
    // @ts-expect-error: or is read
    return (await records.get('suppliers', 1))?.phnoe
  })
  void ((register: RegisterSession) =>
    // @ts-expect-error: also of a record that the till carries along
    register.expected_balence)
  void (() =>
    // @ts-expect-error: or in what an edit works out from the stored product
    updateLocalProduct(1, stored => ({ notes: stored.notes, is_favourite: true })))
  void ((sale: StoredSale, line: StoredSaleLine) => [
    // @ts-expect-error: or of a bill
    sale.tax_amuont,
    // @ts-expect-error: or of its lines
    line.line_totle,
  ])
})
