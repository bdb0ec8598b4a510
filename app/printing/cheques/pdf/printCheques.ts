import { amountToWords } from '../../../../common/cheques/amountInWords'
import { type ChequePrintEntry, createChequePrintEntry } from '../../../../common/cheques/cheque'
import { newLocalId } from '../../../../common/records/ids'
import { counted } from '../../../../common/text/counted'
import { formatSlDateYmd, nowIsoUtc } from '../../../../common/time/time'
import { keepWindowDuring } from '../../../foundation/askBeforeUnload'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { showToast } from '../../../foundation/events'
import { inOneWindow } from '../../../foundation/inOneWindow'
import { lsColon } from '../../../foundation/slot'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { loadChequeImage } from '../banks/leafImage'
import { NO_BANK, totalOf } from '../batch/batchView'
import {
  AMOUNT_TOO_LARGE,
  changeRows,
  isTooLarge,
  NOT_EDITING,
  readBatch,
  savePrintAmount,
} from '../batch/changeBatch'
import { type ChequeBatchRow, isAsInLedger, type ReadyCheque, transactionKeysOf } from '../batch/rows'
import { activeLayoutOf, type Desk } from '../desk'
import { type ChequeHistoryEntry, centerPage, type MarkedCheques, type PrinterJob } from '../kept'
import { renderChequePdf } from './chequePdf'
import { handOverPdf } from './handOver'
import { confirmPrinted, confirmPrintingGuide, confirmSingleBankJob } from './questions'

const TURN = lsColon('cheque-printing')
const LONGEST_HISTORY = 100
// The keys of an object that is written out there.
const PRINTED = Object.keys(createChequePrintEntry()) as (keyof ChequePrintEntry)[]
const MEANWHILE = 'Some of these cheques were printed or changed meanwhile. Check the list and print again.'
const newBatchId = () => `batch_${newLocalId()}`
const FAULT = { type: 'error', duration: 8_000 } as const

/** The chosen rows of the batch, or without a batch the cheque of the form. */
export async function printCheques(desk: Desk, isForPrinter: boolean): Promise<void> {
  if (!keepTypedAmount(desk)) return
  const { rows, isFromLedger } = readBatch(desk)
  // One press too many after the ledger's last cheque must not print a form that nobody sees.
  const isSingle = rows.length === 0 && (!isFromLedger || desk.get().isFormOpen)
  return isSingle ? printSingleCheque(desk, isForPrinter) : printChequeBatch(desk, isForPrinter)
}

/** The preview shows the amount that is being typed, so this one goes on the paper, whether "Save" was pressed or not. */
function keepTypedAmount(desk: Desk): boolean {
  const { printAmount } = desk.get()
  const row = readBatch(desk).rows.find(({ id }) => id === printAmount?.row)
  const isTyped = row && (row.amount ? Number(row.amount) : null) !== printAmount?.value
  return !isTyped || savePrintAmount(desk)
}

async function printSingleCheque(desk: Desk, isForPrinter: boolean): Promise<void> {
  const { form, activeId } = desk.get()
  if (isTooLarge(form)) return showToast(AMOUNT_TOO_LARGE, FAULT)
  if (!(await confirmPrintingGuide())) return
  try {
    const { payee, amount, date } = form
    const layout = await layoutToPrint(desk, activeId)
    const pdf = await renderChequePdf([{ cheque: form, layout }], centerPage.read())
    const fileName = `cheque_${payee.replace(/[^a-zA-Z0-9]/g, '_').slice(0, 20)}_${Date.now()}.pdf`
    const way = await handOverPdf(pdf, fileName, 'Cheque PDF', isForPrinter)
    remember(desk, { bank: layout.name, payee, amount, date, words: amountToWords(amount), source: 'manual' })
    showToast(way === 'opened' ? 'Opened PDF for printing' : 'PDF downloaded', { type: 'success' })
  } catch (error) {
    console.error('[ChequeV2] PDF generation failed', error)
    showToast(`PDF failed: ${errorMessage(error) || 'unknown error'}`, FAULT)
  }
}

