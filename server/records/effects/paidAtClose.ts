import { isDeepStrictEqual } from 'node:util'
import { readCents, sumOf, toRupees } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { linkedAccountId } from '../../../common/register/methodAccounts'
import type { DrawerPayment, Payee } from '../../../common/register/posting'
import { countedEntries } from '../../../common/register/registerCash'
import { extractRegisterNumber } from '../../../common/register/registers'
import { normalizePaymentMethod } from '../../../common/sale/classification'
import { firstText, plainText } from '../../../common/text/cleanText'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import { findByLocalIds } from '../localIds'
import { type RecordRow, toRecord } from '../read'
import type { RecordWriter } from '../write'
import { isClosed } from './closeFigures'
import type { Fields } from './effects'
import { findAlike, isOfOtherBranch } from './find'
import { bookCountedCash, bookLatePayment, bookMissingTakings, payeeFields } from './lateTakings'
import { transactions } from './ledger'

/**
 * A close has booked what the drawer paid to staff and suppliers. Whoever corrects or deletes such an expense later, or
 * enters it late, means those rows too: a supplier would count as paid, or be owed what he got.
 */
export const correctPaidAtClose = (records: RecordWriter, before: ShopRecord | null, after: ShopRecord) =>
  correctRows(records, before && paidOf(before), after)

async function correctRows(records: RecordWriter, was: Paid | null, after: ShopRecord): Promise<void> {
  const is = paidOf(after)
  if (isDeepStrictEqual(was, is)) return
  const [register] = await findAlike(records, 'cash_registers', after, {
    register_number: extractRegisterNumber(after),
  })
  const id = String(after.local_id ?? after.id)
  const rows = was ? await rowsOf(records, after) : []
  if (was && rows.length === 0) {
    // Salaries that no account pays are in no book: as a supplier's payment it comes only now.
    if (is?.kind !== was.kind) await correctRows(records, null, after)
    return
  }

  const isSameKind = is?.kind === was?.kind
  const cents = is && isSameKind ? is.cents : 0
  const isOpen = Boolean(register) && !isClosed(Object(register))
  if (!was && isOpen) return
  // A recalled register books by itself what is paid beyond that, and an account may pay no more than its fixed amount.
  const correct = (booked: number) => (isOpen || booked !== was?.cents ? Math.min(cents, booked) : cents)
  const latest = new Map(rows.map(row => [row.id, row]))
  const takenCents = register?.recalled_at ? Math.max(0, cents - goneCents(rows)) : cents
  for (const [types, most] of [
    [['Income'], takenCents],
    [['Salary', 'Payment'], cents],
  ] as const) {
    // Several closes may have booked a part each.
    const booked = rows.filter(({ type }) => types.some(one => one === type))
    let left = Math.min(most, correct(sumOf(booked, ({ amount }) => readCents(amount))))
    for (const [index, record] of booked.entries()) {
      const share = index === booked.length - 1 ? left : Math.min(readCents(record.amount), left)
      left -= share
      const changes = {
        ...(share > 0 ? { amount: toRupees(share) } : { deleted_at: records.time.toISOString() }),
        ...(share > 0 && record.type !== 'Income' && payeeFields(record.type, is?.payee)),
        // The key at their end stays.
        ...(was && is && { notes: renamed(record.notes, was.payee.name, is.payee.name) }),
      }
      const [changed] = await records.updateAll('transactions', [{ record, changes }])
      if (!changed) continue
      await transactions.afterChange?.(records, record, changed)
      latest.set(record.id, changed)
    }
  }
  if (register?.recalled_at) await keepGone(records, register, [rows, [...latest.values()]])
  if (!register?.close_postings) return

  const postings = Object.entries(Object(register.close_postings)).map(([key, rupees]) => [
    key,
    was && key.endsWith(`exp:${id}`) ? toRupees(correct(readCents(rupees))) : rupees,
  ])
  const changes = { close_postings: Object.fromEntries(postings) }
  const [corrected = register] = was
    ? await records.updateAll('cash_registers', [{ record: register, changes }])
    : []
  // An open one books by itself whom it has paid.
  if (is && !isOpen && !(was && isSameKind)) await bookPaid(records, corrected, id, is)
}

