import { isDeepStrictEqual } from 'node:util'
import { readCents, sumOf, toRupees } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { countFieldsOf, named } from '../../../common/register/closeFields'
import { linkedAccountId } from '../../../common/register/methodAccounts'
import {
  bookedAfter,
  type CloseFacts,
  floatCents,
  hasAccounts,
  planClose,
  takenCents,
} from '../../../common/register/planClose'
import { type Payee, type Posting, stretchOf, transactionOf } from '../../../common/register/posting'
import { storedCashOf } from '../../../common/register/registerReport'
import { registerFigures } from '../../../common/register/registerSummary'
import { extractRegisterNumber } from '../../../common/register/registers'
import { plainText } from '../../../common/text/cleanText'
import { formatBusinessDateYmd } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import { withPauses } from '../../http/pauses'
import { readZone } from '../../vouchers/store'
import { findRecords, listRecords } from '../read'
import type { NewRow, RecordWriter } from '../write'
import { readBooked, sumsByKey } from './closeEntries'
import { hasItsBills, readTakings } from './closeFigures'
import type { Fields } from './effects'
import { findAlike } from './find'
import { transactions } from './ledger'
import { beforeRecall, expectedAtRecall, recalledWith } from './recalledCash'
import { MOST_METHODS } from './settings'

/** Less than was booked are also those of which some bills that the close has counted are still on their way. */
export async function bookMissingTakings(
  records: RecordWriter,
  register: ShopRecord,
  isCorrection = false,
): Promise<void> {
  const isMissing = ({ key, type }: Posting, hasItsBills: boolean) =>
    key.startsWith('income:') && (isCorrection || hasItsBills || type === 'Income')
  await bookRest(records, register, NOTHING_PAID, isMissing)
}

type Paid = Pick<CloseFacts, 'salaries' | 'supplierPayments'>
const NOTHING_PAID: Paid = { salaries: [], supplierPayments: [] }

/** What a closed drawer turns out to have paid to somebody. */
export async function bookLatePayment(
  records: RecordWriter,
  register: ShopRecord,
  paid: Partial<Paid>,
): Promise<void> {
  await bookRest(records, register, { ...NOTHING_PAID, ...paid }, ({ key }) => key.includes('exp:'))
}

async function bookRest(
  records: RecordWriter,
  register: ShopRecord,
  paid: Paid,
  isMissing: (posting: Posting, hasItsBills: boolean) => boolean,
): Promise<void> {
  const facts = { ...(await readFacts(records, register)), ...paid }
  // The cash was counted by then: as if nothing of it was missing.
  const countedCents = floatCents(register)
  const missing = planClose(facts, countedCents).filter(posting => isMissing(posting, facts.hasItsBills))
  await book(records, facts, missing)
}

/** A till may not have heard yet which account its cash goes to, nor of all that a recalled drawer held. */
export async function bookCountedCash(
  records: RecordWriter,
  open: ShopRecord,
  closed: ShopRecord,
): Promise<ShopRecord> {
  // Only who knows the account of the cash has booked what was paid out of it.
  const bookedOf = ({ close_postings }: ShopRecord) =>
    Object.entries(Object(close_postings)).filter(([key]) => /^(cash|taken|exp):/.test(key))
  const isBooked = !isDeepStrictEqual(bookedOf(open), bookedOf(closed))
  const isCounted = storedCashOf(closed).counted !== null
  const booked =
    isBooked || !isCounted ? undefined : await bookCorrectedCount(records, withoutTakings(closed), closed)
  records.postpone(bookUncounted, [closed.id])
  return bookRecalledCash(records, booked ?? closed)
}

const withoutTakings = (register: ShopRecord): ShopRecord => ({
  ...register,
  ...named(toRupees(floatCents(register)), 'closing_cash', 'expected_balance'),
})

/** A close that nobody counted did not know of all cash. Its account gets the rest, as it does of the cards. */
export async function bookUncounted(records: RecordWriter, registerIds: number[]): Promise<void> {
  const registers = await findRecords(records, 'cash_registers', records.businessIds[0] ?? 0, registerIds)
  for (const register of registers) {
    const { opening, expected, counted } = storedCashOf(register)
    if (!register.closed_uncounted || counted === expected) continue
    const changes = countFieldsOf(expected, expected, opening)
    // Where its device has named no sum it has booked none.
    const before = counted === null ? withoutTakings(register) : register
    await bookCorrectedCount(records, before, await records.update('cash_registers', register, changes))
  }
}

const expectedCentsOf = (register: ShopRecord) => readCents(storedCashOf(register).expected)

const isCash = ({ key }: Pick<Posting, 'key'>) => key.startsWith('cash:')

