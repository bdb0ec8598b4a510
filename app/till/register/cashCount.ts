import { sumOf } from '../../../common/money'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { readRecordSetting } from '../../foundation/settingsStore'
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

const KEY = lsUnderscore('last_cash_count')

/** A count outlives a dialog that was cancelled and a till that was reloaded, but only for its own register. */
export function saveCount(registerNumber: string | null | undefined, { count, notes }: SavedCount): void {
  if (Object.keys(countedNotes(count)).length === 0 && !notes) return
  try {
    localStorage.setItem(
      KEY,
      JSON.stringify({ cashCounts: count, notes, register_number: registerNumber ?? null }),
    )
  } catch (error) {
    logCaughtError('[CashRegisterModal] Could not save last cash count', error)
  }
}

export function readSavedCount(registerNumber: string | null | undefined): SavedCount {
  const { cashCounts, notes, register_number } = readRecordSetting(KEY)
  if (typeof cashCounts !== 'object' || register_number !== (registerNumber ?? null)) {
    return { count: {}, notes: '' }
  }
  const stored = { ...cashCounts } as Record<string, unknown> // tested above
  const counts = DENOMINATIONS.flatMap(value => {
    const number = Number(stored[value] ?? Number.NaN)
    return Number.isInteger(number) && number >= 0 ? [[value, number]] : []
  })
  return { count: Object.fromEntries(counts), notes: String(notes ?? '') }
}

export function forgetSavedCount(): void {
  try {
    localStorage.removeItem(KEY)
  } catch {
    // Then nothing was saved either.
  }
}