async function printChequeBatch(desk: Desk, isForPrinter: boolean): Promise<void> {
  // It may ask there for long whether they were printed, and nobody would stand at the printer when the turn comes.
  if ((await navigator.locks?.query())?.held?.some(({ name }) => name === TURN))
    return showToast(
      'Another window of this device is printing cheques. Answer its question, then print again.',
      FAULT,
    )
  const batch = readBatch(desk)
  const rows = batch.toPrint
  const needsBank = batch.bankGroups.length > 1 && batch.bank === null
  if (rows.length === 0 && !needsBank)
    return showToast(batch.rows.length ? 'No rows selected to print' : 'Batch is empty')
  if (rows.some(isTooLarge)) return showToast(AMOUNT_TOO_LARGE, FAULT)
  if (!(await confirmSingleBankJob(batch)) || !(await confirmPrintingGuide())) return

  async function print() {
    // Those of a window that was closed before its answer.
    await settleUnanswered(desk)
    const layout = await layoutToPrint(desk, rows[0]?.bankId)
    const pdf = await renderChequePdf(
      rows.map(cheque => ({ cheque, layout })),
      centerPage.read(),
    )
    const keys = transactionKeysOf(rows)
    const ledger = keys.length > 0 ? await desk.account?.findReady(keys) : undefined
    if (!isStillWaiting(desk, rows, ledger?.ready)) return showToast(MEANWHILE, FAULT)
    const job: PrinterJob = {
      type: 'batch',
      batchId: newBatchId(),
      bank: layout.name,
      payee: `Batch (${rows.length})`,
      amount: String(totalOf(rows)),
      date: formatSlDateYmd(),
      words: '',
      items: [...rows],
      ...(keys.length > 0 && { source: 'transaction' }),
      // Where no other device hears of it, a mark would only hide that one of them prints the same.
      isMarked: ledger?.isHeard === true,
    }
    let way: 'opened' | 'downloaded'
    try {
      if (keys.length > 0) desk.kept.atPrinter.write([...desk.kept.atPrinter.read(), job])
      if (job.isMarked) {
        await desk.account?.markPrinted(keys, job.batchId)
        if (await desk.account?.isOvertaken(job)) {
          await takeBack(desk, job)
          return showToast(MEANWHILE, FAULT)
        }
      }
      way = await handOverPdf(pdf, `cheque_batch_${Date.now()}.pdf`, 'Cheque Batch PDF', isForPrinter)
    } catch (error) {
      await takeBack(desk, job)
      throw error
    }
    await settle(desk, job, way)
  }

  await inTurn(print)
}

/** Two windows take turns, so that the second finds the cheques of the first marked. */
async function inTurn(work: () => Promise<void>): Promise<void> {
  try {
    await inOneWindow(TURN, () => keepWindowDuring(work()))
  } catch (error) {
    console.error('[ChequeV2] Batch PDF generation failed', error)
    showToast(`Batch PDF failed: ${errorMessage(error) || 'unknown error'}`, FAULT)
  }
}

/** After a crash or a reload nobody has said yet what came out of the printer. */
export const settleLastPrint = (desk: Desk) => inTurn(() => settleUnanswered(desk))

async function settleUnanswered(desk: Desk): Promise<void> {
  for (const job of desk.kept.atPrinter.read()) await settle(desk, job, 'opened')
}

const forget = ({ kept }: Desk, { batchId }: PrinterJob) =>
  kept.atPrinter.write(kept.atPrinter.read().filter(job => job.batchId !== batchId))