/**
 * What a recalled drawer paid to a supplier went out of what its account had already. The count stands: none of it comes
 * back, and no more goes, when another amount or nobody turns out to have been paid.
 */
async function keepGone(
  records: RecordWriter,
  register: ShopRecord,
  [before, after]: [ShopRecord[], ShopRecord[]],
): Promise<void> {
  const payment = before.find(({ type }) => type === 'Payment')
  const cents = goneCents(before) - goneCents(after)
  if (!payment || cents === 0) return
  const { business_id, branch_id, from_account_id } = payment
  const [cash] = await findAlike(records, 'pos_v3_payment_methods', register, { method_code: 'cash' })
  // An extra account pays beside what the drawer lacks.
  if (!cash || linkedAccountId(cash) !== Number(from_account_id)) return
  const row = {
    ...Object.fromEntries(OF_ITS_CLOSE.map(name => [name, payment[name]])),
    ...(cents > 0
      ? { type: 'Expense', from_account_id }
      : { type: 'Income', to_account_id: from_account_id }),
    ...{ amount: toRupees(Math.abs(cents)), supplier_id: null },
  }
  await transactions.create?.(records, [{ kind: 'transactions', business_id, branch_id, ...row }])
}

const OF_ITS_CLOSE = [
  ...['date', 'payment_method', 'status', 'notes', 'cash_register_id', 'register_number'],
  ...['closed_stretch', 'register_closed_at', 'posting_key'],
]

const goneCents = (rows: ShopRecord[]) =>
  sumOf(rows, ({ type, amount, deleted_at }) =>
    deleted_at ? 0 : type === 'Income' ? -readCents(amount) : readCents(amount),
  )

const renamed = (notes: unknown, from: string, to: string) =>
  String(notes ?? '').replace(` · ${from} · exp:`, () => ` · ${to} · exp:`)

async function bookPaid(records: RecordWriter, register: ShopRecord, id: string, paid: Paid): Promise<void> {
  await bookLatePayment(records, register, { [paid.kind]: [paymentOf(id, paid)] })
}

/** Owners hear the name that his id has, whatever the expense says. */
export const paymentOf = (id: string, { cents, payee }: Paid): DrawerPayment => ({
  ...{ id, cents },
  payee: payee.id ? payee : null,
})

/** A till without a network has closed the drawer, and did not know what others had sold into it or paid from it. */
export async function completeClose(
  records: RecordWriter,
  before: ShopRecord,
  after: ShopRecord,
): Promise<void> {
  if (!isClosed(after) || !after.close_postings) return
  const isClosing = !isClosed(before)
  const register = isClosing ? await bookCountedCash(records, before, after) : after
  const [known, paid] = [before, register].map(one => countedEntries(one, 'other_takings'))
  const isPaidLate = !isClosing && !isDeepStrictEqual(known, paid)
  if (isClosing || isPaidLate) await bookMissingTakings(records, register, isPaidLate)
  if (!isClosing) return
  for (const { id, paid } of await readPaid(records, register)) {
    const [latest = register] = await findAlike(records, 'cash_registers', register, {
      register_number: extractRegisterNumber(register),
    })
    if (!(`exp:${id}` in Object(latest.close_postings))) await bookPaid(records, latest, id, paid)
  }
}

/** What a drawer paid to staff and suppliers, oldest first. */
export async function readPaid(queries: Queries, register: ShopRecord) {
  const rows = await queries.query<RecordRow>(
    `select * from expenses
      where business_id = $1 and branch_id = $2 and deleted_at is null and lower(data->>'cash_register_id') = lower($3)
      order by created_at, id`,
    [register.business_id, register.branch_id, extractRegisterNumber(register)],
  )
  const fromMs = getApiDateTimeMs(register.booked_from)
  return rows.flatMap(row => {
    const expense = toRecord<'expenses'>(row)
    const paid = getApiDateTimeMs(expense.created_at) >= fromMs && paidOf(expense)
    return paid ? [{ id: String(expense.local_id ?? expense.id), paid }] : []
  })
}

