import {
  CHEQUE_AMOUNT_THRESHOLD,
  type LedgerMethod,
  needsFromAccount,
  needsToAccount,
} from '../../../../../common/ledger/vocabulary'
import { addDays } from '../../../../../common/time/time'
import { statusForDate, statusOnOtherDay } from '../../../../data/ledger/statusForDate'
import { type DivisionAction, onlyLocked, reduceDivision } from './division'
import { type Entry, isCustomerCheque, isFromCustomer, NO_BANK_DETAILS, type Values } from './entry'
import { reduceScan, type ScanAction } from './scan'

export type Action =
  | { do: 'enter'; values: Partial<Values> }
  | { do: 'leaveAmount' }
  | { do: 'set'; to: Partial<Pick<Entry, 'showsMore' | 'photos' | 'isAtRegister'>> }
  | { do: 'chooseType'; type: string }
  | { do: 'chooseMethod'; method: LedgerMethod }
  | { do: 'chooseSupplier'; key: string; dueDays: number }
  | { do: 'chooseSavedBank'; key: string }
  | { do: 'forgetSavedBank'; key: string }
  | { do: 'divide'; step: DivisionAction }
  | { do: 'review'; step: ScanAction }

/** Every change of the dialog, with what follows from it by itself. */
export function reduceEntry(entry: Entry, action: Action): Entry {
  switch (action.do) {
    case 'enter':
      return {
        ...enter(touch(entry, Object.keys(action.values)), action.values),
        isDateChosen: entry.isDateChosen || 'date' in action.values,
      }
    case 'leaveAmount':
      return entry.whileSmall ? { ...entry, whileSmall: null } : entry
    case 'set':
      return { ...entry, ...action.to }
    case 'chooseType':
      return chooseType(entry, action.type)
    case 'chooseMethod':
      return chooseMethod(entry, action.method)
    case 'chooseSupplier':
      return chooseSupplier(entry, action.key, action.dueDays)
    case 'chooseSavedBank':
      // A second press on the chosen one must not empty what was typed under it.
      if (action.key === entry.savedBank) return entry
      return { ...withValues(entry, NO_BANK_DETAILS), savedBank: action.key }
    case 'forgetSavedBank': {
      const division = reduceDivision(entry.division, { do: 'forgetBank', key: action.key })
      if (entry.savedBank !== action.key) return { ...entry, division }
      return { ...withValues(entry, NO_BANK_DETAILS), division, savedBank: '' }
    }
    case 'divide':
      return { ...entry, division: reduceDivision(entry.division, action.step) }
    case 'review':
      return entry.scan ? reduceScan(entry, entry.scan, action.step) : entry
  }
}

const withValues = (entry: Entry, values: Partial<Values>): Entry => ({
  ...entry,
  values: { ...entry.values, ...values },
})

function touch(entry: Entry, fields: string[]): Entry {
  const { scan } = entry
  return scan ? { ...entry, scan: { ...scan, touched: [...new Set([...scan.touched, ...fields])] } } : entry
}

/** The rules answer to changes only, so that what is chosen by hand afterwards stands. */
function enter(before: Entry, given: Partial<Values>): Entry {
  const has = (field: keyof Values) => field in given && given[field] !== before.values[field]
  let entry = withValues(before, given)
  if (has('date')) entry = afterDate(entry, before.values.date)
  if (has('amount')) entry = afterAmount(entry)
  if (has('cheque_bank_dropdown')) entry = afterBank(entry, before.values.cheque_bank_dropdown)
  return entry
}

/** A customer's cheque waits for the bank, whatever its day. */
function afterDate(before: Entry, formerDate: string): Entry {
  const { values, division, today } = before
  if (!values.date) return before
  const entry = { ...before, division: { ...division, dates: onlyLocked(division.dates, division) } }
  if (isCustomerCheque(entry)) return entry
  return withValues(entry, { status: statusOnOtherDay(values.status, formerDate, values.date, today) })
}

/** Until the field is left its amount is not final: a zero too many makes no cheque, and 181,000 begins with a 1. */
function afterAmount(before: Entry): Entry {
  const { values, division, whileSmall } = before
  const entry = { ...before, division: { ...division, amounts: onlyLocked(division.amounts, division) } }
  if ((values.amount ?? 0) < CHEQUE_AMOUNT_THRESHOLD)
    return whileSmall ? whenDue({ ...withValues(entry, whileSmall), whileSmall: null }) : entry
  const { payment_method, status, cheque_print_status } = values
  if (entry.isMethodChosen || payment_method === 'Check') return entry
  return whenDue({
    ...withValues(entry, {
      payment_method: 'Check',
      status: 'Pending',
      cheque_print_status: 'ready_to_print',
    }),
    whileSmall: { payment_method, status, cheque_print_status },
  })
}

/** The holder and number that were typed belong to the former bank, if there was one. */
function afterBank(entry: Entry, formerBank: string): Entry {
  const { cheque_bank_dropdown } = entry.values
  if (isCustomerCheque(entry) || !formerBank || formerBank === cheque_bank_dropdown) return entry
  return withValues(entry, { ...NO_BANK_DETAILS, cheque_bank_dropdown })
}

function chooseType(entry: Entry, type: string): Entry {
  return withValues(
    { ...entry, isTypePicked: true },
    {
      type,
      ...(!needsFromAccount(type) && { from_account_id: '' }),
      ...(!needsToAccount(type) && { to_account_id: '' }),
      ...(type !== 'Payment' && { supplier_pick: '' }),
    },
  )
}

/** A customer's cheque is pending until it clears. What turns out to be no cheque is as done as its day says. */
function statusWith(method: LedgerMethod, entry: Entry): string {
  const { payment_method, status, date } = entry.values
  if (method === payment_method || status === 'Cancelled') return status
  if (method === 'Check') return isFromCustomer(entry) ? 'Pending' : status
  return payment_method === 'Check' && status === 'Pending' ? statusForDate(date, entry.today) : status
}

function chooseMethod(before: Entry, payment_method: LedgerMethod): Entry {
  const touched = touch(before, payment_method === 'Check' ? [] : ['payment_method'])
  const entry = withValues(
    { ...touched, isMethodChosen: true, whileSmall: null },
    { payment_method, status: statusWith(payment_method, before) },
  )
  if (payment_method !== 'Cash') return whenDue(entry)
  return whenDue({
    ...withValues(entry, { ...NO_BANK_DETAILS, cheque_print_status: 'ready_to_print' }),
    savedBank: '',
  })
}

const chooseSupplier = (entry: Entry, supplier_pick: string, dueDays: number): Entry =>
  whenDue({ ...withValues(entry, { supplier_pick }), dueDays })

/** Cash changes hands now, anything else when the supplier's bills fall due; unless another day was entered. */
function whenDue(entry: Entry): Entry {
  const { values, today, dueDays } = entry
  if (!values.supplier_pick || entry.isDateChosen) return entry
  return enter(entry, { date: addDays(today, values.payment_method === 'Cash' ? 0 : dueDays) })
}
