/*
 * Drives a batch with one ledger cheque through printCheques in a real browser, with a small
 * ledger of its own in place of a server. One flag says whether that ledger holds the cheque as
 * printed, and the desk's account calls flip or read it. The steps build on one another, from a
 * failed handover to a print without a network: they share one desk and its kept storage, so their
 * order matters.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { normalizeChequeBankLayout } from '../../../../common/cheques/layout'
import { keepBatch, readBatch } from '../batch/changeBatch'
import { createDesk } from '../desk'
import { fromTransactions, printGuideCount } from '../kept'
import { handOverPdf } from './handOver'
import { printCheques } from './printCheques'

vi.mock('./handOver', () => ({ handOverPdf: vi.fn(async () => 'opened') }))

/**
 * dispatchEvent gives false once a listener has cancelled the event, so true here means that the
 * page would ask before it unloads.
 */
const isReloadAsked = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))

test('a cheque at the printer waits on no device; it comes back as it was when it was not printed', async () => {
  localStorage.clear()
  fromTransactions.write(1)
  // Three accepted guides keep confirmPrintingGuide silent, so no other dialog stands in front of
  // the question about the cheque.
  printGuideCount.write(3)
  const cheque = {
    key: 'rent',
    amount: '500',
    date: '2026-03-05',
    bankName: 'Hill',
    supplierName: '',
    notes: '',
  }
  let [isPrinted, isHeard] = [false, true]
  let isOvertaken = false
  const mark = (isNowPrinted: boolean) => async () => {
    isPrinted = isNowPrinted
    followLedger()
  }
  const readLedger = () => (isPrinted ? [] : [cheque])
  const desk = createDesk({
    ...{ userId: 1, branchId: 1, isPlatformOwner: false, loadBanks: async () => [] },
    findReady: async () => ({ ready: readLedger(), isHeard }),
    markPrinted: mark(true),
    markUnprinted: async keys => {
      await mark(false)()
      return [...keys]
    },
    isOvertaken: async () => isOvertaken,
  })
  function followLedger() {
    desk.set({ ready: readLedger() })
    keepBatch(desk)
  }
  desk.set({ layouts: [normalizeChequeBankLayout({ id: 1 })] })
  followLedger()
  // The ledger says 500 and 499 is typed but not saved; the print has to save it first, which is
  // why 499.00 is expected below.
  desk.set({ ticked: ['tx-rent'], printAmount: { row: 'tx-rent', value: 499 } })
  const answer = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const isAsked = () => expect.element(page.getByText('Was the cheque printed?')).toBeVisible()

  // The handover fails after the cheque was marked, so the mark must be undone and the typed
  // amount must survive.
  vi.mocked(handOverPdf).mockRejectedValueOnce(new Error('No pop-ups'))
  await printCheques(desk, true)
  expect(readBatch(desk).toPrint).toMatchObject([{ amount: '499.00' }])

  const printing = printCheques(desk, true)
  await isAsked()
  expect(isPrinted).toBe(true)
  // A copy of the job as it stands with its question open, written back further down as what a
  // closed window leaves behind.
  const unanswered = desk.kept.atPrinter.read()
  await userEvent.keyboard('{Escape}')
  // As from another window, which must not wait in silence for this one's answer.
  await printCheques(desk, true)
  expect(isReloadAsked()).toBe(true)
  await answer('Not printed')
  await printing
  expect(isReloadAsked()).toBe(false)
  followLedger()
  expect(readBatch(desk).toPrint).toMatchObject([{ amount: '499.00' }])

  // Another device was first: nothing goes to the printer here.
  isOvertaken = true
  await printCheques(desk, true)
  // One call was rejected and one was answered; the print beside the open question and the
  // overtaken one ended before the handover.
  expect(handOverPdf).toHaveBeenCalledTimes(2)
  isOvertaken = false
  expect(desk.kept.unheard.read()).toEqual([])

  // Without a network it is marked with the answer, and what others did with it is heard later.
  isHeard = false
  // A window was closed before its answer: it is asked for first.
  desk.kept.atPrinter.write(unanswered)
  const printingAlone = printCheques(desk, true)
  await isAsked()
  await answer('Not printed')
  // Both questions have the same title. The unmarked job shows that the old one is settled and the
  // new one is at the printer.
  await expect.poll(() => desk.kept.atPrinter.read()).toMatchObject([{ isMarked: false }])
  await isAsked()
  expect(isPrinted).toBe(false)
  await answer('Printed')
  await printingAlone
  expect(isPrinted).toBe(true)
  expect(desk.kept.unheard.read()).toMatchObject([{ items: [{ transactionKey: 'rent' }] }])
  expect(readBatch(desk).rows).toEqual([])
  expect(handOverPdf).toHaveBeenCalledTimes(3)
})
