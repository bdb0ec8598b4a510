import { readNumber } from '../../../common/text/numbers'

const UNITS = [
  ['d', 86_400],
  ['h', 3600],
  ['m', 60],
] as const

/** "5m ago", or nothing for a time that cannot be read. */
export function formatAgo(time: string | number | null | undefined, now = Date.now()): string {
  const seconds = Math.max(0, Math.floor((now - new Date(time ?? Number.NaN).getTime()) / 1000))
  if (Number.isNaN(seconds)) return ''
  const [unit, length] = UNITS.find(([, length]) => seconds >= length) ?? ['s', 1]
  return `${Math.floor(seconds / length)}${unit} ago`
}

export const formatWholeNumber = (value: unknown) =>
  (readNumber(value) ?? 0).toLocaleString(undefined, { maximumFractionDigits: 0 })

export function formatPercent(value: unknown, digits = 0): string {
  const number = readNumber(value)
  return number === null ? '—' : `${number.toFixed(digits)}%`
}

/** Those of the parts that are there, in one line. */
export const dotted = (...parts: (string | number | false | null | undefined)[]) =>
  parts.filter(Boolean).join(' · ')
