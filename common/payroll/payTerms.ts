import type { Allowance, Increment } from '../records/fields/employees'
import { readNumber } from '../text/numbers'
import { readStoredJson, readStoredList } from '../text/storedJson'

type Stored = Record<string, unknown>

/** Of an employee or a timecard. The oldest records hold a single one without a list around it. */
export function allowancesOf({ allowances }: { allowances?: unknown }): Allowance[] {
  return readStoredList<Stored>([readStoredJson(allowances)].flat()).map(one => ({
    name: String(one.name || one.allowance_name || '').trim(),
    amount: readNumber(one.amount) ?? 0,
  }))
}

export function incrementsOf({ increments }: { increments?: unknown }): Increment[] {
  return readStoredList<Stored>(increments).map(one => ({
    date: String(one.date ?? '').trim(),
    note: String(one.note ?? '').trim(),
    amount: readNumber(one.amount) ?? 0,
  }))
}