/** Of one expense: several closes may have booked a part each. All are corrected for each. */
const MOST_ROWS = 20

/** The same of an expense that somebody has corrected, renamed or deleted meanwhile. */
export async function correctBooked(records: RecordWriter, rows: readonly ShopRecord[]): Promise<void> {
  // An account that pays up to its fixed amount has booked a part of some.
  const isInPart = rows.some(({ posting_key, notes }) => /-overflow:\d+$/.test(String(posting_key ?? notes)))
  const looked = new Map<string, number>()
  for (const row of rows) {
    const id = expenseOf(row)
    if (!id || row.deleted_at || !['Salary', 'Payment'].includes(String(row.type))) continue
    looked.set(id, (looked.get(id) ?? 0) + 1)
    if (Number(looked.get(id)) > MOST_ROWS) continue
    const expense = (await findByLocalIds(records, 'expenses', row.business_id, [id])).get(id)
    if (!expense) continue
    const [was, is] = [paidWith(row), paidOf(expense)]
    const cents = isInPart && is ? is.cents : was.cents
    const payee = is?.payee.id === was.payee.id ? is.payee : was.payee
    await correctRows(records, { ...was, cents, payee }, expense)
  }
}

const EXPENSE_KEY = /exp:(\S+)/

/** By its expense a row is found for good, whatever people make of its notes. */
export const expenseOf = ({ posting_key, notes }: Fields) =>
  EXPENSE_KEY.exec(String(posting_key ?? notes ?? ''))?.[1]

/** Only its own drawer has booked an expense, whatever other entries say. */
async function rowsOf(records: RecordWriter, expense: ShopRecord) {
  const drawer = plainText(extractRegisterNumber(expense))
  const rows = await records.query<RecordRow>(
    `select * from transactions
      where business_id = $1 and data->>'closed_stretch' is not null and deleted_at is null
        and substring(coalesce(data->>'posting_key', data->>'notes') from $2) = $3
      order by id limit ${MOST_ROWS}`,
    [expense.business_id, EXPENSE_KEY.source, String(expense.local_id ?? expense.id)],
  )
  return rows
    .map(row => toRecord<'transactions'>(row))
    .filter(
      row => drawer && plainText(extractRegisterNumber(row)) === drawer && !isOfOtherBranch(row, expense),
    )
}

interface Paid {
  kind: 'salaries' | 'supplierPayments'
  cents: number
  payee: Payee
}

const payeeOf = (id: unknown, name: unknown): Payee => ({
  id: isServerId(id) ? Number(id) : null,
  localId: null,
  name: firstText(name),
})

/** What the drawer paid with an expense, and to whom. */
function paidOf(expense: ShopRecord): Paid | null {
  const isCash = normalizePaymentMethod(expense.payment_method) === 'cash'
  const cents = readCents(expense.amount)
  if (!isCash || expense.deleted_at || cents <= 0) return null
  switch (plainText(expense.category)) {
    case 'salary':
      return { kind: 'salaries', cents, payee: payeeOf(expense.employee_id, expense.employee_name) }
    case 'supplier payment':
      return { kind: 'supplierPayments', cents, payee: payeeOf(expense.supplier_id, expense.vendor_name) }
    default:
      return null
  }
}

/** The same of a row that a close has booked. */
function paidWith({ type, amount, ...row }: ShopRecord): Paid {
  const cents = readCents(amount)
  return type === 'Salary'
    ? { kind: 'salaries', cents, payee: payeeOf(row.employee_id, row.employee_name) }
    : { kind: 'supplierPayments', cents, payee: payeeOf(row.supplier_id, row.supplier_name) }
}
