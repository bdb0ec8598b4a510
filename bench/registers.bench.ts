/*
 * Compares the summary of an open register with a bare read of the same 2,000 bills from
 * IndexedDB. The database is cleared before the bills are stored and again when the test ends, and
 * the signed-in user is a mocked owner of the same shop.
 */
import { onTestFinished, test, vi } from 'vitest'
import { authService } from '../app/auth/authService'
import { person } from '../app/auth/testing'
import { getSessionSummary } from '../app/data/registers/summary'
import { fill, row, shop } from '../app/storage/commits/testing'
import { openOfflineDB } from '../app/storage/database/connection'
import { answer } from '../app/storage/database/requests'
import { withoutOfflineDB } from '../app/storage/testing'
import { compare } from './compare'

const BILLS = 2_000

test('the summary of a register of 2,000 bills', async () => {
  await withoutOfflineDB()
  onTestFinished(withoutOfflineDB)
  vi.spyOn(authService, 'getUser').mockResolvedValue(person({ ...shop, role: 'owner' }))
  const opened_at = new Date(Date.now() - 3_600_000).toISOString()
  // Every bill bears the very moment the register was opened. Each fourth is paid in two ways,
  // written as JSON text whose parts make up the total: 600 + 400 = 1,000.
  const bill = (id: number) =>
    row('sales', id, {
      ...{ local_id: `sale-${id}`, sale_number: `S${id}`, cash_register_id: 'REG-1', created_at: opened_at },
      ...{ total_amount: 1000, payment_method: id % 4 ? 'cash' : '{"cash":600,"card":400}' },
    })
  await fill({ tables: Array.from({ length: BILLS }, (_, index) => bill(index + 1)) })

  await compare(
    'The summary of 2,000 bills, against reading them bare',
    {
      ours: () => getSessionSummary({ ...shop, register_number: 'REG-1', opened_at }),
      async bare() {
        const store = (await openOfflineDB()).transaction('tables').objectStore('tables')
        // The index key of table and branch alone fetches all the bills, with no regard to
        // register or time.
        await answer(store.index('table_branch').getAll(['sales', shop.branch_id]))
      },
    },
    15,
  )
})
