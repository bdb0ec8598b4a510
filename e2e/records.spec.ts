/*
 * Changes suppliers and their bills on one device and watches what the server and a second device
 * make of it. The changes go through services called inside the page, and the lists are polled
 * because sending and fetching run in the background. The first test is about records that refer
 * to each other while offline, the second about changes that are turned down.
 */
import type { Device } from './support/device'
import { OtherDevice } from './support/otherDevice'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { serverRecords, useService } from './support/till'

const RECORDS = { file: 'e2e/inPage/records.ts', name: 'recordServices' }
const use = ({ page }: Device, service: string, ...given: unknown[]) =>
  useService<unknown>(page, RECORDS, service, ...given)

test('a supplier who is made, renamed and billed offline arrives once, with his bills', async ({
  newDevice,
}) => {
  const [office, other] = [await newDevice(), await newDevice()]
  await signIn(other, await openShop(office))
  const fernando = await use(office, 'addSupplier', 'Fernando')
  const sentBill = await use(office, 'addBill', fernando, 100)
  // The bill must be on the server before the cut, as the test needs one that was sent and one
  // that was not.
  await expect.poll(() => serverRecords(office.page, 'supplier_bills')).toHaveLength(1)

  office.network.cut()
  const earlierBill = await use(office, 'addBill', fernando, 200)
  const silva = await use(office, 'addSupplier', 'Slva')
  await use(office, 'renameSupplier', silva, 'Silva')
  await use(office, 'addBill', silva, 300)
  // Both bills move to a supplier whom the server has not seen yet, so his record has to be
  // settled before theirs.
  for (const bill of [sentBill, earlierBill]) await use(office, 'moveBill', bill, silva)
  // Set before the network returns, so that the answer to the first exchange after the cut is
  // lost.
  office.network.loseNextAnswer()
  office.network.restore()

  for (const device of [office, other]) {
    await expect
      .poll(() => use(device, 'suppliers'), { timeout: 40_000 })
      .toEqual([
        { key: fernando, name: 'Fernando', isSent: true, bills: [] },
        { key: silva, name: 'Silva', isSent: true, bills: [100, 200, 300] },
      ])
  }
  const suppliers = await serverRecords(other.page, 'suppliers')
  expect(suppliers).toHaveLength(2)
  // Bills on the server must carry the server's id of the supplier, not the local key under which
  // they were made offline.
  const supplier_id = suppliers.find(({ local_id }) => local_id === silva)?.id
  await expect
    .poll(() => serverRecords(other.page, 'supplier_bills'), { timeout: 30_000 })
    .toMatchObject([{ supplier_id }, { supplier_id }, { supplier_id }])
})

test('what the server refuses is undone, and what is cleared before it arrived was on no other device', async ({
  newDevice,
}) => {
  test.slow()
  const [office, till] = [await newDevice(), await newDevice()]
  const shop = await openShop(office)
  await signIn(till, await (await OtherDevice.signIn(shop)).hire(shop, ['suppliers.edit']))
  const fernando = await use(office, 'addSupplier', 'Fernando')
  // The list must match in length and order too, so a name left over fails the check.
  const has = (device: Device, ...names: string[]) =>
    expect
      .poll(() => use(device, 'suppliers'), { timeout: 30_000 })
      .toMatchObject(names.map(name => ({ name })))
  await expect.poll(() => serverRecords(office.page, 'suppliers')).toHaveLength(1)
  await till.page.getByRole('button', { name: 'Open Suppliers' }).click()
  await has(till, 'Fernando')

  await use(till, 'renameSupplier', fernando, 'Mine')
  await expect(till.page.getByRole('button', { name: /0 pending, 1 failed/ })).toBeVisible({
    timeout: 30_000,
  })
  // A refused change is taken back on the device without anybody clearing it.
  await has(till, 'Fernando')

  // The server fails to store them.
  await office.page.context().route('**/sync/push', route => {
    const changes: object[] = route.request().postDataJSON().changes
    return route.fulfill({
      json: { errors: changes.map(one => ({ ...one, error: 'Failed', is_fault: true })) },
    })
  })
  await use(office, 'renameSupplier', fernando, 'Perera')
  await use(office, 'addSupplier', 'Silva')
  // Unlike a refusal, a fault of the server leaves the changes standing on the device that made
  // them.
  await has(office, 'Perera', 'Silva')
  await has(till, 'Fernando')
  await office.page.getByRole('button', { name: /0 pending, 2 failed/ }).click({ timeout: 30_000 })
  await office.page.getByRole('button', { name: 'Clear Failed' }).click()
  await office.page.getByRole('button', { name: 'Yes' }).click()
  // Clearing takes back the rename and removes the new supplier on the office, while the till has
  // had the old list throughout.
  for (const device of [office, till]) await has(device, 'Fernando')
})
