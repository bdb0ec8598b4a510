/*
 * Tests that the integrity check brings a device's stored records back to what the server holds
 * without losing edits that are still to be sent. One device pushes records through the sync API,
 * a second signs in and loads them, and then its IndexedDB is changed directly. The helpers push,
 * damage and read all run inside the page, where they have the session's token and the database.
 * The check is run on intact records, on damaged ones, and once more with the change stream
 * switched off.
 */
import type { Page } from '@playwright/test'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'

/** Stores records at the server as other devices of the shop have sent them. Gives their ids by their local ids. */
const push = (page: Page, changes: { entity: string; data: Record<string, unknown> }[]) =>
  page.evaluate(async (changes): Promise<Record<string, number>> => {
    // The requests carry the token that the application keeps for the signed-in user, so openShop
    // must have run on this page.
    const headers = {
      authorization: `Bearer ${localStorage.getItem('tavro_app_token')}`,
      'content-type': 'application/json',
    }
    const me = await (await fetch('/api/v1/auth/me', { headers })).json()
    const { business_id, branch_id } = me.user ?? me.data ?? me
    // The index counts through the whole list, not per entity: the second product is product-1 and
    // the held bill after it held_bill-2. A new push starts at 0 again.
    const sent = changes.map(({ entity, data }, index) => ({
      entity,
      action: 'create',
      local_id: `${entity}-${index}`,
      data: { business_id, branch_id, ...data },
    }))
    const body = JSON.stringify({ changes: sent, last_sync: null })
    const answer = await (await fetch('/api/v1/sync/push', { method: 'POST', headers, body })).json()
    if (!answer.success) throw new Error(JSON.stringify(answer))
    return answer.new_ids
  }, changes)

type Row = Record<string, unknown>

/** Changes a stored record behind the application's back; null deletes it. */
const damage = (page: Page, store: string, key: string, fields: Row | null) =>
  page.evaluate(
    ([store, key, fields]) =>
      new Promise<void>((resolve, reject) => {
        // Opened without a version, the database keeps the one it has, and no upgrade is started.
        const opening = indexedDB.open('TavroAppOfflineDB')
        opening.onsuccess = () => {
          const transaction = opening.result.transaction([store], 'readwrite')
          const rows = transaction.objectStore(store)
          // Null deletes the row, and the outbox gets a new entry for which the key is not used.
          // In other stores the fields are laid over the stored row, so those not named stay as
          // they were.
          if (!fields) rows.delete(key)
          else if (store === 'outbox') rows.add(fields)
          else {
            const reading = rows.get(key)
            reading.onsuccess = () => rows.put({ ...reading.result, ...fields })
          }
          transaction.onabort = () => reject(transaction.error)
          // Waits for the whole transaction, since the put is only requested after the row has
          // been read. Closing the connection keeps it from blocking a later upgrade or deletion
          // of the database.
          transaction.oncomplete = () => {
            opening.result.close()
            resolve()
          }
        }
      }),
    [store, key, fields] as const,
  )

/**
 * Gives undefined where the store has no row under the key.
 */
const read = (page: Page, store: string, key: string) =>
  page.evaluate(
    ([store, key]) =>
      new Promise<Record<string, unknown> | undefined>(resolve => {
        const opening = indexedDB.open('TavroAppOfflineDB')
        opening.onsuccess = () => {
          const reading = opening.result.transaction([store]).objectStore(store).get(key)
          reading.onsuccess = () => {
            opening.result.close()
            resolve(reading.result)
          }
        }
      }),
    [store, key] as const,
  )

