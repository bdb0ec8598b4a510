import { isDeepStrictEqual } from 'node:util'
import { groupBy } from '../../common/groupBy'
import { formatQuantity, formatRupeesCompact } from '../../common/money'
import { payOfTimecards } from '../../common/payroll/salaryReport'
import type { ShopRecord } from '../../common/records/kinds'
import { toEpochMs } from '../../common/time/time'
import { isClockOut, isOpen } from '../records/effects/timecards'
import { NEWS_FOR_MS, type Notice } from './deliver'
import { clock, type Happening, toNotice } from './notices'

/** Whoever leaves is clocked out then. Other hours were entered by hand. */
const CLOCKED_WITHIN_MS = 3_600_000

/** Whether somebody has changed what an employee gets for his days, other than by clocking him in or out just now. */
export function changesPay({ kind, record, before, sent, at }: Happening): boolean {
  if (kind !== 'timecards' || (!before && isOpen(record))) return false
  const madeMs = toEpochMs(at)
  const isNow = Date.now() - madeMs < NEWS_FOR_MS && toEpochMs(record.clock_out) > madeMs - CLOCKED_WITHIN_MS
  // Two stays had one card until the first clock-out came.
  const wasIn = !before || isOpen(before) || (before.clocked_in_again && !record.clocked_in_again)
  if (isNow && wasIn && isClockOut(sent) && !record.deleted_at) return false
  return !isDeepStrictEqual(before && worthOf(before), worthOf(record))
}

const ownerOf = (card: ShopRecord) => String(card.employee_id || card.employee_local_id || '')

/** His hours are paid in the month of their day, and those of an open card from its clock-in on. */
const worthOf = (card: ShopRecord) =>
  !card.deleted_at && [
    ownerOf(card),
    card.work_date,
    isOpen(card) ? toEpochMs(card.clock_in) : payOfTimecards([card]),
  ]

function wordsOf(cards: ShopRecord[], timeZone: string): string {
  const done = cards.filter(card => !isOpen(card))
  const { netPay, hours } = payOfTimecards(done)
  const pay = done.length > 0 && `${formatRupeesCompact(netPay)} for ${formatQuantity(hours)} h`
  const since = cards.filter(isOpen).map(card => `in at ${clock(card.clock_in, timeZone)}`)
  return [pay, ...since].filter(Boolean).join(' and ') || 'nothing'
}

interface Telling {
  timeZone: string
  sender: string
  nameOf(card: ShopRecord): Promise<string>
  placeOf(card: ShopRecord): string
}

/** One for each employee, however many of his days were changed. */
export async function payNotices(
  changes: Happening[],
  { timeZone, sender, nameOf, placeOf }: Telling,
): Promise<Notice[]> {
  const before = new Map<number, ShopRecord | undefined>()
  for (const change of changes) if (!before.has(change.record.id)) before.set(change.record.id, change.before)
  const after = new Map(changes.map(({ record }) => [record.id, record]))
  const was = [...before.values()].flatMap(card => card ?? [])
  const now = [...after.values()].filter(card => !card.deleted_at)
  const notices: Notice[] = []
  const [byOwner, formerByOwner] = [now, was].map(cards => groupBy(cards, ownerOf))
  for (const owner of new Set([...now, ...was].map(ownerOf))) {
    const [his, former] = [byOwner?.get(owner), formerByOwner?.get(owner)]
    const all = [...(his ?? []), ...(former ?? [])]
    const days = all.map(card => String(card.work_date ?? '')).sort()
    const words = [his, former].map((cards = []) => wordsOf(cards, timeZone))
    const [card] = all
    if (!card) continue
    const parts = [
      await nameOf(card),
      `now ${words[0]}`,
      `was ${words[1]}`,
      [...new Set([days.at(0), days.at(-1)])].join(' to '),
      `by ${sender}`,
    ]
    notices.push(toNotice(['employee_clock', 'Attendance changed', 'employees', parts], placeOf(card)))
  }
  return notices
}
