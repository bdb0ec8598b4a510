import { readCents, sumOf, toRupees } from '../../../common/money'
import type { CountChange } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import type { CloseFacts } from '../../../common/register/planClose'
import { storedCashOf } from '../../../common/register/registerReport'
import { isFullRole } from '../../../common/staff/permissions'
import { readStoredList } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import { findMemberById } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import { factsOfClose, plannedBy, readBooked, sumsOf } from '../../records/effects/bookedByClose'
import { DAY_MS, isClosed, isUncounted } from '../../records/effects/closeFigures'
import { methodsOfClose } from '../../records/effects/lateTakings'
import type { FormerTerms } from '../../records/effects/settings'
import { type RecordRow, toRecord, toRecords } from '../../records/read'
import { isWithin, type Span, type Stray, type Strays } from './strays'

/** A till may not have heard for so long that its takings go elsewhere. */
const UNHEARD_MS = 7 * DAY_MS

/**
 * The ways to pay as they were when a drawer was closed, and before that as far as its till may have gone by them. By the
 * order of arrival: the time of a close is the word of a device.
 */
async function termsOf(queries: Queries, drawer: ShopRecord): Promise<[ShopRecord[], ...ShopRecord[][]]> {
  const { business_id, branch_id, closed_no, opened_at } = drawer
  const rows = await queries.query<RecordRow>(
    `select * from pos_v3_payment_methods
      where business_id = $1 and ($2::bigint is null or branch_id = $2) order by id`,
    [business_id, branch_id],
  )
  const methods = await toRecords<'pos_v3_payment_methods'>(rows)
  const formerOf = (method: ShopRecord) => readStoredList<FormerTerms>(method.former_terms)
  const staff = new Set<unknown>()
  for (const id of new Set(methods.flatMap(formerOf).map(one => one.made_by)))
    if (id && !isFullRole((await findMemberById(queries, Number(id), business_id))?.role)) staff.add(id)
  const termsAt = (method: ShopRecord, changeNo: number) => formerOf(method).find(({ no }) => no > changeNo)
  const methodsAt = (changeNo: number) =>
    methods
      .map((one): ShopRecord => {
        const [then, atClose] = [changeNo, Number(closed_no)].map(no => termsAt(one, no))
        // Staff may link one to another account for a moment.
        return { ...one, ...(staff.has(then?.made_by) ? atClose : then) }
      })
      .filter(({ deleted_at }) => !deleted_at)
  const fromMs = getApiDateTimeMs(opened_at) - UNHEARD_MS
  const changes = methods.flatMap(formerOf).filter(({ no }) => no <= Number(closed_no))
  const unheard = changes.filter(({ until }) => getApiDateTimeMs(until) > fromMs)
  return [methodsAt(Number(closed_no)), ...unheard.map(({ no }) => methodsAt(no - 1))]
}

/** What people have made of an entry since was told by itself. */
function asBooked({ amount, first_sum, booked_as, ...others }: ShopRecord): ShopRecord[] {
  const row: ShopRecord = { ...others, ...Object(booked_as) }
  const sums = [amount, Object(first_sum).amount ?? amount].map(readCents)
  const isBack = row.type === 'Expense'
  if (row.deleted_at && (isBack || !row.deleted_by)) return []
  return [{ ...row, amount: toRupees(isBack ? Math.min(...sums) : Math.max(...sums)) }]
}

/** What should have come into an account by a close, or gone to somebody out of it, and has not. */
function missingCents(facts: CloseFacts, countedCents: number, rows: readonly ShopRecord[], isLast: boolean) {
  const [is, should] = [sumsOf(rows), plannedBy(facts, countedCents)]
  const parts = isLast ? /^(cash|income|exp):/ : /^cash:/
  const keys = [...new Set([...is.keys(), ...should.keys()])].filter(key => parts.test(key))
  return sumOf(keys, key => {
    const [has, needs] = [is.get(key) ?? new Map(), should.get(key) ?? new Map()]
    const ways = [...new Set<string>([...has.keys(), ...needs.keys()])]
    return sumOf(ways, way => Math.max(0, (needs.get(way) ?? 0) - (has.get(way) ?? 0)))
  })
}

/** How much the ledger lacks of one close of a drawer, which may have been taken up again since. */
async function findMissing(queries: Queries, closed: ShopRecord, isLast: boolean): Promise<number> {
  const rows = (await readBooked(queries, closed)).flatMap(asBooked)
  const isOfThis = (row: ShopRecord) => row.register_closed_at === closed.closed_at
  const booked = rows.filter(isOfThis)
  const others = rows.filter(row => !isOfThis(row))
  const known = await factsOfClose(queries, closed, others)
  // No close finds an account that was taken off the lists while its drawer was open.
  const changed = await queries.query<{ id: number; name: string }>(
    `select id, data->>'account_name' as name from accounts where business_id = $1 and updated_at > $2`,
    [closed.business_id, new Date(getApiDateTimeMs(closed.opened_at))],
  )
  const accountNames = new Map([...known.accountNames, ...changed.map(({ id, name }) => [id, name] as const)])
  const { counted, expected } = storedCashOf(closed)
  // A close that names no sum says that all is there.
  const countedCents = readCents(isUncounted(closed) ? expected : counted)
  const [terms, ...unheard] = (await termsOf(queries, closed)).map(
    (methods): CloseFacts => ({ ...known, accountNames, methods: methodsOfClose(methods) }),
  )
  if (!terms) return 0
  const missing = missingCents(terms, countedCents, booked, isLast)
  if (missing === 0) return 0
  const allBy = (facts: CloseFacts) => missingCents(facts, countedCents, [], isLast)
  // As much has to come in by the others.
  const wentByFormer = unheard.some(
    facts => allBy(facts) >= allBy(terms) && missingCents(facts, countedCents, booked, isLast) === 0,
  )
  return wentByFormer ? 0 : missing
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
    for (const closed of closes) {
      if (!isClosed(closed) || !isWithin(span, closed.closed_no)) continue
      const cents = await findMissing(queries, closed, closed === drawer)
      if (cents > 0) taken.push({ ...drawer, kind: 'cash_registers', cents, sent_by: closed.closed_by })
    }
  }
  return { title: 'Not in the accounts', done: 'closed', taken }
}
