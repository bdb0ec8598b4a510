import { sidesOfTransaction } from '../../../common/ledger/accountBalance'
import { readCents, sumOf, toRupees } from '../../../common/money'
import type { CountChange } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import { linkedAccountId, parseExtraLedgerAccounts } from '../../../common/register/methodAccounts'
import type { CloseFacts } from '../../../common/register/planClose'
import { storedCashOf } from '../../../common/register/registerReport'
import { isFullRole } from '../../../common/staff/permissions'
import { readStoredList } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import { findMemberById } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import { factsOfClose, plannedBy } from '../../records/effects/bookedByClose'
import { readBooked } from '../../records/effects/closeEntries'
import { DAY_MS, isClosed, isUncounted } from '../../records/effects/closeFigures'
import { methodsOfClose } from '../../records/effects/lateTakings'
import { type FormerTerms, MOST_METHODS } from '../../records/effects/settings'
import { type RecordRow, toRecord, toRecords } from '../../records/read'
import { isWithin, type Span, type Stray, type Strays } from './strays'

/** A till may not have heard for so long that its takings go elsewhere. */
const UNHEARD_MS = 7 * DAY_MS
/** Somebody may add thousands of ways to pay and delete them again, so that no evening comes to its end. */
const MOST_CHANGES = 20

/**
 * The ways to pay as they were when a drawer was closed, before that as far as its till may have gone by them, and since: what
 * comes late is booked by those of its own time. By the order of arrival: the time of a close is the word of a device.
 */
async function termsOf(queries: Queries, drawer: ShopRecord) {
  const { business_id, branch_id, opened_at } = drawer
  const closedNo = Number(drawer.closed_no)
  const rows = await queries.query<RecordRow & { created_no: number }>(
    `select * from pos_v3_payment_methods
      where business_id = $1 and ($2::bigint is null or branch_id = $2)
      order by deleted_at is not null, id limit ${MOST_METHODS * 5}`,
    [business_id, branch_id],
  )
  const createdNo = new Map(rows.map(({ id, created_no }) => [id, created_no]))
  const methods = await toRecords<'pos_v3_payment_methods'>(rows)
  const formerOf = (method: ShopRecord) => readStoredList<FormerTerms>(method.former_terms)
  const termsAt = (method: ShopRecord, changeNo: number) =>
    formerOf(method).find(({ no }) => no > changeNo) ?? { made_by: method.terms_by }
  const changes = methods.flatMap(formerOf)
  const staff = new Set<unknown>()
  for (const id of new Set(
    [...changes, ...methods.map(one => termsAt(one, Infinity))].map(one => one.made_by),
  ))
    if (id && !isFullRole((await findMemberById(queries, Number(id), business_id))?.role)) staff.add(id)
  const methodsAt = (changeNo: number) =>
    methods
      .filter(({ id }) => Number(createdNo.get(id)) <= changeNo)
      .map((one): ShopRecord => {
        const then = termsAt(one, changeNo)
        // Staff may link one to another account for a moment.
        return { ...one, ...(staff.has(then.made_by) ? termsAt(one, closedNo) : then) }
      })
      .filter(({ deleted_at }) => !deleted_at)
  const fromMs = getApiDateTimeMs(opened_at) - UNHEARD_MS
  const unheard = changes.filter(({ no, until }) => no <= closedNo && getApiDateTimeMs(until) > fromMs)
  const since = changes.filter(({ no }) => no > closedNo)
  return {
    atClose: methodsAt(closedNo),
    unheard: unheard.slice(-MOST_CHANGES).map(({ no }) => methodsAt(no - 1)),
    since: since.slice(-MOST_CHANGES).map(({ no }) => methodsAt(no)),
  }
}

/** What people have made of an entry since was told by itself. */
function asBooked({ amount, first_sum, booked_as, ...others }: ShopRecord): ShopRecord[] {
  const row: ShopRecord = { ...others, ...Object(booked_as) }
  const sums = [amount, Object(first_sum).amount ?? amount].map(readCents)
  const isBack = row.type === 'Expense'
  if (row.deleted_at && (isBack || !row.deleted_by)) return []
  const [least, most] = [Math.min(...sums), Math.max(...sums)].map(toRupees)
  return [{ ...row, amount: isBack ? least : most, taken_out: least }]
}

type Moved = ReadonlyMap<string, number>

const centsOf = (moved: Moved, names: Iterable<string> = moved.keys()) =>
  sumOf([...names], name => moved.get(name) ?? 0)

/** What the entries of a close have brought into each account, and to somebody for each expense. */
function movedBy(rows: readonly Record<string, unknown>[]): Moved {
  const moved = new Map<string, number>()
  const add = (name: unknown, cents: number) =>
    name && moved.set(String(name), centsOf(moved, [String(name)]) + cents)
  for (const { type, posting_key, amount, taken_out = amount, ...row } of rows) {
    const [from, to] = sidesOfTransaction({ ...row, amount, status: 'completed' })
    add(from.id, -readCents(taken_out))
    add(to.id, to.cents)
    if (type === 'Salary' || type === 'Payment') add(posting_key, to.cents)
  }
  return moved
}

/** What should have come into an account by a close, or gone to somebody out of it, and has not. */
const missingCents = (is: Moved, should: Moved) =>
  sumOf([...new Set([...is.keys(), ...should.keys()])], name =>
    Math.max(0, centsOf(should, [name]) - centsOf(is, [name])),
  )

