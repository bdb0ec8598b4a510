/*
 * Runs the comparison of open registers against a fake server and looks at which ones are still
 * open here afterwards. Each test starts with four: two that carry a server id and two that the
 * server never gave one. The confirm route decides which are in doubt, and the records route then
 * tells what became of those with an id.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer } from '../../auth/testing'
import { cashIn } from '../../data/registers/cashMovements'
import { getAllOpenRegisters, getRegisterHistory } from '../../data/registers/currentSession'
import { openShop } from '../../data/sales/testing'
import { fill, row, shop } from '../../storage/commits/testing'
import { confirmCashRegisterWithServer } from './confirmRegisters'

const open = (name: string, minutesAgo = 60) => ({
  ...shop,
  local_id: name,
  register_number: `REG-${name}`,
  status: 'open',
  opened_at: new Date(Date.now() - minutesAgo * 60_000).toISOString(),
})
/**
 * Without an id only the age decides: at 11 minutes a register is past the 10 it may be on its way
 * and is closed, at 9 it stays open.
 */
const unknown = (name: string, minutesAgo: number) => ({
  pk: `cash_register:local:${name}`,
  table: 'cash_registers',
  ...open(name, minutesAgo),
})
const openNames = async () => (await getAllOpenRegisters()).map(({ local_id }) => local_id).sort()

let server: ReturnType<typeof fakeServer>

beforeEach(async () => {
  await openShop()
  server = fakeServer()
  const known = [row('cash_registers', 1, open('closed')), row('cash_registers', 2, open('changed'))]
  await fill({ tables: [...known, unknown('lost', 11), unknown('young', 9)] })
})
afterEach(() => vi.restoreAllMocks())

test('what the server has not open is closed here with its count, unless it may be on its way', async () => {
  // This unsent movement alone keeps the register open, since the server's list lacks it as well.
  await cashIn({ amount: 5, reason: 'Other' }, open('changed'))
  const closed = {
    ...open('closed'),
    id: 1,
    status: 'closed',
    closed_at: new Date().toISOString(),
    closing_cash: 90,
  }
  // Registers are matched by number, so all four here are missing from this list, and the new one
  // is stored.
  server.routes['sync/cash_registers/pos_confirm'] = () => ({
    body: { registers: [{ ...open('new'), id: 3 }] },
  })
  server.routes['sync/records'] = () => ({
    body: { rows: [{ entity: 'cash_registers', entity_id: 1, action: 'update', data: closed }] },
  })
  await confirmCashRegisterWithServer()
  expect(await openNames()).toEqual(['changed', 'new', 'young'])
  expect(await getRegisterHistory()).toContainEqual(expect.objectContaining({ id: 1, closing_cash: 90 }))
})

test('an answer without a list closes nothing', async () => {
  server.routes['sync/cash_registers/pos_confirm'] = () => ({ body: {} })
  await confirmCashRegisterWithServer()
  expect(await openNames()).toEqual(['changed', 'closed', 'lost', 'young'])
})
