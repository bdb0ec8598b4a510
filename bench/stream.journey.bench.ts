/*
 * Measures in real pages how long rows take to reach a device. The first test fills a shop, has
 * its till download everything three times, and sets each download against writing the same rows
 * into a bare database in that page. It then compares the start of this till with that of one in
 * an empty shop. The second sells on a till and notes when each bill is stored there and on a
 * phone; the median difference is printed beside that of a bare request.
 */
import { test } from 'vitest'
import type { Device } from '../e2e/support/device'
import { OtherDevice } from '../e2e/support/otherDevice'
import { openShop, signIn } from '../e2e/support/shop'
import { expect } from '../e2e/support/test'
import { localStock, sell, stockProduct } from '../e2e/support/till'
import { compare } from './compare'
import { startDevice, useOwnServer } from './journeys/ownServer'

/**
 * Together with the sales, at four rows each, this makes the 50,000 rows: 10,000 + 4 × 10,000.
 */
const PRODUCTS = 10_000
/** Each with its line, its payment, and what it took from the stock. */
const SALES = 10_000
const ROUNDS = 3

/** A till that belongs to a shop with 50,000 rows. */
async function openFullShop(): Promise<Device> {
  const till = await startDevice()
  const office = await OtherDevice.signIn(await openShop(till))
  const products = await office.addProducts(PRODUCTS)
  // Twenty pushes of 500 sales, one sale for each product. SALES must not exceed PRODUCTS, or the
  // last slices would come out empty.
  for (let sold = 0; sold < SALES; sold += 500)
    await office.push(products.slice(sold, sold + 500).map(id => office.sale(id, 1)))
  return till
}

/** The till loses all its rows and starts again. Gives when it could sell and when it had everything, in ms. */
async function downloadAll({ page }: Device) {
  // A page of the same site on which nothing holds the database.
  await page.goto('/api/v1/health')
  await page.evaluate(
    () =>
      new Promise((resolve, reject) => {
        // An open connection would hold the deletion up, and success would not come until it was
        // closed.
        const deletion = indexedDB.deleteDatabase('TavroAppOfflineDB')
        deletion.onsuccess = resolve
        deletion.onerror = reject
      }),
  )
  await page.goto('/app/')
  return page.evaluate(async () => {
    const heard = (name: string) =>
      new Promise<number>(resolve => addEventListener(name, () => resolve(performance.now()), { once: true }))
    // Both listeners are set before either is awaited. The times count from the start of the
    // page's navigation, so they include loading the app.
    const [ready, complete] = await Promise.all([heard('initialSyncReady'), heard('initialSyncCompleted')])
    return { ready, complete }
  })
}

/** Writes what the till has stored into another database of the same form. Gives the rows and the ms that it took. */
function writeBare({ page }: Device) {
  return page.evaluate(async () => {
    const answer = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result)
        request.onerror = reject
      })
    const names = ['products', 'tables', 'stock_movements']
    const source = await answer(indexedDB.open('TavroAppOfflineDB'))
    const stores = names.map(name => source.transaction(name).objectStore(name))
    // All the reads are requested before the first await, because a transaction with nothing left
    // to do finishes by itself.
    const contents = await Promise.all(stores.map(store => answer<unknown[]>(store.getAll())))
    // Clears what an earlier round left, so that the upgrade below runs again and the puts go into
    // empty stores.
    await answer(indexedDB.deleteDatabase('bare'))
    const opening = indexedDB.open('bare')
    opening.onupgradeneeded = () => {
      for (const { name } of stores) {
        // The transactions of the reads are over by now, and index() throws on a finished one, so
        // the store is opened in a new one.
        const original = source.transaction(name).objectStore(name)
        const copy = opening.result.createObjectStore(name, { keyPath: 'pk' })
        // Every put has to update the indexes as well, so the copy needs them for a fair time.
        for (const index of original.indexNames) copy.createIndex(index, original.index(index).keyPath)
      }
    }
    const bare = await answer(opening)
    // The clock starts after the reading and the creation of the stores, which leaves the puts and
    // their commits.
    const start = performance.now()
    for (const [index, name] of names.entries()) {
      const transaction = bare.transaction(name, 'readwrite')
      for (const row of contents[index] ?? []) transaction.objectStore(name).put(row)
      await new Promise(resolve => transaction.addEventListener('complete', resolve))
    }
    const ms = performance.now() - start
    // Left open, this connection would block the deletion of 'bare' in the next round.
    bare.close()
    source.close()
    return { rows: contents.flat().length, ms }
  })
}

