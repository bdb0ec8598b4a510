import { readCents } from '../../../common/money'
import type { Kind, ShopRecord } from '../../../common/records/kinds'
import { mergeCashEntries, movedMs, newEntries } from '../../../common/register/registerCash'
import { extractRegisterNumber } from '../../../common/register/registers'
import { normalizePaymentMethod } from '../../../common/sale/classification'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { RecordWriter } from '../write'
import { cashSince, countedMs, figuresOfClose, isClosed, madeMs } from './closeFigures'
import { findAlike } from './find'
import { findPersonName } from './firstSum'
import { bookMissingTakings, bookRecalledCash, bookUncounted } from './lateTakings'
import { recallAdjustment } from './recalledCash'

async function drawersOf(records: RecordWriter, taken: readonly ShopRecord[]): Promise<ShopRecord[]> {
  const drawers = new Map(taken.map(one => [extractRegisterNumber(one), one]))
  const found: ShopRecord[] = []
  for (const [register_number, { business_id, branch_id }] of drawers)
    found.push(
      ...(await findAlike(records, 'cash_registers', { business_id, branch_id }, { register_number })),
    )
  return found
}

/**
 * The count of a closed or recalled drawer held what comes to light of its cash only now, also by a correction that was
 * `madeAt` a time before it. Gives the closed drawers.
 */
export async function expectLateCash(
  records: RecordWriter,
  taken: readonly ShopRecord[],
  madeAt?: string | null,
): Promise<ShopRecord[]> {
  const closed: ShopRecord[] = []
  const firstMs = madeAt ? getApiDateTimeMs(madeAt) : Math.min(...taken.map(madeMs))
  for (const register of await drawersOf(records, taken)) {
    const isRecounted = register.recalled_at && (madeAt || firstMs <= getApiDateTimeMs(register.recalled_at))
    const recalled = isRecounted ? await recallAdjustment(records, register) : {}
    const latest = { ...register, ...recalled }
    const isCounted = isClosed(register) && !(madeAt && firstMs > countedMs(register))
    const figures = isCounted
      ? await figuresOfClose(records, latest, taken)
      : isClosed(register) && (await cashSince(records, latest))
    const changes = { ...recalled, ...figures }
    const isNews = Object.entries(changes).some(([name, value]) => register[name] !== value)
    const [changed = register] = isNews
      ? await records.updateAll('cash_registers', [{ record: register, changes }])
      : []
    // Also a bill that is put right only now tells what a count before the recall had held.
    const booked = isClosed(register) ? await bookRecalledCash(records, changed) : changed
    if (!isCounted) continue
    closed.push(booked)
    records.postpone(bookUncounted, [register.id])
  }
  return closed
}

/** Deleted, it is in no list any more, and its cash is not looked for: its drawer says for good what there was. */
export async function listDeleted(records: RecordWriter, kind: Kind, entry: ShopRecord, personId: number) {
  if (kind !== 'customer_payments' && kind !== 'expenses') return
  const first = Object(entry.first_sum)
  const { amount, payment_method } = readCents(first.amount) > readCents(entry.amount) ? first : entry
  const deleted = {
    ...{ local_id: `deleted-${entry.id}`, amount, method: payment_method },
    reason: kind === 'expenses' ? entry.category : `Payment of ${entry.customer_name || 'a customer'}`,
    notes: `Deleted by ${await findPersonName(records, personId)}`,
    created_at: entry.deleted_at,
  }
  for (const register of await drawersOf(records, [entry]))
    await records.update('cash_registers', register, {
      deleted_entries: mergeCashEntries(register.deleted_entries, [deleted]),
    })
}

/** Another till may tell only now what it has moved at a drawer that was closed or taken up again meanwhile. */
export async function expectLateMovements(records: RecordWriter, before: ShopRecord, after: ShopRecord) {
  const added = newEntries(before, after)
  if (added.length === 0 || !(isClosed(before) || after.recalled_at)) return
  await expectLateCash(records, [after], new Date(Math.min(...added.map(movedMs))).toISOString())
}

/** Cash was counted, and credit is no money yet. */
const UNBOOKED = ['cash', 'credit_sale']

/**
 * A till without a network sells on into a drawer that is closed elsewhere meanwhile, and bills are corrected later. The
 * close has booked only the takings that its device knew, so what differs from them is booked here.
 */
export async function bookLateTakings(
  records: RecordWriter,
  sales: ShopRecord[],
  { isCorrection = false } = {},
): Promise<void> {
  const booked = sales.filter(sale => !UNBOOKED.includes(normalizePaymentMethod(sale.payment_method)))
  const closed = isCorrection
    ? (await drawersOf(records, booked)).filter(isClosed)
    : await expectLateCash(records, sales)
  const numbers = new Set(booked.map(extractRegisterNumber))
  for (const register of closed)
    if (register.close_postings && numbers.has(extractRegisterNumber(register)))
      await bookMissingTakings(records, register, isCorrection)
}

/** What decides how much of a bill lies in which account. */
const MONEY = ['payment_method', 'total_amount', 'deleted_at', 'cash_register_id'] as const

export async function bookCorrectedTakings(records: RecordWriter, before: ShopRecord, after: ShopRecord) {
  if (MONEY.some(name => before[name] !== after[name]))
    await bookLateTakings(records, [before, after], { isCorrection: true })
}
