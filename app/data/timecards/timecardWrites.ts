/*
 * Writes timecards: entry by hand, correction, removal, clock-in and clock-out. Input is
 * normalized first; the stored card and employee are then read inside the same transaction that
 * writes, so the checks hold for what is saved. Entries by hand and corrections must also pass the
 * test for doubled hours. The pay figures are computed from the whole card before it is stored,
 * and what was done is logged once the save has succeeded.
 */
import { sharedMs } from '../../../common/payroll/doubledShifts'
import {
  getEmployeePaySettings,
  prorateAllowances,
  resolveTimecardWorkDaySettings,
} from '../../../common/payroll/payRates'
import { parseTimecardProductItems } from '../../../common/payroll/productItems'
import { clockHoursBetween, computeTimecardFigures } from '../../../common/payroll/timecardPay'
import {
  normalizeWorkDaySettings,
  validateWorkDaySettings,
  type WorkDaySettings,
} from '../../../common/payroll/workDay'
import type { ProductItem, TimecardFields } from '../../../common/records/fields/payroll'
import { Refusal } from '../../../common/refusal'
import { formatApiDateDotTime } from '../../../common/time/dateDisplay'
import {
  formatBusinessDateYmd,
  getApiDateTimeMs,
  nowIsoUtc,
  parseApiDateTime,
} from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { logger } from '../../foundation/logger/logger'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { type Employee, employeeName } from '../employees/employees'
import { keysOfEmployee, openTimecardKeys } from '../employees/payrollRows'
import { createRecord } from '../records/createRecord'
import { type Identified, isLinked, linkTo } from '../records/links'
import { type RecordRef, type Records, saveRecords } from '../records/saveRecords'
import { findShopRow } from '../records/shopRows'
import type { Timecard } from './timecards'

/**
 * Both the input type and the normalizing loop follow this list.
 */
const TIMES = ['clock_in', 'clock_out', 'break_start', 'break_end'] as const

/** What a person enters. A time without a zone ("2026-03-05 08:00") is business time. */
export interface TimecardInput
  extends Partial<
    Pick<
      TimecardFields,
      (typeof TIMES)[number] | 'work_date' | 'status' | 'notes' | 'working_place' | 'advance'
    >
  > {
  /**
   * Null skips the validation below and is kept as a value; undefined is dropped as if the field
   * had not been given.
   */
  payroll_settings?: WorkDaySettings | null
}

function normalizeTimecardInput(input: TimecardInput): TimecardInput {
  // An undefined value would otherwise overwrite the stored one when the changes are spread over a
  // card.
  const clean: TimecardInput = Object.fromEntries(
    Object.entries(input).filter(([, value]) => value !== undefined),
  )
  for (const name of TIMES) {
    if (!(name in clean)) continue
    // An absent time stays absent, so an edit leaves it alone. An empty one becomes null and
    // clears the field, while text that cannot be parsed is refused.
    const time = parseApiDateTime(clean[name])
    if (clean[name] && !time) throw new Refusal('Enter a valid date and time')
    clean[name] = time?.toISOString() ?? null
  }
  if (clean.notes === '') clean.notes = null
  if (clean.payroll_settings) {
    const fault = validateWorkDaySettings(clean.payroll_settings)
    if (fault) throw new Refusal(fault)
    clean.payroll_settings = normalizeWorkDaySettings(clean.payroll_settings)
  }
  return clean
}

/** The figures, pieces and allowances that are stored with a card. */
function earningsOf(card: Partial<TimecardFields>, employee: Employee, items: readonly ProductItem[]) {
  // Pieces with a quantity of zero or less are neither paid nor stored.
  const done = items.filter(({ quantity }) => quantity > 0)
  // Allowances are given only for a card with both ends; while it is open they are stored as null
  // and the break hours are worked out separately.
  const isFinished = Boolean(card.clock_in && card.clock_out)
  const { allowancesList, leavePerMonth } = getEmployeePaySettings(employee)
  return {
    ...computeTimecardFigures(card, employee, done),
    ...(!isFinished && { break_hours: clockHoursBetween(card.break_start, card.break_end) }),
    product_items:
      done.length > 0 ? done.map(item => ({ ...item, product_name: item.product_name || 'Product' })) : null,
    allowances:
      isFinished && allowancesList.length > 0 ? prorateAllowances(allowancesList, leavePerMonth) : null,
  }
}