/** Whoever corrects the count of a closed drawer means what its close has booked of the cash, too. */
export async function bookCorrectedCount(
  records: RecordWriter,
  before: ShopRecord,
  after: ShopRecord,
): Promise<ShopRecord | undefined> {
  const facts = { ...(await readFacts(records, after)), ...NOTHING_PAID }
  const entries = after.recalled_at ? await readBooked(records, after) : []
  const earlier = entries.filter(row => !row.deleted_at && row.register_closed_at !== after.closed_at)
  // What this close itself has taken out of the account it can bring back.
  const register = after.recalled_at ? { ...after, close_postings: sumsByKey(earlier) } : after
  const bookedFor = (counted: ShopRecord) =>
    sumOf(
      planClose(
        { ...facts, register, expectedCents: expectedCentsOf(counted) },
        readCents(counted.closing_cash),
      ).filter(isCash),
      ({ type, cents }) => (type === 'Expense' ? -cents : cents),
    )
  const [was, is] = [bookedFor(before), bookedFor(after)]
  const wasBooked = Object.keys(Object(after.close_postings)).some(key => isCash({ key }))
  // Cash may have got its account only after the close.
  return was <= 0 || wasBooked ? bookCash(records, facts, is - was) : undefined
}

/** The close of a recalled drawer did not know of all that its count at the recall had held. */
export async function bookRecalledCash(records: RecordWriter, register: ShopRecord): Promise<ShopRecord> {
  const closed = beforeRecall(register)
  if (!register.recalled_at || closed.closing_cash === null) return register
  const { recall_unbooked_cash, recall_excess_cash } = recalledWith(
    closed,
    register.recall_counted_cash,
    expectedAtRecall(register),
  )
  const changes = { recall_unbooked_cash, recall_excess_cash }
  const { counted, expected } = storedCashOf(register)
  const takenOf = (one: ShopRecord) => takenCents(one, readCents(counted ?? expected), readCents(expected))
  const cents = takenOf({ ...register, ...changes }) - takenOf(register)
  if (cents === 0) return register
  const facts = { ...(await readFacts(records, register)), ...NOTHING_PAID }
  return (await bookCash(records, facts, cents, changes)) ?? register
}

async function bookCash(records: RecordWriter, facts: StoredFacts, cents: number, changes: Fields = {}) {
  const cash = facts.methods.find(({ method_code }) => method_code === 'cash')
  const accountId = cash ? linkedAccountId(cash) : 0
  if (!cash || !accountId || !facts.register.close_postings || cents === 0) return undefined
  const text = `Total ${cash.method_name} · Corrected`
  const posting = { key: `cash:${accountId}`, method: 'Cash', text, cents: Math.abs(cents) }
  const planned: Posting =
    cents > 0
      ? { ...posting, type: 'Income', toAccountId: accountId }
      : { ...posting, type: 'Expense', fromAccountId: accountId }
  return book(records, facts, [planned], changes)
}

type StoredFacts = CloseFacts & { register: ShopRecord }

async function book(
  records: RecordWriter,
  facts: StoredFacts,
  planned: Posting[],
  more: Fields = {},
): Promise<ShopRecord | undefined> {
  const { register } = facts
  const postings = planned.filter(posting => hasAccounts(posting, facts))
  if (postings.length === 0) return undefined
  const { business_id, branch_id } = register
  const register_closed_at = String(register.closed_at)
  const date = formatBusinessDateYmd(register_closed_at, await readZone(records, business_id))
  const mark = {
    register_number: extractRegisterNumber(register),
    closed_stretch: stretchOf(register),
    register_closed_at,
  }
  const rows = postings.map((posting): NewRow & Fields => ({
    kind: 'transactions',
    business_id,
    branch_id,
    ...transactionOf(posting, date, mark),
    from_account_id: posting.fromAccountId,
    to_account_id: posting.toAccountId,
    ...payeeFields(posting.type, posting.payee),
  }))
  await transactions.create?.(records, rows)
  const changes: Fields = { ...more, close_postings: bookedAfter(register, postings) }
  const [booked] = await records.updateAll('cash_registers', [{ record: register, changes }])
  return booked
}

export function payeeFields(type: unknown, payee?: Payee | null): Fields {
  if (!payee) return {}
  const { id, name } = payee
  return type === 'Salary'
    ? { employee_id: id, employee_name: name, reference: name }
    : { supplier_id: id, supplier_name: name, reference: name }
}

/** Of two with one code the older one has it. */
export function methodsOfClose(methods: readonly ShopRecord[]): CloseFacts['methods'] {
  const codes = new Set<string>()
  return methods.flatMap(method => {
    const method_code = plainText(method.method_code)
    if (codes.has(method_code)) return []
    codes.add(method_code)
    return [{ ...method, method_code, method_name: String(method.method_name ?? '') }]
  })
}

export async function readFacts(
  records: Queries & Partial<Pick<RecordWriter, 'known'>>,
  register: ShopRecord,
) {
  const [sales, methods, accounts] = await Promise.all([
    readTakings(records, 'sales', register, register.booked_from),
    // One that names no branch would have those of all.
    findAlike(records, 'pos_v3_payment_methods', register, {}, `order by id limit ${MOST_METHODS}`),
    listRecords(records, 'accounts', register.business_id),
  ])
  return {
    register,
    expectedCents: expectedCentsOf(register),
    hasItsBills: hasItsBills(register, sales),
    methods: methodsOfClose(methods),
    accountNames: new Map(
      accounts.filter(({ status }) => status === 'active').map(one => [one.id, String(one.account_name)]),
    ),
    takings: (await withPauses(registerFigures(register, { sales }))).paymentMethodsBreakdown,
  }
}
