/*
 * Reads and changes the days off kept on this device. Reads pass each row through `viewOf`, which
 * fills the gaps of older rows, and the date filter and the sort rely on that. Each change to a
 * stored row first loads it by `requireDayOff` inside the same `saveRecords` call that writes it,
 * so the checks and the write concern the same row. A new day off starts as pending; approving and
 * cancelling set the status.
 */
import { isCancelled } from '../../../common/payroll/loans'
import type { DayOffFields } from '../../../common/records/fields/payroll'
import { Refusal } from '../../../common/refusal'
import { plainText } from '../../../common/text/cleanText'
import { isCalendarDay } from '../../../common/time/time'
import { listRowsOfEmployee } from '../employees/payrollRows'
import type { Identified } from '../records/links'
import { listRecords, type RecordOf } from '../records/listRecords'
import { type RecordRef, type Records, saveRecords } from '../records/saveRecords'
import { linkToEmployee } from './ofEmployee'

const KIND = 'employee_dayoffs'

export type DayOff = ReturnType<typeof viewOf>

export interface DayOffInput extends Pick<DayOffFields, 'start_date' | 'end_date' | 'dayoff_type' | 'notes'> {
  employee?: RecordRef | null
}

function viewOf(row: RecordOf<typeof KIND>) {
  // Cutting to ten characters leaves the bare day of a timestamp, so that comparing the texts
  // compares the days.
  const start_date = String(row.start_date || row.dayoff_date || '').slice(0, 10)
  return {
    ...row,
    start_date,
    end_date: String(row.end_date || start_date).slice(0, 10),
    dayoff_type: plainText(row.dayoff_type) || 'leave',
    // Records from before there were approvals have no status.
    status: plainText(row.status) || 'approved',
    notes: row.notes ?? '',
  }
}

/** Those that touch the days, if both are given; cancelled ones too. The latest first. */
export async function getLocalDayOffs(asked: { employee?: Identified; start?: string; end?: string }) {
  const { employee, start, end } = asked
  // Two spans touch when each starts no later than the other ends: 2025-02-25 to 2025-03-05 is
  // found for March. Equal start days are ordered by name.
  return (await (employee ? listRowsOfEmployee(KIND, employee) : listRecords(KIND)))
    .map(viewOf)
    .filter(one => !start || !end || (one.start_date <= end && start <= one.end_date))
    .sort(
      (a, b) =>
        b.start_date.localeCompare(a.start_date) ||
        (a.employee_name ?? '').localeCompare(b.employee_name ?? ''),
    )
}

/**
 * A missing or empty end means a single day. The days compare correctly as text because the year
 * comes first.
 */
function soundDays({ start_date = '', end_date }: DayOffInput) {
  if (!isCalendarDay(start_date)) throw new Refusal('Start date is required')
  if (end_date && end_date < start_date) throw new Refusal('End date cannot be before start date')
  return { start_date, end_date: end_date || start_date }
}

async function requireDayOff(records: Records, ref: RecordRef): Promise<DayOff> {
  const row = await records.get(KIND, ref)
  if (!row) throw new Refusal('Day off not found')
  return viewOf(row)
}

export function createDayOff(input: DayOffInput) {
  const { employee = null, dayoff_type = 'leave', notes = '' } = input
  return saveRecords(async records => {
    const fields = { ...soundDays(input), ...(await linkToEmployee(records, employee)), dayoff_type, notes }
    // The status must be written out, since `viewOf` takes a row without one for approved.
    return records.create(KIND, { ...fields, status: 'pending' })
  })
}

/** Never changes the status. Both days travel together, so that edits on two devices cannot cross them. */
export function updateDayOff(ref: RecordRef, { employee, start_date, end_date, ...others }: DayOffInput) {
  return saveRecords(async records => {
    const stored = await requireDayOff(records, ref)
    // A day that was not given comes from the stored row, so that moving only the end is still
    // checked against the start. An empty end is kept by `??` and becomes the start day.
    const days = { start_date: start_date ?? stored.start_date, end_date: end_date ?? stored.end_date }
    return records.update(KIND, stored, {
      ...others,
      ...((start_date ?? end_date) !== undefined && soundDays(days)),
      ...(employee && (await linkToEmployee(records, employee))),
    })
  })
}

export function approveDayOff(ref: RecordRef, approver: string) {
  return saveRecords(async records => {
    const stored = await requireDayOff(records, ref)
    if (isCancelled(stored)) throw new Refusal('Cannot approve a cancelled day off')
    const reason = stored.notes.trim()
    const line = approver ? `Approved by ${approver}` : 'Approved'
    // Notes that already contain "Approved" stay as they are: "Wedding" gains "Approved by Bina",
    // and a second approver adds no line. The outer trim drops the line break when there was no
    // reason.
    const notes = reason.includes('Approved') ? reason : `${reason}\n${line}`.trim()
    return records.update(KIND, stored, { status: 'approved', notes })
  })
}

export const cancelDayOff = (ref: RecordRef) =>
  saveRecords(async records =>
    records.update(KIND, await requireDayOff(records, ref), { status: 'cancelled' }),
  )

export const deleteDayOff = (ref: RecordRef) =>
  saveRecords(async records => records.remove(KIND, await requireDayOff(records, ref)))
