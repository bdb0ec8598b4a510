import type { Device } from './support/device'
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
  await expect.poll(() => serverRecords(office.page, 'supplier_bills')).toHaveLength(1)

  office.network.cut()
  const earlierBill = await use(office, 'addBill', fernando, 200)
  const silva = await use(office, 'addSupplier', 'Slva')
  await use(office, 'renameSupplier', silva, 'Silva')
  await use(office, 'addBill', silva, 300)
  for (const bill of [sentBill, earlierBill]) await use(office, 'moveBill', bill, silva)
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
  const supplier_id = suppliers.find(({ local_id }) => local_id === silva)?.id
  await expect
    .poll(() => serverRecords(other.page, 'supplier_bills'), { timeout: 30_000 })
    .toMatchObject([{ supplier_id }, { supplier_id }, { supplier_id }])
})
