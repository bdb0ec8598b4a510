import { parseTimecardProductItems } from '../../../common/payroll/productItems'
import { clockHoursBetween, computeTimecardFigures } from '../../../common/payroll/timecardPay'
import { validateWorkDaySettings } from '../../../common/payroll/workDay'
import type { EmployeeFields } from '../../../common/records/fields/employees'
import { newLocalId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { plainText } from '../../../common/text/cleanText'
import { formatBusinessDateYmd, toEpochMs } from '../../../common/time/time'
import { readZone } from '../../vouchers/store'
import { findRecord } from '../read'
import type { RecordWriter } from '../write'
import type { Effects, Fields, Place } from './effects'
import { findAlike, isOfOtherBranch, type Placed } from './find'

/** By the clock-in that counts: a device's clock may have been on another day. */
async function dayOf(records: RecordWriter, card: Fields, businessId: number): Promise<unknown> {
  if (!isClocked(card) || !card.clock_in) return card.work_date
  return formatBusinessDateYmd(String(card.clock_in), await readZone(records, businessId)) || card.work_date
}

/** The first stay of a day that has not ended. */
async function openOfDay(records: RecordWriter, { employee_id, work_date }: Fields, place: Place) {
  const [card] = await findAlike(
    records,
    'timecards',
    place,
    { employee_id, work_date },
    `and coalesce(data->>'clock_out', '') = '' and lower(data->>'status') is distinct from 'clocked_out' order by id limit 1`,
  )
  return card
}

/** Pay reads the status so, too. */
export const isOpen = (card: Fields) => !card.clock_out && plainText(card.status) !== 'clocked_out'
const isLater = (time: unknown, other: unknown) => toEpochMs(time) > toEpochMs(other)

/** An entry by hand names its advance, an edit its pay settings, if only as 0 and null. */
export const isClocked = (fields: Fields) => !('advance' in fields || 'payroll_settings' in fields)
export const isClockOut = (fields: Fields) => Boolean(fields.clock_out) && isClocked(fields)

/** The device's figures stand, unless it worked them out from other times than those that count. */
async function withTruePay(
  records: RecordWriter,
  card: Placed & Pick<ShopRecord, 'business_id'> & Fields,
  clockOut: Fields,
): Promise<Fields> {
  const whole: Fields = { ...card, ...clockOut }
  const hours = clockHoursBetween(whole.clock_in, whole.clock_out)
  if (!(Math.abs(hours - Number(clockOut.total_hours)) > 0.0001)) return clockOut
  const employee = await findRecord(records, 'employees', card.business_id, Number(card.employee_id))
  // Stored without types; pay reads every field with care. A work day that cannot be must not cost the clock-out.
  const terms = employee && !isOfOtherBranch(employee, card) ? (employee as EmployeeFields) : undefined
  if (!terms || validateWorkDaySettings(terms)) return clockOut
  return {
    ...clockOut,
    ...computeTimecardFigures(whole, terms, parseTimecardProductItems(whole.product_items)),
  }
}

/** He had left before the stay began that seemed to end this one. It gets a card of its own. */
async function addSecondStay(records: RecordWriter, card: ShopRecord): Promise<void> {
  const { id, double_local_ids, clocked_in_again, ...stay } = card
  const times = { clock_in: clocked_in_again, clock_out: card.clock_out, total_hours: card.total_hours }
  const pay = await withTruePay(records, card, times)
  const made = await records.createAll([{ ...stay, ...pay, kind: 'timecards', local_id: newLocalId() }])
  for (const one of made) records.noteMade('timecards', one)
}

/** Several a day are normal, but only one of them is open: two tills may have clocked the same person in. */
export const timecards: Effects = {
  async find(records, data, place) {
    const { employee_id, work_date } = data
    const open = await openOfDay(records, data, place)
    const last = 'order by id desc limit 1'
    return open ?? (await findAlike(records, 'timecards', place, { employee_id, work_date }, last))[0]
  },
  async findTwin(records, data, place) {
    const work_date = await dayOf(records, data, place.business_id)
    const open = await openOfDay(records, { ...data, work_date }, place)
    // A till without a network sends clock-in and clock-out as one. That ends the stay which another till has begun.
    const isSame = open && (isOpen(data) || (isClockOut(data) && isLater(data.clock_out, open.clock_in)))
    return isSame ? open : undefined
  },
  async changeTwin(records, open, data) {
    if (isOpen(data)) return undefined
    const { kind, local_id, created_at, created_by, business_id, branch_id, ...own } = data
    const { employee_local_id, work_date, ...stay } = own
    const changes = await withTruePay(records, open, {
      ...stay,
      clock_in: isLater(data.clock_in, open.clock_in) ? open.clock_in : data.clock_in,
      working_place: open.working_place ?? data.working_place,
    })
    return { ...changes, clocked_in_again: data.clock_in }
  },
  async create(records, rows) {
    for (const row of rows) {
      const pay = isClockOut(row) ? await withTruePay(records, row, row) : {}
      Object.assign(row, pay, { work_date: await dayOf(records, row, row.business_id) })
    }
    return records.createAll(rows)
  },
  async change(records, card, changes) {
    if (card.clock_out && changes.clock_out === null) {
      // Edited on a device where it was still open. The clock-out that was made meanwhile stands, with its pieces.
      const { clock_out, status, allowances, ...edit } = changes
      return withTruePay(records, card, { ...edit, product_items: card.product_items ?? edit.product_items })
    }
    if (!isClockOut(changes)) return changes
    if (card.clocked_in_again && !isLater(changes.clock_out, card.clocked_in_again)) {
      await addSecondStay(records, card)
      return withTruePay(records, card, { ...changes, clocked_in_again: null })
    }
    // Clocked out on two devices: the earlier time stands.
    return card.clock_out && isLater(changes.clock_out, card.clock_out)
      ? null
      : withTruePay(records, card, changes)
  },
}
