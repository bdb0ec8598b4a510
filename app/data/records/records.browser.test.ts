import { beforeEach, expect, test } from 'vitest'
import { Refusal } from '../../../common/refusal'
import { contents, expectAllOrNothing, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { signIn } from '../products/testing'
import { isLinked, keyOf, linkTo } from './links'
import { listRecords } from './listRecords'
import { type Records, saveRecords } from './saveRecords'

const bill = { bill_date: '2026-08-01', bill_amount: 250 }

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
})

async function addSupplierWithBill(records: Records) {
  const supplier = await records.create('suppliers', { supplier_name: 'Perera' })
  await records.create('supplier_bills', { ...bill, ...linkTo('supplier_id', supplier) })
  return supplier
}

test('records are stored together with their changes, or not at all', async () => {
  const refused = saveRecords(async records => {
    await addSupplierWithBill(records)
    throw new Refusal('No')
  })
  await expect(refused).rejects.toThrow('No')
  expect(await contents()).toMatchObject({ tables: [], outbox: [] })
  await expectAllOrNothing(() => saveRecords(addSupplierWithBill), 3)
})

test('an edit sends what it was given, and leaves what others have changed since', async () => {
  await fill({ tables: [row('suppliers', 7, { supplier_name: 'Perera', city: 'Galle', local_id: 's' })] })
  const seenBefore = { id: null, local_id: 's', city: 'Kandy' }
  await saveRecords(records => records.update('suppliers', seenBefore, { phone: '077', city: undefined }))
  expect(await listRecords('suppliers')).toMatchObject([{ id: 7, phone: '077', city: 'Galle' }])
  const { outbox } = await contents()
  expect(outbox).toMatchObject([
    { entity: 'supplier', action: 'update', entity_id: 7, data: { phone: '077' } },
  ])
  expect(outbox[0]?.data).not.toHaveProperty('city')
})

test('what is deleted, or of another shop, is neither listed nor changed', async () => {
  const others = [row('supplier_bills', 2, { branch_id: 9 }), row('supplier_bills', 3, { business_id: 9 })]
  await fill({ tables: [row('supplier_bills', 1), ...others] })
  for (const id of [1, 1, 2, 3]) await saveRecords(records => records.remove('supplier_bills', id))
  expect(await listRecords('supplier_bills')).toEqual([])
  for (const id of [1, 2, 3]) {
    await expect(saveRecords(records => records.update('supplier_bills', id, bill))).rejects.toThrow(Refusal)
  }
  expect((await contents()).outbox).toMatchObject([{ action: 'delete', entity_id: 1 }])
})

test('a secret is sent and lies on no record', async () => {
  const sendOnly = { password: 'secret' }
  await saveRecords(records => records.create('suppliers', { supplier_name: 'Perera' }, { sendOnly }))
  const { tables, outbox } = await contents()
  expect(outbox).toMatchObject([{ data: sendOnly }])
  expect(JSON.stringify(tables)).not.toContain('secret')
})

test('keys and links hold, whichever side gets the server’s id first', () => {
  const [before, after] = [{ local_id: 's' }, { id: 7, local_id: 's' }]
  expect(keyOf(after)).toBe(keyOf(before))
  for (const linked of [before, after]) {
    const link = linkTo('supplier_id', linked)
    const candidates = [before, after, { id: 8 }, { local_id: 't' }, null]
    expect(candidates.filter(one => isLinked(link, 'supplier_id', one))).toEqual([before, after])
  }
  expect(linkTo('sale_id', null)).toEqual({ sale_id: null, local_sale_id: null })
})

test('a misspelt field does not compile', () => {
  const misspelt = { supplier_name: 'Perera', phnoe: '077' }
  void (async (records: Records) => {
    // @ts-expect-error: also where it comes in a variable
    await records.create('suppliers', misspelt)
    // @ts-expect-error: or in a spread
    await records.update('supplier_bills', 1, { ...bill, ...linkTo('suplier_id', null) })
    // @ts-expect-error: or is read
    return (await records.get('suppliers', 1))?.phnoe
  })
})
