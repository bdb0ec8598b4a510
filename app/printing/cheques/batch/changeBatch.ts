/*
 * Carries out the changes to the batch and puts together the view that the screen and these
 * operations read. The rows are stored in desk.kept.batch, the choice and the open editors sit in
 * the state of the desk, and the source setting in fromTransactions; readBatch merges them afresh
 * at each call. Changes go to the stored rows, where a cheque of the ledger is found only after
 * keepBatch has put it there. Order matters in several places, since readBatch sees just what has
 * been written or set before it runs.
 */
import { useMemo } from 'react'
import { LARGEST_CHEQUE_AMOUNT } from '../../../../common/cheques/amountInWords'
import { type ChequePrintEntry, createChequePrintEntry } from '../../../../common/cheques/cheque'
import { plainText } from '../../../../common/text/cleanText'
import { counted } from '../../../../common/text/counted'
import { addDays, formatSlDateYmd } from '../../../../common/time/time'
import { showToast } from '../../../foundation/events'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { activeLayoutOf, type Desk, useDesk } from '../desk'
import { DATE_PRESETS, datePreset, fromTransactions } from '../kept'
import { type BatchChoice, type BatchView, NO_CHOICE, viewBatch } from './batchView'
import { type ChequeBatchRow, findBankByName, mergeReadyChequesIntoBatch, newRowId, type RowId } from './rows'

export const NOT_EDITING = { editedRow: null, printAmount: null }
export const AMOUNT_TOO_LARGE = 'This amount is too large for a cheque.'

/**
 * An amount exactly at the limit passes, and so does an empty one, which Number reads as 0.
 */
export const isTooLarge = ({ amount }: ChequePrintEntry) => Number(amount) > LARGEST_CHEQUE_AMOUNT

/** The stored batch with the ledger's cheques as they are now, so that none is offered that no longer waits. */
export function readBatch({ account, kept, get }: Desk): BatchView {
  const state = get()
  // Without an account the setting is ignored and the batch holds typed cheques alone.
  const isFromLedger = account !== null && fromTransactions.read() === 1
  // Any other source, or a ready list that is not there yet, ends as an empty list, and the merge
  // then leaves the stored ledger rows out of the view.
  const ready = (isFromLedger && state.ready?.filter(({ key }) => !state.unmarked.includes(key))) || []
  const rows = mergeReadyChequesIntoBatch(kept.batch.read(), ready, state.layouts, state.form)
  return viewBatch(rows, state, isFromLedger)
}

export function useBatch(): BatchView {
  const { desk, ready, unmarked, layouts, suppliers, bank, ticked } = useDesk()
  // These two are read to run the memo again when they change; readBatch fetches the values
  // itself. Whatever else it comes to read must join the list below, or the view goes stale.
  const [stored, source] = [desk.kept.batch.use(), fromTransactions.use()]
  // All that `readBatch` reads, but the form: a cheque takes its switches only once.
  return useMemo(
    () => readBatch(desk),
    [desk, stored, source, ready, unmarked, layouts, suppliers, bank, ticked],
  )
}

export function changeRows({ kept }: Desk, change: (rows: ChequeBatchRow[]) => ChequeBatchRow[]): void {
  kept.batch.write(change(kept.batch.read()))
}

/** Keeps the ledger's cheques with the switches that they came with, and forgets the choice of what has left. */
export function keepBatch(desk: Desk): void {
  const { rows, suppliers, bank, ticked } = readBatch(desk)
  // When typed cheques are the source, the view has no ledger rows, so this write drops them from
  // the store together with their print amounts.
  desk.kept.batch.write([...rows])
  desk.set({ suppliers, bank, ticked: [...ticked] })
}

/**
 * An id that is not stored changes nothing and raises no error.
 */
function changeRow(desk: Desk, id: RowId, changes: Partial<ChequeBatchRow>): void {
  changeRows(desk, rows => rows.map(row => (row.id === id ? { ...row, ...changes } : row)))
}

