/*
 * Recalls one closed register against a fake server, once with no cashier on it and once with
 * cashier 31, and checks what the till holds afterwards. The row is stored locally, the fake route
 * notes the device it is sent and answers with the same register opened, and the assertions read
 * cashier, selected register and device.
 */
import { expect, onTestFinished, test } from 'vitest'
import { fakeServer } from '../../auth/testing'
import { setTillCashierSource } from '../../data/registers/session'
import { openShop } from '../../data/sales/testing'
import { getSelectedCashRegisterNumber } from '../../data/selectedCashier'
import { getOrCreatePosDeviceId } from '../../foundation/device'
import { fill, row } from '../../storage/commits/testing'
import { saveHistoricalRegisterCount } from './registerCounts'

test.each([
  ["no cashier's drawer does not go on in that of the one who signed in last", null, null, true],
  [
    "a cashier's drawer is his, and leaves it to the till at which he sells next",
    31,
    { employee_id: 31 },
    false,
  ],
])('whoever recalls %s', async (_, employee_id, sellsAs, isKeptHere) => {
  await openShop()
  let cashier: { employee_id: number } | null = { employee_id: 31 }
  setTillCashierSource(
    () => cashier,
    () => {
      cashier = null
    },
  )
  // The source outlives a single case, so it is set back to nobody for the next one.
  onTestFinished(() => setTillCashierSource(() => null))
  const closed = row('cash_registers', 5, {
    ...{ register_number: 'REG-5', status: 'closed', cashier_id: 7, employee_id },
    ...{ opened_at: '2026-03-01T04:00:00.000Z', closed_at: '2026-03-01T12:00:00.000Z' },
  })
  await fill({ tables: [closed] })
  // The answer carries neither `pk` nor `table`, which belong to the local row.
  const { pk, table, ...known } = closed
  const recalled = { ...known, status: 'open', closed_at: null, recalled_at: '2026-03-01T13:00:00.000Z' }
  let device: unknown
  fakeServer().routes['cash-registry/5/recall'] = ({ body }) => {
    device = body.opened_device_id
    return { body: { register: recalled } }
  }
  await saveHistoricalRegisterCount(closed, { mode: 'recall', cashCount: 100, note: '' })
  // Without an `employee_id` on the register, `forgetTillCashier` empties the variable above; with
  // 31 the cashier stays.
  expect(cashier).toEqual(sellsAs)
  expect(getSelectedCashRegisterNumber()).toBe('REG-5')
  // For a cashier's drawer `deviceFor` sends null, otherwise this device's own id.
  expect(device).toBe(isKeptHere ? getOrCreatePosDeviceId() : null)
})
