/*
 * Writes a sale paid with a voucher into the local database and reads it back through `loadRows`,
 * to see that the voucher code comes out masked.
 */
import { afterEach, expect, test } from 'vitest'
import type { SessionUser } from '../../../auth/types'
import { writeTogether } from '../../../storage/database/writeTogether'
import { withoutOfflineDB } from '../../../storage/testing'
import { loadRows } from './contents'

afterEach(withoutOfflineDB)

test('nobody reads here what pays a bill', async () => {
  const sale = { pk: 'sales:7', table: 'sales', entity: 'sales', server_id: 7, branch_id: 1 }
  const sold = { ...sale, total_amount: 5000, gift_voucher_sales: [{ code: 'GV-HSK2-3Y9E-26WW' }] }
  await writeTogether(['tables'], tx => tx.put('tables', sold))
  // Nothing else is asked of him.
  const { rows } = await loadRows(
    { type: 'table', name: 'sales' },
    { id: 1, branch_id: 1 } as SessionUser,
    10,
  )
  // The amount has to come through unchanged, which shows that only the code is masked and not the
  // whole row.
  expect(rows).toMatchObject([{ total_amount: 5000, gift_voucher_sales: [{ code: 'GV-XXXX-XXXX-26WW' }] }])
})
