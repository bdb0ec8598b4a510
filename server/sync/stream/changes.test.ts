/*
 * Runs the change stream between a listening server and devices that keep a copy of what they
 * receive. The tests write records while a device is connected, cut off or away, let it store
 * batches, and compare its copy with what was written. They cover the order of overlapping writes,
 * broken connections, writes that must stay whole, the limits of a branch, restored databases and
 * batches sent as files. A copy carries its position along with its rows, so passing it on to the
 * next connection continues where the last one stopped.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { type Caller, hire, newShop } from '../../accounts/testing'
import { writeRecords } from '../../records/write'
import { testServer } from '../../testing'
import { catchUp, type DeviceCopy, emptyCopy, greet, storeBatch } from './testing'

async function openShop() {
  const server = await testServer()
  const address = await server.listen()
  const shop = await newShop(server)
  const { businessId: business_id, branchId: branch_id } = shop
  const addProduct = (product_name: string, branch = branch_id) =>
    writeRecords(server.database, business_id, records =>
      records.create('products', { business_id, branch_id: branch, product_name }),
    )
  return { ...server, server, ...shop, address, business_id, branch_id, addProduct }
}

/** A device whose first download is long ago. */
const oldCopy = (): DeviceCopy => ({ ...emptyCopy(), since: '2026-01-01T00:00:00.000' })
/**
 * Sorted, because rows stand in the order of their arrival. Any record with a `product_name`
 * counts, which lets other kinds be marked the same way.
 */
const productsOf = ({ rows }: DeviceCopy) =>
  [...rows.values()].flatMap(row => (row.product_name ? [row.product_name] : [])).sort()

test('a change that began first and was stored last is not skipped', async () => {
  const { database, business_id, branch_id, address, owner, addProduct } = await openShop()
  const copy = oldCopy()
  const socket = await catchUp(address, owner, copy)

  const slow = writeRecords(database, business_id, async records => {
    await records.create('products', { business_id, branch_id, product_name: 'slow' })
    await sleep(300)
  })
  // Gives the slow write time to begin before the quick one.
  await sleep(50)
  await addProduct('quick')
  // The last product must be written after the slow one is stored. Once it has arrived, a missing
  // `slow` has been passed over and is not merely late.
  await slow
  await addProduct('last')
  while (!productsOf(copy).includes('last')) await storeBatch(socket, copy)
  expect(productsOf(copy)).toEqual(['last', 'quick', 'slow'])
})

test('a device that loses its connection again and again ends with everything', async () => {
  const { database, business_id, branch_id, address, owner } = await openShop()
  const copy = oldCopy()
  let isSelling = true
  const selling = (async () => {
    for (let no = 1; no <= 60; no++)
      await writeRecords(database, business_id, async records => {
        const { record } = await records.create('products', { business_id, branch_id, product_name: 'soap' })
        await records.create('sales', { business_id, branch_id, sale_number: `${no}` })
        // Of 60 rounds, 20 delete their product, 20 give it a stock and 20 leave it as it was. The
        // 20 rows with a stock are counted at the end.
        if (no % 3 === 0) await records.delete('products', record)
        if (no % 3 === 1) await records.update('products', record, { stock: no })
      })
    isSelling = false
  })()
  while (isSelling) {
    const socket = await catchUp(address, owner, copy, { batch_size: 7 })
    // The connection is cut after one more batch or 30 ms, whichever comes first, so the breaks
    // fall at varying points of the selling.
    await Promise.race([storeBatch(socket, copy), sleep(30)])
    await socket.close()
  }
  await selling
  // One undisturbed catch-up brings whatever the broken connections left over.
  await (await catchUp(address, owner, copy)).close()

  const stored = await database.query<{ key: string }>(
    `select kind || ':' || id as key from records where business_id = $1 and deleted_at is null`,
    [business_id],
  )
  // Comparing all keys finds both records that were missed and deleted ones that stayed in the
  // copy.
  expect([...copy.rows.keys()].sort()).toEqual(stored.map(row => row.key).sort())
  expect([...copy.rows.values()].filter(row => row.stock)).toHaveLength(20)
})

test('what was written together comes in one batch, whole, with the times that devices compare', async () => {
  const { database, business_id, branch_id, address, owner } = await openShop()
  const copy = oldCopy()
  await (await catchUp(address, owner, copy)).close()
  const sale = await writeRecords(database, business_id, async records => {
    const { record } = await records.create('sales', { business_id, branch_id, local_id: 'a', total: 10 })
    for (let line = 0; line < 5; line++)
      await records.create('sale_items', { business_id, branch_id, sale_id: record.id })
    return record
  })
  const { since, next_cursor_id } = copy
  // Six records share one write but the device asks for two at a time. `readChanges` finds no end
  // between different times among the first two, so it reads again with a limit of 8 and gets all
  // six.
  const socket = await greet(address, owner, { initial_done: true, since, next_cursor_id, batch_size: 2 })
  expect(await socket.next('session_ready')).toMatchObject({ catchup_total: 6 })
  const { rows, live } = await storeBatch(socket, copy)
  // A catch-up batch that holds changes is not yet live, even if nothing follows it; an empty one
  // says so.
  expect(live).toBe(false)
  expect(rows).toHaveLength(6)
  expect(rows[0]).toMatchObject({
    entity: 'sales',
    action: 'create',
    entity_id: sale.id,
    timestamp: sale.updated_at,
  })
  expect(rows[0]?.data).toEqual(sale)
})