/**
 * Refuses instead of returning nothing, so that no pay is computed without the employee's rates.
 */
async function requireEmployee(records: Records, ref: RecordRef): Promise<Employee> {
  const employee = await records.get('employees', ref)
  if (!employee) throw new Refusal('Employee pay settings are unavailable. Reload employees and try again.')
  return employee
}

async function requireCard(records: Records, ref: RecordRef): Promise<Timecard> {
  const card = await records.get('timecards', ref)
  if (!card) throw new Refusal('Timecard not found')
  return card
}

/**
 * Both would be paid: hours that are on another card, and those to come, for which the employee may still use the clock.
 * What was doubled before can be corrected step by step.
 */
async function refuseDoubled(
  tx: WriteTransaction,
  employee: Employee,
  card: Partial<Timecard>,
  stored?: Timecard,
): Promise<void> {
  // An employee's cards may be linked by server id or by local id, so every key is looked up and
  // the results are joined.
  const keys = keysOfEmployee('timecards', employee)
  const cards = await Promise.all(keys.map(key => tx.getAllByIndex<Timecard>('tables', ...key)))
  // A new card may share no time with another. An edit may share as much as the stored card did,
  // but not more: if 9 hours were doubled and the correction leaves 4, then 4 > 9 is false and it
  // passes.
  const double = cards
    .flat()
    .filter(other => !other.deleted_at && other.pk !== stored?.pk)
    .find(other => sharedMs(card, other) > (stored ? sharedMs(stored, other) : 0))
  if (!double) {
    // An edit may keep or shorten a clock-out that already lay ahead, since the limit is the later
    // of now and the stored end. This is reached only when no hours are doubled, so that message
    // takes precedence.
    if (getApiDateTimeMs(card.clock_out) > Math.max(Date.now(), getApiDateTimeMs(stored?.clock_out)))
      throw new Refusal('The clock-out is still to come. Enter hours that have ended.')
    return
  }
  const [from, to] = [double.clock_in, double.clock_out].map(time => time && formatApiDateDotTime(time))
  // The other card may still be open; then only its start can be named.
  const hours = to ? `from ${from} to ${to}` : `since ${from}, without a clock-out`
  throw new Refusal(
    `${employeeName(employee)} has attendance ${hours} already. Correct that record, or enter other hours.`,
  )
}

/**
 * Carries both ids of the card's holder, so that the employee is found also before the server has
 * given him an id.
 */
const ownerOf = (card: Timecard): Identified => ({ id: card.employee_id, local_id: card.employee_local_id })

/**
 * Hands the card back so that a write can end with it. Callers run it after the save has resolved,
 * so a refused write leaves no entry.
 */
function logged(action: string, card: Timecard): Timecard {
  const { local_id, employee_id, employee_name, work_date, clock_in, clock_out, status, working_place } = card
  const who = { entity_id: card.server_id, local_id, employee_id, employee_name }
  const pay = { total_hours: card.total_hours, total_earnings: card.total_earnings }
  logger.logAction(action, { ...who, work_date, clock_in, clock_out, status, working_place, ...pay })
  return card
}

/** A finished day, entered by hand. */
export async function createManualTimecard(
  who: RecordRef,
  input: TimecardInput & { work_date: string },
  items: readonly ProductItem[] = [],
): Promise<Timecard> {
  const { work_date, advance } = input
  // The order matters: the status set last wins over one in the input, because a card entered by
  // hand is finished.
  const entry = {
    ...normalizeTimecardInput(input),
    work_date,
    advance: advance || 0,
    status: 'clocked_out' as const,
  }
  // The test for doubled hours and the creation use one transaction, so no other card can be
  // written between them.
  const card = await saveRecords(async (records, tx) => {
    const employee = await requireEmployee(records, who)
    await refuseDoubled(tx, employee, entry)
    const owner = { ...linkTo('employee_id', employee), employee_name: employeeName(employee) }
    return records.create('timecards', { ...entry, ...owner, ...earningsOf(entry, employee, items) })
  })
  return logged('timecard_create', card)
}