test('a new device has what the server has; damaged records are mended, unsent edits stay', async ({
  newDevice,
}) => {
  const office = await newDevice()
  const shop = await openShop(office)
  // The values are awkward on purpose of comparison: a leading space and quotes, 0.1 + 0.2 which
  // is not exactly 0.3, nested tags, and the word 'null' as a date. Both sides must still agree on
  // them.
  const ids = await push(office.page, [
    { entity: 'product', data: { product_name: ' Soap "50 g"', selling_price: 0.1 + 0.2, initial_stock: 7 } },
    { entity: 'product', data: { product_name: 'Tea', tags: { b: 1, a: ['é'] }, is_active: 'yes' } },
    { entity: 'held_bill', data: { cart_data: [{ product_name: 'Soap', quantity: 1 }], status: ' ' } },
    { entity: 'cash_register', data: { register_number: 'REG-1', status: 'closed', closed_at: 'null' } },
    { entity: 'cash_register', data: { register_number: 'REG-2', status: 'open', cashier_id: '7' } },
    { entity: 'customer', data: { customer_name: 'Nimal' } },
  ])
  const items = [{ product_id: ids['product-0'], quantity: '2', unit_price: '0.30', line_total: 0.6 }]
  const sale = {
    sale_number: 'k3x9qa',
    total_amount: '0.60',
    items,
    payments: [{ method: 'cash', amount: 0.6 }],
  }
  // The sale needs the server's number of the soap, so it goes in a second push. Its key is
  // sale-0, which does not clash with the ids already collected.
  Object.assign(ids, await push(office.page, [{ entity: 'sale', data: sale }]))

  const till = await newDevice()
  await signIn(till, shop)
  const { page } = till
  const chip = page.getByRole('button', { name: /^Live/ })
  await expect(chip).toBeVisible({ timeout: 20_000 })
  // The first load has to be over, or the check would compare a device that is still being filled.
  await expect(page.getByRole('status', { name: 'Syncing' })).toBeHidden({ timeout: 20_000 })

  const panel = page.getByRole('dialog', { name: 'Integrity verify v2' })
  const check = async () => {
    await chip.click()
    await page.getByRole('button', { name: 'Integrity Check' }).click()
    await page.getByRole('button', { name: 'Yes' }).click()
    await expect(panel.getByText(/^done/)).toBeVisible({ timeout: 20_000 })
  }
  await check()
  await expect(panel.getByText('done · fixed 0 · ok 6 · diff 0')).toBeVisible()
  // Left open, the panel would still show its old "done" line, and the wait in the next check
  // could end at once.
  await panel.getByRole('button', { name: 'Close' }).click()

  const soap = `product:${ids['product-0']}`
  const tea = `product:${ids['product-1']}`
  // Three kinds of damage: the soap has wrong values, the sale is gone, and the tea is changed in
  // two fields of which only the name has an outbox entry.
  await damage(page, 'products', soap, { selling_price: 5, stock: 99 })
  await damage(page, 'tables', `sales:${ids['sale-0']}`, null)
  await damage(page, 'products', tea, { product_name: 'Green tea', selling_price: 5 })
  // The entry has the status error, so the test also covers an edit whose sending has failed.
  const edit = { entity: 'product', action: 'update', entity_id: ids['product-1'], status: 'error' }
  await damage(page, 'outbox', '', {
    ...edit,
    data: { product_name: 'Green tea' },
    created_at: '',
    updated_at: '',
  })
  await check()
  await expect(panel.getByText('done · fixed 3 · ok 3 · diff 3')).toBeVisible()
  // The stock is 5 because 7 were there at first and the sale took 2; the 99 must be gone.
  expect(await read(page, 'products', soap)).toMatchObject({ selling_price: 0.1 + 0.2, stock: 5 })
  expect(await read(page, 'tables', `sales:${ids['sale-0']}`)).toMatchObject({ sale_number: 'k3x9qa' })
  const kept = await read(page, 'products', tea)
  // The name is an unsent edit and stays. The price of 5 has no entry behind it and must go; the
  // tea was pushed without a price, so the test only rules out the 5.
  expect(kept?.product_name).toBe('Green tea')
  expect(kept?.selling_price).not.toBe(5)

  // Without the change stream the same goes by single requests.
  await page.addInitScript(() => Reflect.set(globalThis, '__SYNC_V3__', false))
  // An init script takes effect at the next page load, so the page is opened anew before the soap
  // is damaged again.
  await page.goto('/app/')
  await expect(chip).toBeVisible({ timeout: 20_000 })
  await damage(page, 'products', soap, { selling_price: 5 })
  await check()
  expect(await read(page, 'products', soap)).toMatchObject({ selling_price: 0.1 + 0.2 })
  expect(await read(page, 'products', tea)).toMatchObject({ product_name: 'Green tea' })
})
