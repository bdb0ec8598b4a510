import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createChequePrintEntry } from '../../../common/cheques/cheque'
import { person, shop, signIn } from '../../auth/testing'
import {
  findReadyCheques,
  markChequesPrinted,
  markChequesUnprinted,
  readMarkedCheques,
} from '../../data/ledger/ownCheques'
import { emitAppEvent } from '../../foundation/events'
import { contents, fill, row } from '../../storage/commits/testing'
import { clearStore, withoutOfflineDB } from '../../storage/testing'
import { applyServerRows } from '../../sync/apply/applyServerRows'
import { followPrintedCheques } from './afterPrint'
import { keptOnDevice } from './kept'

const cheque = {
  type: 'Payment',
  payment_method: 'Check',
  status: 'Pending',
  date: '2026-03-05',
  amount: 500,
}
/** What comes from the server when it has this device's mark, by the cheque's local id. */
const answers = {
  alone: { cheque_print_batch: 'own' },
  twice: { cheque_print_batch: 'other own' },
  corrected: { cheque_print_batch: 'own', amount: 900 },
  deleted: { cheque_print_batch: null, deleted_at: '2026-03-02T09:30:00.000Z' },
}
const keys = Object.keys(answers)

test('whoever printed cheques is told on any page, once their marks have arrived, what others did with the same', async () => {
  await withoutOfflineDB()
  localStorage.clear()
  signIn()
  const waiting = { ...cheque, cheque_print_status: 'ready_to_print' }
  await fill({ tables: keys.map((local_id, id) => row('transactions', id + 1, { ...waiting, local_id })) })
  await markChequesPrinted(keys, 'own')
  const printed = { ...createChequePrintEntry(), bankId: '1', bankName: 'Hill', date: cheque.date }
  const items = keys.map(transactionKey => ({
    ...{ ...printed, id: `tx-${transactionKey}`, transactionKey, fromTransaction: true },
    ...{ amount: '500.00', sourceAmount: '500' },
  }))
  const { unheard } = keptOnDevice(7, shop.branch_id)
  unheard.write([{ items, batchId: 'own' }])
  onTestFinished(followPrintedCheques(person(shop)))

  const hear = async (fields: (key: keyof typeof answers) => object) => {
    const rows = (Object.keys(answers) as (keyof typeof answers)[]).map((local_id, index) => ({
      ...{ entity: 'transactions', entity_id: index + 1, action: 'update', timestamp: cheque.date },
      data: {
        ...shop,
        ...cheque,
        id: index + 1,
        local_id,
        cheque_print_status: 'printed',
        ...fields(local_id),
      },
    }))
    await applyServerRows(rows, { road: 'server' })
    emitAppEvent('syncCompleted', { lastSync: cheque.date, lastPullAt: cheque.date })
  }
  // Another device's mark comes while this one's still waits for the line.
  await hear(() => ({ cheque_print_batch: 'other' }))
  expect(await readMarkedCheques(keys)).toBeNull()
  await clearStore('outbox')
  await hear(key => answers[key])
  const isTold = (title: string) =>
    expect.element(page.getByRole('alertdialog', { name: title })).toBeVisible()
  await isTold('1 cheque printed twice?')
  // Of a scanner: it is told again when the application starts anew.
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  onTestFinished(followPrintedCheques(person(shop)))
  await isTold('1 cheque printed twice?')
  await page.getByRole('button', { name: 'Checked' }).click()
  await isTold('2 printed cheques not as in the ledger')
  await page.getByRole('button', { name: 'Checked' }).click()
  await expect.poll(() => unheard.read()).toEqual([])

  // What another device has printed too does not wait again, but the server hears of it.
  expect(await markChequesUnprinted(['alone', 'twice'], 'own')).toEqual(['alone'])
  expect(await findReadyCheques(keys)).toMatchObject([{ local_id: 'alone' }])
  expect((await contents()).outbox).toHaveLength(2)
})