test('a device hears of its own branch and of what the whole business shares', async () => {
  const { server, business_id, address, owner, addProduct, database } = await openShop()
  const branch = await owner.call('POST', '/api/v1/branches/branches', { business_id, branch_name: 'Second' })
  const cashier = await hire(server, business_id, branch.body.data.id, 'cashier')
  const copy = oldCopy()
  const socket = await catchUp(address, cashier, copy)

  await addProduct('here', branch.body.data.id)
  await addProduct('elsewhere')
  await writeRecords(database, business_id, async records => {
    const elsewhere = { business_id, branch_id: 1, type: 'Income' }
    // The `product_name` serves as a mark that `productsOf` can find.
    await records.create('transactions', { ...elsewhere, product_name: 'rent' })
    // It lowers what the customer owes in his own branch.
    await records.create('transactions', { ...elsewhere, product_name: 'paid', customer_id: 1 })
    await records.create('customers', { business_id, branch_id: null, product_name: 'shared' })
  })
  // `shared` is written last, so once it is here, `elsewhere` and `rent` would have come too if
  // they were sent at all.
  while (!productsOf(copy).includes('shared')) await storeBatch(socket, copy)
  expect(productsOf(copy)).toEqual(['here', 'paid', 'shared'])

  const wrongBranch = await greet(address, cashier, { initial_done: true, branch_id: 1 })
  expect(await wrongBranch.next('session_ready')).toMatchObject({
    scope: { branch_scoped: true, mismatch: true, branch_id: branch.body.data.id },
  })
})

test('a device that has seen more than a restored database starts anew', async () => {
  const { database, business_id, address, owner, addProduct } = await openShop()
  const answerTo = async ({ since, next_cursor_id }: Partial<DeviceCopy>) => {
    const socket = await greet(address, owner, { initial_done: true, since, next_cursor_id })
    // Whichever message comes first is the answer: a demand to start anew, or a batch.
    return Promise.race([
      socket.next('resync_required').then(({ reason }) => reason),
      socket.next('changes_batch').then(() => 'goes on'),
    ])
  }
  const copy = oldCopy()
  await (await catchUp(address, owner, copy)).close()
  expect(await answerTo(copy)).toBe('goes on')
  expect(await answerTo({})).toBe('position_expired')

  // Plays a restored backup by lowering the counter and all record numbers by one. A device at 9
  // then meets a newest number of 8, which is enough to turn it away.
  await database.query('update change_counters set last_no = last_no - 1 where business_id = $1', [
    business_id,
  ])
  await database.query('update records set change_no = change_no - 1 where business_id = $1', [business_id])
  expect(await answerTo(copy)).toBe('position_expired')
  // The same number is given again, to another change.
  await addProduct('after the backup')
  // Now the numbers agree again, and it is the later time of the change under that number that
  // gives it away.
  expect(await answerTo(copy)).toBe('position_expired')
})

test('long batches travel as a file, which only people of the branch can load', async () => {
  const { address, owner, database, business_id, branch_id } = await openShop()
  // 100,000 letters, above the 64,000 bytes up to which a batch is sent over the socket itself.
  const description = 'long '.repeat(20_000)
  await writeRecords(database, business_id, records =>
    records.create('products', { business_id, branch_id, description }),
  )
  const socket = await greet(address, owner, {
    initial_done: true,
    since: '2026-01-01T00:00:00.000',
    features: ['changes_brotli_http_v1'],
  })
  const file = await socket.next('changes_batch_download')
  const load = ({ token }: Pick<Caller, 'token'>) =>
    fetch(`${address}/api/v3/sync/changes-batches/${file.download_id}`, {
      // As browsers ask over plain http, where they cannot read the stored form.
      headers: { authorization: `Bearer ${token}`, 'accept-encoding': 'gzip, deflate' },
    })
  const answer = await load(owner)
  expect(answer.headers.get('content-encoding')).toBeNull()
  const text = await answer.text()
  // `raw_bytes` is the size before compression, in bytes and not in letters.
  expect(Buffer.byteLength(text)).toBe(file.raw_bytes)
  // The file repeats the watermark and checksum of its announcement, so a device can confirm the
  // batch in the same way whichever road it took.
  expect(JSON.parse(text)).toMatchObject({ type: 'changes_batch', wm: file.wm, checksum: file.checksum })
  expect(text).toContain(description)

  const stranger = await newShop({ ...(await testServer()) })
  expect((await load(stranger.owner)).status).toBe(404)
})
