/*
 * Runs the changes of payment methods against the browser's real database and reads back both the
 * stored rows and the outbox. The browser is reported as offline, so what a change would send can
 * be inspected there. Each test starts from an empty database and a fresh sign-in.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import {
  addPaymentMethod,
  deletePaymentMethod,
  getAllLocalPaymentMethods,
  getLocalPaymentMethods,
  updatePaymentMethod,
} from './paymentMethods'

const codes = async () => (await getLocalPaymentMethods()).map(({ method_code }) => method_code)
const wallet = { method_code: 'Wallet', method_name: 'Wallet', display_order: '4', shortcut: ' w ' }

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
})

test('a method of the shop’s own, from adding to deleting', async () => {
  const added = await addPaymentMethod(wallet)
  expect(added).toMatchObject({ method_code: 'wallet', display_order: 4, shortcut: 'w', method_icon: '💵' })
  await expect(addPaymentMethod(wallet)).rejects.toThrow('code "Wallet" already exists')
  await expect(updatePaymentMethod(added.local_id ?? '', { method_code: 'Cash' })).rejects.toThrow('built-in')

  await updatePaymentMethod(added.local_id ?? '', { is_active: false, shortcut: ' ' })
  expect(await codes()).toEqual(['cash', 'card', 'credit_sale'])
  // The inactive record of this code is switched on again and keeps its local id, so no second
  // method of the same code comes about.
  expect(await addPaymentMethod({ ...wallet, method_name: 'Purse' })).toMatchObject({
    local_id: added.local_id,
  })
  expect(await codes()).toContain('wallet')
  // Adding, switching off and adding again leave one create with the latest name, because the
  // first one was still waiting.
  expect((await contents()).outbox).toMatchObject([{ action: 'create', data: { method_name: 'Purse' } }])

  await deletePaymentMethod(added.local_id ?? '')
  // The server has never heard of this method, so its waiting create goes too and no delete is
  // queued.
  expect(await contents()).toMatchObject({ tables: [], outbox: [] })
})

test('the first change of a built-in method makes its record', async () => {
  const [cash] = await getAllLocalPaymentMethods()
  // Built-in methods are listed without being stored; a row appears with the first change.
  expect((await contents()).tables).toEqual([])
  await updatePaymentMethod(cash?.local_id ?? '', { shortcut: 'c' })
  expect((await getLocalPaymentMethods())[0]).toMatchObject({ method_name: 'Cash', shortcut: 'c' })
  const sent = { action: 'update', local_id: cash?.local_id, data: { method_code: 'cash', shortcut: 'c' } }
  expect((await contents()).outbox).toMatchObject([sent])
  await expect(updatePaymentMethod(cash?.local_id ?? '', { is_active: false })).rejects.toThrow('deactivated')
  await expect(deletePaymentMethod(cash?.local_id ?? '')).rejects.toThrow('cannot be deleted')
})

test('a method that the server knows is named by its id, and clearing a field is sent', async () => {
  await fill({ tables: [row('pos_v3_payment_methods', 9, { method_code: 'wallet', shortcut: 'w' })] })
  // The old code is kept in `former_codes`, since money taken before the change lies under it.
  // Blank text becomes null, which tells the server to clear the key.
  await updatePaymentMethod(9, { shortcut: '', method_code: 'purse' })
  expect((await contents()).outbox).toMatchObject([
    { entity_id: 9, data: { shortcut: null, method_code: 'purse', former_codes: ['wallet'] } },
  ])
})

test('without a branch the till still knows how people pay', async () => {
  signIn({ branch_id: null })
  // These are the fallback methods; the list for the settings stays empty.
  expect(await codes()).toEqual(['cash', 'card', 'credit_sale', 'bank_transfer'])
  expect(await getAllLocalPaymentMethods()).toEqual([])
})