/** A row that is being edited follows the form. */
export function changeForm(desk: Desk, changes: Partial<ChequePrintEntry>): void {
  const { form, editedRow } = desk.get()
  desk.set({ form: { ...form, ...changes } })
  // The row takes the changed fields at once, so there is no save step at the end. An amount of
  // 750 typed into the form is in the stored row before the field is left.
  if (editedRow !== null) changeRow(desk, editedRow, changes)
}

export function setSource(desk: Desk, isFromLedger: boolean): void {
  // Written first, because keepBatch below reads it back through readBatch to decide which rows
  // stay.
  fromTransactions.write(isFromLedger ? 1 : 0)
  desk.set({ suppliers: [], printAmount: null, isFormOpen: false })
  if (!isFromLedger) keepBatch(desk)
}

/** The row holds by now what was typed. An emptied form does not add the same cheque once more. */
export function finishRow(desk: Desk): void {
  desk.set({ ...NOT_EDITING, form: createChequePrintEntry() })
}

export function addChequeToBatch(desk: Desk): void {
  const { form, ticked } = desk.get()
  // Either of the two is enough, and a payee of blanks counts as none.
  if (!form.payee.trim() && !form.amount) {
    showToast('Enter payee or amount before adding to batch')
    return
  }
  if (isTooLarge(form)) {
    showToast(AMOUNT_TOO_LARGE, { type: 'error' })
    return
  }
  const { id: bankId, name: bankName } = activeLayoutOf(desk.get())
  const id = newRowId()
  // Without fromTransaction the row counts as typed wherever the batch is split.
  changeRows(desk, rows => [...rows, { ...form, id, bankId, bankName, transactionKey: '' }])
  const days = DATE_PRESETS.find(({ value }) => value === datePreset.read())?.days
  // Moves the form on for the next cheque, while the row just stored keeps its day. With a preset
  // of 7 days, a cheque added for 2026-03-05 leaves 2026-03-12 in the form; with no days the date
  // stays.
  const date = days ? addDays(form.date || formatSlDateYmd(), days) : form.date
  // The new row is ticked as well, since one tick anywhere keeps unticked rows from printing. The
  // form is set directly and not by changeForm, which would move the date of a row being edited
  // too.
  desk.set({ ticked: [...ticked, id], form: { ...form, date } })
  showToast('Added to batch list', { type: 'success' })
}

/** The preview turns to the layout of the chosen bank, where it has one. */
export function choose(desk: Desk, choice: BatchChoice): void {
  const { layouts, activeId } = desk.get()
  // The row is needed for its bank name, as an id such as "bank-name:far bank" belongs to no
  // layout. After id and name, a layout whose name is part of the bank's is tried; an empty name
  // is skipped, because every text contains it. With no bank chosen, no row is found and the
  // preview stays.
  const row = readBatch(desk).rows.find(({ bankId }) => bankId === choice.bank)
  const layout =
    row &&
    (layouts.find(({ id }) => id === row.bankId) ??
      findBankByName(layouts, row.bankName) ??
      layouts.find(({ name }) => plainText(name) && plainText(row.bankName).includes(plainText(name))))
  desk.set({ ...choice, activeId: layout?.id ?? activeId })
}

function showLayout(desk: Desk, bankId: string): void {
  // An id made from a bank name matches no layout, and the preview then stays where it is.
  if (desk.get().layouts.some(({ id }) => id === bankId)) desk.set({ activeId: bankId })
}

export function setTicks(desk: Desk, rows: readonly ChequeBatchRow[], isOn: boolean): void {
  const ids = new Set(rows.map(({ id }) => id))
  // Taking the ids out first avoids doubles: with a and c ticked, ticking a and b gives c, a, b.
  // Ticks of rows outside the list survive, even hidden ones.
  const others = desk.get().ticked.filter(id => !ids.has(id))
  // Must come before readBatch, whose toPrint depends on the new ticks.
  desk.set({ ticked: isOn ? [...others, ...ids] : others })
  // The preview shows this cheque. Under the name of another bank, the wrong cheque book would go into the printer.
  const [shown] = readBatch(desk).toPrint
  if (shown?.fromTransaction && !desk.get().isEditingLayout) showLayout(desk, shown.bankId)
}

