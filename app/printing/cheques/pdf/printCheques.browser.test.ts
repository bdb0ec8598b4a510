import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { normalizeChequeBankLayout } from '../../../../common/cheques/layout'
import { keepBatch, readBatch } from '../batch/changeBatch'
import { createDesk } from '../desk'
import { fromTransactions, printGuideCount } from '../kept'
import { handOverPdf } from './handOver'
import { printCheques } from './printCheques'

vi.mock('./handOver', () => ({ handOverPdf: vi.fn(async () => 'opened') }))

const isReloadAsked = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))

test('a cheque of the ledger whose print was cancelled goes on waiting', async () => {
  localStorage.clear()
  fromTransactions.write(1)
  printGuideCount.write(3)
  const key = 'rent'
  const ready = [{ key, amount: '500', date: '2026-03-05', bankName: 'Hill', supplierName: '', notes: '' }]
  const markPrinted = vi.fn(async () => {})
  const account = { userId: 1, isPlatformOwner: false, loadBanks: async () => [], markPrinted }
  const findReady = vi.fn(async () => ready)
  const desk = createDesk({ ...account, findReady })
  desk.set({ layouts: [normalizeChequeBankLayout({ id: 1 })], ready })
  keepBatch(desk)
  desk.set({ ticked: readBatch(desk).rows.map(({ id }) => id) })

  for (const [answer, marked] of [
    ['Not printed', []],
    ['Printed', [[[key]]]],
  ] as const) {
    const printing = printCheques(desk, true)
    await expect.element(page.getByText('Was the cheque printed?')).toBeVisible()
    await userEvent.keyboard('{Escape}')
    // As from another window, which must not wait in silence for this one's answer.
    await printCheques(desk, true)
    expect(isReloadAsked()).toBe(true)
    // Another device has printed it, too.
    if (answer === 'Printed') findReady.mockResolvedValue([])
    await page.getByRole('button', { name: answer, exact: true }).click()
    if (answer === 'Printed') {
      await expect.element(page.getByText('1 cheque printed twice?')).toBeVisible()
      await page.getByRole('button', { name: 'OK' }).click()
    }
    await printing
    expect(isReloadAsked()).toBe(false)
    expect(markPrinted.mock.calls).toEqual(marked)
    expect(readBatch(desk).rows).toHaveLength(1 - marked.length)
  }
  expect(handOverPdf).toHaveBeenCalledTimes(2)
})
