import { expect, test } from 'vitest'
import { type Bank, KNOWN_BANKS } from '../../common/banks/knownBanks'
import { hire, newShop } from '../accounts/testing'
import { pushingShop } from '../sync/push/testing'

test('a new server has the banks that devices know, spelt the same', async () => {
  const { owner } = await pushingShop()
  const { body } = await owner.call('GET', '/api/v1/banks?active_only=false')
  expect(body.map(({ name }: Bank) => name)).toEqual(KNOWN_BANKS)
})

test('saved accounts are told to their own branch only, deleted ones when asked for', async () => {
  const { server, owner, push, businessId: business_id, branchId } = await pushingShop()
  const entity = 'bank_account_profile'
  const data = { account_details: { account_number: '0012' } }
  const { new_ids } = await push(
    ['kept', 'gone'].map(local_id => ({ entity, action: 'create', local_id, data })),
  )
  await push([{ entity, action: 'delete', entity_id: new_ids.gone }])
  const ask = (query: string, by = owner) => by.call('GET', `/api/v1/bank-account-profiles?${query}`)

  expect((await ask(`branch_id=${branchId}`)).body).toMatchObject([{ local_id: 'kept', ...data }])
  expect((await ask(`include_deleted=true&branch_id=${branchId}`)).body).toHaveLength(2)
  expect((await ask('include_deleted=true')).body).toEqual([])
  const second = await owner.call('POST', '/api/v1/branches/branches', { business_id, branch_name: 'Second' })
  const elsewhere = await hire(server, business_id, second.body.data.id, 'cashier')
  expect((await ask(`branch_id=${branchId}`, elsewhere)).status).toBe(403)
  const stranger = (await newShop(server)).owner
  const told = await ask(`include_deleted=true&branch_id=${branchId}&business_id=${business_id}`, stranger)
  expect(JSON.stringify(told.body)).not.toContain('0012')
})
