import { readSheetNumber } from '../../../../common/console/sheets'
import { MAX_TRANSACTION_ATTACHMENTS } from '../../../../common/ledger/vocabulary'
import { TOO_LARGE_RUPEES, toCents, toRupees } from '../../../../common/money'
import { isCalendarDay } from '../../../../common/time/time'
import type { Named } from './names'

/** The year first, or the day first as shops write it. A time behind it is dropped. */
export function readDay(text: string): string | null {
  const [, first = '', month = '', last = ''] =
    /^(\d{1,4})[-/.](\d{1,2})[-/.](\d{1,4})(?:[T ].*)?$/.exec(text) ?? []
  const [year, day] = first.length === 4 ? [first, last] : [last, first]
  const ymd = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  return /^(19|20)\d\d-/.test(ymd) && isCalendarDay(ymd) ? ymd : null
}

const letters = (text: string) => text.toLowerCase().replace(/[^a-z]/g, '')

/**
 * Reads the values of one row and gathers what is wrong with them. The screen picks the inputs that it offers by the
 * words of a message, so each names its own field and no other.
 */
export class RowReader {
  readonly messages: string[] = []
  readonly names: Named[] = []

  constructor(readonly text: (field: string) => string) {}

  fault(message: string): null {
    this.messages.push(message)
    return null
  }

  amount(label: string): number | null {
    const number = readSheetNumber(this.text('amount'))
    if (number < TOO_LARGE_RUPEES && toCents(number) > 0) return toRupees(toCents(number))
    return this.fault(`${label} must be a number above zero.`)
  }

  day(field: string, label: string): string | null {
    return readDay(this.text(field)) ?? this.fault(`${label} must be a day such as 2026-08-31 or 31/08/2026.`)
  }

  oneOf(field: string, label: string, options: readonly { value: string; label: string }[]): string | null {
    const option = options.find(({ value }) => letters(value) === letters(this.text(field)))
    return (
      option?.value ?? this.fault(`${label} must be one of: ${options.map(one => one.label).join(', ')}.`)
    )
  }

  named(label: string, found: Named | string | null, isRequired: boolean): Named | null {
    if (typeof found === 'string') return this.fault(`${label} ${found}`)
    if (!found) return isRequired ? this.fault(`${label} is required.`) : null
    this.names.push(found)
    return found
  }

  /** Links are stored, never fetched. The path of a file means nothing on another machine. */
  pictures(): string[] {
    const links = this.text('pictures').match(/https?:\/\/[^\s"]+?(?=[,;]?(?:[\s"]|$)|[,;]https?:)/gi) ?? []
    return links.slice(0, MAX_TRANSACTION_ATTACHMENTS)
  }
}