export function editRow(desk: Desk, row: ChequeBatchRow): void {
  // Leaves the form with the fields of a cheque. A supplierName or notes left in it would pass on
  // to the next cheque added. Marks such as fromTransaction are not taken out, so this suits typed
  // rows, for which BatchRow offers it.
  const { id, bankId, bankName, transactionKey, supplierName, notes, ...form } = row
  desk.set({ editedRow: id, printAmount: null, isFormOpen: true, form })
}

export function deleteRow(desk: Desk, { id }: ChequeBatchRow): void {
  // A cheque of the ledger would come back with the next readBatch for as long as it is ready. A
  // tick left behind does no harm, as viewBatch ignores ids without a row.
  changeRows(desk, rows => rows.filter(row => row.id !== id))
  if (desk.get().editedRow === id) finishRow(desk)
}

export function editBatchRowPrintAmount(desk: Desk, { id, amount, bankId }: ChequeBatchRow): void {
  // An empty amount becomes null and shows an empty field, where Number would make it 0.
  desk.set({ editedRow: null, printAmount: { row: id, value: amount ? Number(amount) : null } })
  showLayout(desk, bankId)
}

/** False when what was typed is no amount. */
export function savePrintAmount(desk: Desk): boolean {
  const { printAmount } = desk.get()
  if (!printAmount) return true
  const { row, value } = printAmount
  if (value === null || value > LARGEST_CHEQUE_AMOUNT) {
    showToast('Enter a valid print amount', { type: 'error' })
    return false
  }
  // The value becomes text with two decimals, 90 turning into "90.00". sourceAmount stays, as the
  // merge compares it with the ledger to tell whether this amount still holds.
  changeRow(desk, row, { amount: value.toFixed(2), printAmountEdited: true })
  desk.set({ printAmount: null })
  showToast('Print amount saved. The transaction was not changed.', { type: 'success' })
  return true
}

export function clearBatch(desk: Desk): void {
  desk.kept.batch.write([])
  desk.set({ ...NOT_EDITING, ...NO_CHOICE, form: createChequePrintEntry() })
  // Comes last: with the ledger as source it stores the waiting cheques anew, with the switches of
  // the fresh form and without earlier print amounts.
  keepBatch(desk)
}

/** As typed cheques: those of the ledger are marked printed by now, and a jammed leaf must be printed again. */
export async function recallHistoryBatch(desk: Desk, items: readonly ChequeBatchRow[] = []): Promise<void> {
  const [first] = items
  if (!first) return showToast('This batch is empty')
  // Ledger rows are not counted, since they outlast the replacement below.
  const typed = desk.kept.batch.read().filter(row => !row.fromTransaction).length
  const question = {
    title: `Replace ${counted(typed, 'cheque')} in the batch list?`,
    text: 'What was typed there and is not printed yet would be lost.',
    confirm: 'Replace',
    danger: true,
  }
  if (typed > 0 && !(await confirmDialog(question))) return
  // New ids let the same batch be recalled twice without two rows sharing one. The amount stays as
  // printed, without its link to the ledger.
  const copies = items.map(({ fromTransaction, sourceAmount, printAmountEdited, ...row }) => ({
    ...row,
    id: newRowId(),
    transactionKey: '',
  }))
  changeRows(desk, rows => [...rows.filter(row => row.fromTransaction), ...copies])
  // Read after the question was answered, so that a change made meanwhile is not overwritten with
  // old values.
  const { form, layouts, activeId } = desk.get()
  desk.set({
    ...NOT_EDITING,
    ...NO_CHOICE,
    activeId: layouts.find(({ id }) => id === first.bankId)?.id ?? activeId,
    form: {
      ...form,
      payee: first.payee || form.payee,
      amount: first.amount || form.amount,
      date: first.date || form.date,
    },
  })
  showToast(`Loaded batch (${items.length})`, { type: 'success' })
}
