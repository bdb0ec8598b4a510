/*
 * Adds an icon to select options by looking up their value in a fixed table.
 */
import {
  bank,
  block,
  calendar,
  cash,
  check,
  cheque,
  clock,
  download,
  edit,
  exchange,
  receipt,
  truck,
  user,
} from '../../../../ui/controls/icons'

const ICONS: Record<string, string> = {
  Payment: truck,
  Transfer: exchange,
  Expense: receipt,
  Salary: user,
  Income: download,
  Cash: cash,
  'Bank Transfer': bank,
  Check: cheque,
  Pending: clock,
  Completed: check,
  Cancelled: block,
  weekly: calendar,
  monthly: calendar,
  custom: edit,
}

/**
 * Each option is copied, not changed. A value without an entry in the table gets an undefined
 * icon.
 */
export const optionsWithIcons = <Option extends { value: string }>(options: readonly Option[]) =>
  options.map(option => ({ ...option, icon: ICONS[option.value] }))