async function settle(desk: Desk, job: PrinterJob, way: 'opened' | 'downloaded'): Promise<void> {
  const { isMarked, ...entry } = job
  const rows = job.items
  const [count, keys] = [rows.length, transactionKeysOf(rows)]
  if (way === 'opened' && keys.length > 0 && !(await confirmPrinted(job))) return takeBack(desk, job)
  remember(desk, entry)
  // Once more: somebody may have set it back meanwhile, and the server's answer to this is awaited.
  const isTold = await markPrinted(desk, job)
  if (!isTold) desk.set({ unmarked: [...desk.get().unmarked, ...keys] })
  forget(desk, job)
  changeRows(desk, all => all.filter(row => !rows.some(({ id }) => id === row.id)))
  desk.set({ ...NOT_EDITING, ...NO_BANK })
  // The button now prints the form: one press too many must not write its last cheque again.
  const { form } = desk.get()
  if (rows.some(({ payee, amount }) => payee === form.payee && amount === form.amount))
    desk.set({ form: createChequePrintEntry() })
  showToast(way === 'opened' ? `Opened batch (${count}) for printing` : `Batch PDF downloaded (${count})`, {
    type: 'success',
  })
  if (!isTold)
    await confirmDialog({
      title: 'Printed, but not marked as printed',
      text: 'The ledger could not be changed, so these cheques will be listed again. Do not print them twice: choose "Marked as printed" then.',
      cancel: null,
    })
}

/** They wait again on every device, and here as they were chosen, with the amounts that were typed for the print. */
async function takeBack(desk: Desk, job: PrinterJob): Promise<void> {
  const { items, isMarked, batchId } = job
  if (isMarked) {
    const waiting = (await desk.account?.markUnprinted(transactionKeysOf(items), batchId)) ?? []
    const back = items.filter(row => !row.fromTransaction || waiting.includes(String(row.transactionKey)))
    const ids = back.map(({ id }) => id)
    changeRows(desk, rows => [...back, ...rows.filter(({ id }) => !ids.includes(id))])
    desk.set({ bank: back[0]?.bankId ?? null, ticked: ids })
  }
  forget(desk, job)
}

/** The questions before a print may have stood open for long. */
function isStillWaiting(
  desk: Desk,
  rows: readonly ChequeBatchRow[],
  ready: readonly ReadyCheque[] = [],
): boolean {
  const listed = new Map(readBatch(desk).rows.map(row => [row.id, row]))
  return rows.every(row => {
    const now = listed.get(row.id)
    if (!now || PRINTED.some(name => now[name] !== row[name])) return false
    return !row.fromTransaction || ready.some(cheque => isAsInLedger(row, cheque))
  })
}

/** A bank that has no layout prints with the one that is shown. */
async function layoutToPrint(desk: Desk, bankId: string | undefined) {
  const find = () => desk.get().layouts.find(({ id }) => id === bankId) ?? activeLayoutOf(desk.get())
  if (find().image_in_pdf) await loadChequeImage(desk, find().id)
  return find()
}

function remember({ kept }: Desk, entry: Omit<ChequeHistoryEntry, 'id' | 'ts'>): void {
  kept.history.write(
    [{ ...entry, id: Date.now(), ts: nowIsoUtc() }, ...kept.history.read()].slice(0, LONGEST_HISTORY),
  )
}

async function markPrinted(desk: Desk, { items, batchId }: MarkedCheques): Promise<boolean> {
  const keys = transactionKeysOf(items)
  if (keys.length === 0) return true
  try {
    await desk.account?.markPrinted(keys, batchId)
    desk.kept.unheard.write([...desk.kept.unheard.read(), { items, batchId }])
    // Until the ledger is read again they would stand in the list as if nothing had been printed.
    desk.set({ ready: desk.get().ready?.filter(({ key }) => !keys.includes(key)) ?? null })
    return true
  } catch (error) {
    console.error('[ChequeV2] Failed to mark cheque printed', error)
    return false
  }
}

/** For cheques that were written by hand. */
export async function markSelectedChequesPrinted(desk: Desk): Promise<void> {
  const items = readBatch(desk).toPrint
  const keys = transactionKeysOf(items)
  if (keys.length === 0) return showToast('Tick the cheques that are printed already')
  const cheques = counted(keys.length, 'cheque')
  const text = 'They leave this list on every device. Amounts are not changed.'
  if (!(await confirmDialog({ title: `Mark ${cheques} as printed?`, text, confirm: 'Mark as printed' })))
    return
  if (!(await markPrinted(desk, { items, batchId: newBatchId() })))
    return showToast('Nothing was marked. Please try again.', FAULT)
  desk.set(NO_BANK)
  showToast(`${cheques} marked as printed`, { type: 'success' })
}