/** Until somebody can do something with it. */
async function startPage({ page }: Device): Promise<void> {
  // Returns as soon as the navigation is committed; the wait for the button decides when the start
  // is over.
  await page.goto('/app/', { waitUntil: 'commit' })
  await page.getByRole('button', { name: 'Open menu' }).waitFor()
}

test('first download, and the starts after it', async () => {
  await useOwnServer()
  const till = await openFullShop()
  // A download of 9,000 ms beside bare writes of 3,000 ms is printed as 3.00.
  for (let round = 1; round <= ROUNDS; round++) {
    const { ready, complete } = await downloadAll(till)
    const { rows, ms } = await writeBare(till)
    console.log(
      `First download of ${rows} rows from the start of the page: ${(complete / ms).toFixed(2)} × bare writes ` +
        `(${Math.round(complete)} ms, ${Math.round(ms)} ms); the till can sell after ${Math.round(ready)} ms`,
    )
  }

  const emptyTill = await startDevice()
  await openShop(emptyTill)
  await compare(
    'Start of a signed-in page to its first screen with these rows stored, against an empty shop',
    { ours: () => startPage(till), bare: () => startPage(emptyTill) },
    10,
  )
})

test('from a commit on one device to the screen of another', async () => {
  await useOwnServer()
  const [till, phone] = [await startDevice(), await startDevice('phone')]
  const shop = await openShop(till)
  await signIn(phone, shop)
  await expect(phone.page.getByText(shop.branch)).toBeVisible()
  const soap = await stockProduct(till.page, 'Soap', 100)
  // Once the phone has this stock, the product has reached it, and the bills below do not wait for
  // that.
  await expect.poll(() => localStock(phone.page, soap)).toBe(100)

  /** When a window first had each bill stored, by its local id. */
  const noteBills = () => {
    // Runs inside the page, so it can use nothing from the test around it. It leaves its record on
    // window, where heardAt finds it.
    const heard: Record<string, number> = {}
    const storage = new BroadcastChannel('TavroAppOfflineDB:stored')
    Object.assign(window, { heardBills: heard, storage })
    storage.onmessage = ({ data: { sales = [] } }) => {
      // The first time stays when a bill is announced again; 'sales:local:abc' is noted as 'abc'.
      // Date.now() is used because performance.now() counts from a different start in each page.
      for (const key of sales) heard[key.replace('sales:local:', '')] ??= Date.now()
    }
  }
  const heardAt = ({ page }: Device, bill: string): Promise<number | undefined> =>
    page.evaluate(id => Reflect.get(window, 'heardBills')[id], bill)
  for (const { page } of [till, phone]) await page.evaluate(noteBills)

  const times: number[] = []
  const requests: number[] = []
  for (let round = 0; round < 20; round++) {
    const bill = await sell(till.page, soap)
    // Polling every 20 ms does not blur the result, since the time was noted in the page when the
    // message came.
    await expect.poll(() => heardAt(phone, bill), { intervals: [20] }).toBeTruthy()
    times.push(Number(await heardAt(phone, bill)) - Number(await heardAt(till, bill)))
    requests.push(
      await till.page.evaluate(async () => {
        const start = performance.now()
        await fetch('/api/v1/health')
        return performance.now() - start
      }),
    )
  }
  // Sorts in place and takes the upper of the two middle values, the eleventh of 20. The count
  // must be even: 21 values would ask for index 10.5 and give 0.
  const middle = (values: number[]) => Math.round(values.sort((a, b) => a - b)[values.length / 2] ?? 0)
  console.log(
    `From a commit to the other screen: ${middle(times)} ms (a bare request: ${middle(requests)} ms)`,
  )
})