/** Some of it was booked by one plan and some by another. */
function isBetween(is: Moved, one: Moved, other: Moved): boolean {
  const names = [...new Set([...is.keys(), ...one.keys(), ...other.keys()])]
  const least = (some: string[]) => Math.min(centsOf(one, some), centsOf(other, some))
  return [names, ...names.map(name => [name])].every(some => centsOf(is, some) >= least(some))
}

type Entry = Readonly<Record<string, unknown>>
const isCash = ({ posting_key }: Entry) => String(posting_key).startsWith('cash:')
/** What a supplier gets of the takings, their account has to get first. */
const isForSupplier = ({ posting_key, type }: Entry) =>
  type !== 'Salary' && /^(taken:)?exp:/.test(String(posting_key))

const accountsOf = (method: ShopRecord) => [
  linkedAccountId(method),
  ...parseExtraLedgerAccounts(method).map(one => one.ledger_account_id),
]

/** How much the ledger lacks of one close of a drawer, which may have been taken up again since. */
async function findMissing(
  queries: Queries,
  closed: ShopRecord,
  entries: readonly ShopRecord[],
  isLast: boolean,
): Promise<number> {
  const { atClose, unheard, since } = await termsOf(queries, closed)
  const accounts = new Set([atClose, ...unheard].flat().flatMap(accountsOf))
  const isOfThis = (row: ShopRecord) => row.register_closed_at === closed.closed_at
  const booked = entries.filter(isOfThis)
  const isIn = ({ type, to_account_id }: Entry) => type !== 'Income' || accounts.has(Number(to_account_id))
  const earlier = entries.filter(row => !isOfThis(row) && isIn(row))
  const known = await factsOfClose(queries, closed, earlier)
  // No close finds an account that was taken off the lists while its drawer was open.
  const changed = await queries.query<{ id: number; name: string }>(
    `select id, data->>'account_name' as name from accounts where business_id = $1 and updated_at > $2`,
    [closed.business_id, new Date(getApiDateTimeMs(closed.opened_at))],
  )
  const accountNames = new Map([...known.accountNames, ...changed.map(({ id, name }) => [id, name] as const)])
  const { counted, expected } = storedCashOf(closed)
  // A close that names no sum says that all is there.
  const countedCents = readCents(isUncounted(closed) ? expected : counted)
  const factsBy = (methods: ShopRecord[], names: CloseFacts['accountNames'] = accountNames): CloseFacts => ({
    ...{ ...known, accountNames: names, methods: methodsOfClose(methods) },
  })
  const movedAt = (facts: CloseFacts) =>
    movedBy(plannedBy(facts, countedCents).filter(row => isLast || isCash(row)))
  const terms = factsBy(atClose)
  const [is, should] = [movedBy(booked.filter(row => isLast || isCash(row))), movedAt(terms)]
  const cash = terms.methods.find(({ method_code }) => method_code === 'cash')
  const ofSuppliers = isLast || closed.recalled_at ? [] : booked.filter(isForSupplier)
  const unpaidCents = Math.max(0, -centsOf(movedBy(ofSuppliers), [String(cash && linkedAccountId(cash))]))
  const missing = missingCents(is, should)
  if (missing === 0) return unpaidCents
  // As much has to come in by the others, and into accounts that are on the lists.
  const wentByFormer = unheard
    .map(methods => movedAt(factsBy(methods, known.accountNames)))
    .some(former => centsOf(former) >= centsOf(should) && missingCents(is, former) === 0)
  // An extra account gets as much less of the cash as it pays in salaries. Its till may not have known them as they are now.
  const withSalary = (cents: number) => {
    const rows = plannedBy({ ...terms, salaries: [{ id: '', cents, payee: null }] }, countedCents)
    const others = plannedBy(terms, countedCents).filter(row => isLast && !isCash(row))
    return movedBy([...rows.filter(isCash), ...others])
  }
  const isExplained =
    wentByFormer ||
    since.some(methods => isBetween(is, should, movedAt(factsBy(methods)))) ||
    isBetween(is, withSalary(0), withSalary(Number.MAX_SAFE_INTEGER))
  return unpaidCents + (isExplained ? 0 : missing)
}

/** Where the ledger has not got all that a close should have booked, an account holds less than it should. */
export async function findUnbooked(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow>(
    `select * from cash_registers
      where business_id = $1 and change_no > $2 and deleted_at is null and data ? 'closed_no' order by id`,
    span.slice(0, 2),
  )
  const taken: Stray[] = []
  for (const row of rows) {
    const drawer = toRecord<'cash_registers'>(row)
    const recalls = readStoredList<CountChange>(drawer.count_changes).filter(
      ({ right }) => right === 'recall',
    )
    const closes = [
      ...recalls.map(({ before, counted_by }) => ({ ...drawer, ...Object(before), closed_by: counted_by })),
      drawer,
    ]
    const newCloses = closes.filter(one => isClosed(one) && isWithin(span, one.closed_no))
    const entries = newCloses.length > 0 ? (await readBooked(queries, drawer)).flatMap(asBooked) : []
    for (const closed of newCloses) {
      const cents = await findMissing(queries, closed, entries, closed === drawer)
      if (cents > 0) taken.push({ ...drawer, kind: 'cash_registers', cents, sent_by: closed.closed_by })
    }
  }
  return { title: 'Not in the accounts', done: 'closed', taken }
}
