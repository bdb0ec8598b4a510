import { sumOf } from '../../../common/money'
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsUnderscore } from '../../foundation/slot'

/** Notes and coins, largest first. */
export const DENOMINATIONS = [5000, 2000, 1000, 500, 100, 50, 20, 10, 5, 2, 1] as const

/** What was typed for each note and coin; one that nobody touched is missing. */
export type Count = Readonly<Partial<Record<number, number | null>>>

const countOf = (count: Count, value: number) => count[value] ?? 0

export const totalOf = (count: Count) => sumOf(DENOMINATIONS, value => value * countOf(count, value))

/** A drawer may be empty, but somebody must have said so. */
export const isCounted = (count: Count) => DENOMINATIONS.some(value => count[value] != null)

export function countedNotes(count: Count): Record<string, number> {
  const found = DENOMINATIONS.filter(value => countOf(count, value) > 0)
  return Object.fromEntries(found.map(value => [value, countOf(count, value)]))
}

export interface SavedCount {
  count: Count
  notes: string
}

const lastCount = deviceSetting(lsUnderscore('last_cash_count'), stored => {
  const { cashCounts, notes, register_number } = Object(stored)
  const counts = DENOMINATIONS.flatMap(value => {
    const pieces = Number(Object(cashCounts)[value] ?? Number.NaN)
    return Number.isInteger(pieces) && pieces >= 0 ? [[value, pieces]] : []
  })
  return {
    cashCounts: Object.fromEntries(counts) as Count,
    notes: String(notes ?? ''),
    register_number: register_number ?? null,
  }
})

/** A count outlives a dialog that was cancelled and a till that was reloaded, but only for its own register. */
export function saveCount(registerNumber: string | null | undefined, { count, notes }: SavedCount): void {
  lastCount.write({ cashCounts: count, notes, register_number: registerNumber ?? null })
}

export function readSavedCount(registerNumber: string | null | undefined): SavedCount {
  const { cashCounts, notes, register_number } = lastCount.read()
  return register_number === (registerNumber ?? null)
    ? { count: cashCounts, notes }
    : { count: {}, notes: '' }
}

export const forgetSavedCount = lastCount.remove