/** Works the pay out anew. `items` replace the stored pieces, also when there are none; left out, those stay. */
export async function updateTimecard(ref: RecordRef, input: TimecardInput, items?: readonly ProductItem[]) {
  const changes = normalizeTimecardInput(input)
  const card = await saveRecords(async (records, tx) => {
    const stored = await requireCard(records, ref)
    const employee = await requireEmployee(records, ownerOf(stored))
    // Pay and overlap depend on the whole card, so the changes are laid over the stored values
    // first. An edit of the clock-out alone still counts from the stored clock-in.
    const merged = { ...stored, ...changes }
    await refuseDoubled(tx, employee, merged, stored)
    const { clock_in = null, clock_out = null, advance = 0 } = merged
    const payroll_settings = resolveTimecardWorkDaySettings(merged, employee)
    // Compared as business days. Moving a clock-in from 1 April 20:00 to 31 March 20:00 changes
    // the work date to 31 March; moving it to 21:00 on 1 April leaves the work date as it is.
    const day = formatBusinessDateYmd(clock_in ?? '')
    // Else a stay that was entered for the wrong day would be paid with that day's month.
    const isMoved = day !== '' && day !== formatBusinessDateYmd(stored.clock_in ?? '')
    // Later spreads win: a moved day replaces a work date in the changes, and the computed figures
    // replace whatever came before them.
    return records.update('timecards', stored, {
      ...changes,
      ...(isMoved && { work_date: day }),
      // What the figures follow from travels with them: of two edits the later one then stands whole. The settings
      // also tell the server an edit from a clock-out.
      ...{ clock_in, clock_out, advance, payroll_settings },
      status: changes.status ?? (clock_out ? 'clocked_out' : stored.status),
      ...earningsOf(merged, employee, items ?? parseTimecardProductItems(stored.product_items)),
    })
  })
  return logged('timecard_update', card)
}

/**
 * The card is looked up first, so removing one that is not there is refused like an edit of it.
 */
export const deleteTimecard = (ref: RecordRef) =>
  saveRecords(async records => records.remove('timecards', await requireCard(records, ref)))

/** Whoever is clocked in already, by a second tap or in a second window, keeps the card that he has. */
export async function clockInEmployee(
  who: Identified,
  working_place: string | null = null,
): Promise<Timecard> {
  // Read before the transaction opens, because an IndexedDB transaction closes by itself when it
  // waits for other work.
  const context = await getCurrentUserContext()
  // Looking for an open card and creating one happen in a single transaction. Two write
  // transactions on the same stores run one after the other, also across windows, so the second
  // finds the card of the first.
  const card = await writeTogether(
    ['tables', 'outbox'],
    async (tx): Promise<Timecard> => {
      const employee = await findShopRow('employees', who, context, tx)
      if (!employee) throw new Refusal('Employee not found')
      // Fetches the branch's open cards only, not the employee's whole history.
      const cards = await tx.getAllByIndex<Timecard>(
        'tables',
        ...openTimecardKeys('timecards', context.branch_id ?? 0),
      )
      const open = cards.find(one => !one.deleted_at && isLinked(one, 'employee_id', employee))
      if (open) return open
      // One moment serves both the time and the work date, so the two cannot fall on different
      // sides of midnight.
      const clock_in = nowIsoUtc()
      const fields: TimecardFields = {
        ...linkTo('employee_id', employee),
        employee_name: employeeName(employee),
        work_date: formatBusinessDateYmd(clock_in),
        clock_in,
        clock_out: null,
        working_place,
        status: 'clocked_in',
      }
      return createRecord(tx, 'timecards', fields, context)
    },
    { durability: 'strict', failure: 'The change could not be saved on this device' },
  )
  return logged('timecard_clock_in', card)
}

/**
 * Ends an open card at the present moment and computes its pay. The pieces passed in are the ones
 * stored; with none, product_items becomes null.
 */
export async function clockOutTimecard(
  ref: RecordRef,
  items: readonly ProductItem[] = [],
): Promise<Timecard> {
  const card = await saveRecords(async records => {
    const stored = await requireCard(records, ref)
    // Tested on the card as it is stored now, not on the caller's copy, so the second of two
    // clock-outs is refused and cannot move the end.
    if (stored.status !== 'clocked_in') throw new Refusal('Timecard is not clocked in')
    const employee = await requireEmployee(records, ownerOf(stored))
    const end = { clock_out: nowIsoUtc(), status: 'clocked_out' as const }
    // The end is merged in before the figures are computed; without it the card would count as
    // unfinished and get no allowances.
    return records.update('timecards', stored, {
      ...end,
      ...earningsOf({ ...stored, ...end }, employee, items),
    })
  })
  return logged('timecard_clock_out', card)
}
