/*
 * Tests that changes made on one device reach the others through the server: after time offline,
 * after an interrupted first download, after the server was killed, and across branches. The
 * expectations poll what the receiving device holds locally, through localStock or by reading its
 * IndexedDB with stored, so they pass when the data has arrived and not merely when it was sent.
 * The test that kills a server starts one of its own and points the environment at it for that
 * time.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Device } from './support/device'
import { OtherDevice } from './support/otherDevice'
import { startServer } from './support/server'
import { addBranch, goToBranch, openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { localStock, sell, stockProduct } from './support/till'

/** Whole downloads and restarts of the server take long on a busy machine. */
const PATIENCE = { timeout: 60_000 }
// The test with the interrupted download polls three times with PATIENCE, up to 180 seconds
// together, which has to fit into this limit.
test.describe.configure({ timeout: 200_000 })

type Row = Record<string, unknown>

/** What the device has stored of a kind. */
function stored(device: Device, store: 'products' | 'tables', table: string): Promise<Row[]> {
  // This function runs inside the page, where nothing of this module exists. It therefore gets
  // store and table as an argument and defines its own helper.
  const read = async ({ store, table }: { store: string; table: string }) => {
    const answer = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result)
        request.onerror = reject
      })
    // Without a version number the database opens at the version it has, so reading it triggers no
    // upgrade.
    const database = await answer(indexedDB.open('TavroAppOfflineDB'))
    const rows: Row[] = await answer(database.transaction(store).objectStore(store).getAll())
    // A connection left open could block a later upgrade or deletion of the database by the app.
    database.close()
    // One object store can hold the rows of several tables, told apart by their table field.
    return rows.filter(row => row.table === table)
  }
  return device.page.evaluate(read, { store, table })
}

test('what one device sells is gone on the other, also after it was away', async ({ newDevice }) => {
  const [till, phone] = await Promise.all([newDevice(), newDevice('phone')])
  const shop = await openShop(till)
  await signIn(phone, shop)
  await expect(phone.page.getByText(shop.branch)).toBeVisible()
  const soap = await stockProduct(till.page, 'Soap', 10)
  await expect.poll(() => localStock(phone.page, soap)).toBe(10)

  await sell(till.page, soap, 3)
  await expect.poll(() => localStock(phone.page, soap)).toBe(7)

  await phone.goOffline()
  await sell(till.page, soap, 2)
  await sell(phone.page, soap, 1)
  await phone.goOnline()
  // Both start from 7. Offline the till sells 2 and the phone 1, so each knows only its own sale
  // until they meet at 7 − 2 − 1 = 4. A device that overwrote the other's stock would end at 5 or
  // 6.
  for (const { page } of [till, phone]) await expect.poll(() => localStock(page, soap)).toBe(4)
})

test('a new device can sell after the first stage, and an interruption costs no second download', async ({
  newDevice,
}) => {
  const till = await newDevice()
  const shop = await openShop(till)
  const office = await OtherDevice.signIn(shop)
  const ids = await office.addProducts(3_000)
  const sales = Array.from({ length: 200 }, (_, index) => office.sale(ids[index], 2))
  await office.push(sales)

  const phone = await newDevice('phone')
  const downloads: string[] = []
  let isRestHeld = true
  await phone.page.route('**/api/v3/sync/initial-batches/*', async route => {
    // The address is noted before the comparison, so the first request always equals downloads[0]
    // and passes. Other addresses are aborted while the rest is held.
    downloads.push(route.request().url())
    if (isRestHeld && route.request().url() !== downloads[0]) await route.abort()
    else await route.continue()
  })
  await signIn(phone, shop)
  await expect(phone.page.getByText(shop.branch)).toBeVisible()
  const count = async (store: 'products' | 'tables', table: string) =>
    (await stored(phone, store, table)).length
  await expect.poll(() => count('products', 'products'), PATIENCE).toBe(3_000)
  // Read once without polling: with the products complete and the later batches held back, no sale
  // may be there yet.
  expect(await count('tables', 'sales')).toBe(0)

  phone.network.cut()
  await phone.page.reload()
  phone.network.restore()
  isRestHeld = false
  // splice empties the same array that the route keeps filling. What it holds at the end was
  // requested after this point, and the first stage must not be among it.
  const [firstStage] = downloads.splice(0)
  await expect.poll(() => count('tables', 'sales'), PATIENCE).toBe(200)
  // A product added after the download shows that the device also receives new changes: 3,000 + 1.
  await office.addProducts(1, 'Rice')
  await expect.poll(() => count('products', 'products'), PATIENCE).toBe(3_001)
  expect(downloads).not.toContain(firstStage)
})

test('the changes go on after the server was killed', async ({ newDevice }) => {
  const folder = await mkdtemp(join(tmpdir(), 'tavro-stream-'))
  // Copied before the two variables below are replaced, and written back in the finally block for
  // the tests that follow in this process.
  const shared = { ...process.env }
  let server = await startServer(folder)
  // The restarted server must listen on the same port, because the open pages keep calling the old
  // address. It also gets the same folder.
  const PORT = String(server.port)
  Object.assign(process.env, { E2E_SERVER_PORT: PORT, E2E_SERVER_OUTPUT: join(folder, 'output') })
  try {
    const [till, phone] = await Promise.all([newDevice(), newDevice('phone')])
    const shop = await openShop(till)
    const soap = await stockProduct(till.page, 'Soap', 10)
    await signIn(phone, shop)
    await expect(phone.page.getByText(shop.branch)).toBeVisible()
    await expect.poll(() => localStock(phone.page, soap)).toBe(10)

    // SIGKILL can't be caught, so the server has no chance to finish or save anything. Waiting for
    // its end frees the port for the next start.
    server.process.kill('SIGKILL')
    await server.ended
    // Sold while no server is running. The phone can reach 10 − 3 = 7 only once both devices have
    // found the new one.
    await sell(till.page, soap, 3)
    server = await startServer(folder, { PORT })
    await expect.poll(() => localStock(phone.page, soap), PATIENCE).toBe(7)
  } finally {
    Object.assign(process.env, shared)
    await server.stop()
    await rm(folder, { recursive: true, force: true })
  }
})

test('a device follows the branch that it works in, and has its data when it goes there', async ({
  newDevice,
}) => {
  const [till, phone] = await Promise.all([newDevice(), newDevice('phone')])
  const shop = await openShop(till)
  await addBranch(till, 'Galle')
  await signIn(phone, shop)

  // Sorted because the rows come in the order of their keys, not of their names.
  const names = async (device: Device) =>
    (await stored(device, 'products', 'products')).map(row => row.product_name).sort()

  await stockProduct(till.page, 'Soap', 10)
  await goToBranch(till, shop.branch, 'Galle')
  // The services that add the product read the session when a page opens.
  await till.page.reload()
  await expect(till.page.getByRole('banner').getByRole('button', { name: 'Galle' })).toBeVisible()
  await stockProduct(till.page, 'Tea', 5)
  await expect.poll(() => names(phone), PATIENCE).toEqual(['Soap'])
  await goToBranch(phone, shop.branch, 'Galle')
  // Tea arrives with the change of branch, and Soap from the former branch stays stored beside it.
  await expect.poll(() => names(phone), PATIENCE).toEqual(['Soap', 'Tea'])
})
