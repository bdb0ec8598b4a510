import { formatRupeesCompact, sumOf, toRupees } from '../../../common/money'
import { isFullRole } from '../../../common/staff/permissions'
import { findMemberById } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import { findPersonName } from '../../records/effects/firstSum'
import { isOfOrder } from '../../records/effects/intoDrawers'
import { findRecord } from '../../records/read'
import type { Notice } from '../deliver'
import { findAtFormerPrice } from './findAtFormerPrice'
import { findDeleted } from './findDeleted'
import { findCountedAgain, findLeftOpen } from './findDrawers'
import { findLowered } from './findLowered'
import { findManyEdits } from './findManyEdits'
import { findNotBack } from './findNotBack'
import { findOpened } from './findOpened'
import { findSetLower } from './findSetLower'
import { findShort } from './findShort'
import { findStray } from './findStray'
import { findTakenOut } from './findTakenOut'
import { findUnbooked } from './findUnbooked'
import { findUncounted } from './findUncounted'
import { findUndeducted } from './findUndeducted'
import { findUnderpaid } from './findUnderpaid'
import { findUnseen } from './findUnseen'
import { findUnsold } from './findUnsold'
import { nameOf, type Span, type Stray, type Strays } from './strays'

/**
 * Of an owner or admin: what he has deleted, priced, taken back or was paid elsewhere, or an old bill that he gives back to
 * a server that has lost it.
 */
const isOfOffice = ({ kind, deleted_by, is_recovered, names_no_register }: Stray) =>
  deleted_by ||
  kind === 'products' ||
  kind === 'refunds' ||
  (names_no_register && (is_recovered || kind === 'customer_payments'))

/** Who has sold a bill need not have made of it what it is. */
function editorOf({ original_bill_data, sent_by, created_by }: Stray) {
  const { edited_by, edited_by_name } = Object(original_bill_data)
  return edited_by && edited_by !== (sent_by ?? created_by) && `(edited by ${edited_by_name})`
}

const SEARCHES = [
  findStray,
  findUncounted,
  findUnbooked,
  findShort,
  findTakenOut,
  findLeftOpen,
  findCountedAgain,
  findUnsold,
  findUnseen,
  findUnderpaid,
  findNotBack,
  findLowered,
  findSetLower,
  findManyEdits,
  findDeleted,
  findOpened,
  findUndeducted,
  findAtFormerPrice,
]
export const NOT_FOUND: Notice = {
  title: 'Please check',
  body: 'Not all that came in lately could be looked through. Please tell support.',
  url: '?page=reports',
}

/** Money that no count will ever miss: a notice for each person who has sent some, by branch and drawer. */
export async function eveningNotices(queries: Queries, ...span: Span): Promise<Notice[]> {
  const found: Told[] = []
  const failed = new Set<Notice>()
  for (const search of SEARCHES)
    try {
      for (const strays of [await search(queries, span)].flat())
        found.push(...(await noticesOf(queries, span[0], strays)))
    } catch (error) {
      // Nobody silences the others, nor this one.
      console.error('evening notices', error)
      failed.add(NOT_FOUND)
    }
  // A phone keeps no more of one kind.
  const most = found.toSorted((one, other) => other.cents - one.cents).slice(0, MOST_NOTICES)
  return [...found.filter(one => most.includes(one)).map(({ notice }) => notice), ...failed]
}

interface Told {
  cents: number
  notice: Notice
}
const MOST_NOTICES = 50

async function noticesOf(
  queries: Queries,
  businessId: number,
  { title, drawer, taken: found, done = 'sent', also, mostCents = Number.POSITIVE_INFINITY }: Strays,
): Promise<Told[]> {
  const groups = new Map<string, Stray[]>()
  for (const one of found) {
    const isNothing = one.cents === 0 && one.kind !== 'cash_registers' && !one.deleted_by
    // The shop has agreed to the price of an order, not to what an edit makes of it.
    if (isNothing || (!one.original_bill_data && (await isOfOrder(queries, one)))) continue
    const key = `${one.branch_id ?? 0} ${one.deleted_by ?? one.sent_by ?? one.created_by ?? 0}`
    groups.set(key, groups.get(key) ?? [])
    groups.get(key)?.push(one)
  }
  const notices: Told[] = []
  for (const [key, all] of groups) {
    const [branchId = 0, personId = 0] = key.split(' ').map(Number)
    const member = await findMemberById(queries, personId, businessId)
    const taken = isFullRole(member?.role) ? all.filter(one => !isOfOffice(one)) : all
    if (taken.length === 0) continue
    const branch = await findRecord(queries, 'branches', businessId, branchId)
    const cents = Math.min(
      mostCents,
      sumOf(taken, one => one.cents),
    )
    const sender = (await findPersonName(queries, personId)) ?? 'somebody'
    // A phone shows the first few.
    const names = taken
      .sort((one, other) => other.cents - one.cents)
      .map(one => [nameOf(one), one.trouble, editorOf(one)].filter(Boolean).join(' '))
    const others: string[] = []
    for (const id of new Set(also?.people.map(Number)))
      if (id !== personId) others.push((await findPersonName(queries, id)) ?? 'somebody')
    const who = [`${done} by ${sender}`, others.length > 0 && `${also?.done} by ${others.join(' and ')}`]
    const parts = [cents > 0 && formatRupeesCompact(toRupees(cents)), drawer, who.filter(Boolean).join(', ')]
    const notice = {
      title: [title, branch?.branch_name].filter(Boolean).join(' · '),
      body: [...parts, names.join(', ')].filter(Boolean).join(' · '),
      url: '?page=reports',
    }
    notices.push({ cents, notice })
  }
  return notices
}
