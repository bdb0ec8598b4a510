/*
 * Turns the state of an entry into one message and the place it belongs to, or null when nothing
 * stands in the way. Each helper returns a list of checks, findFault joins those that apply to
 * this entry, and the first that fails is reported, so the order of the lists is the order in
 * which the user is led through the faults. A reviewed list of cheques has its own checks in place
 * of those on the payment fields, while accounts, holder and parts are checked after either.
 * Nothing is changed here.
 */
import { needsFromAccount, needsToAccount } from '../../../../../common/ledger/vocabulary'
import { sumOf, TOO_LARGE_RUPEES, toCents } from '../../../../../common/money'
import { keyOf } from '../../../../data/records/links'
import { isPartCount, listParts } from './division'
import {
  type ChequeReviewRow,
  type Entry,
  goesIntoRegister,
  isCustomerCheque,
  isDivided,
  isFromCustomer,
  isReviewing,
  keepsDeleted,
  nameOfBank,
  needsBankAccount,
  type Surroundings,
  type Values,
} from './entry'
import { bankChoiceOf, findSupplier } from './savedBanks'
import { daysForGapPreset } from './schedule'

/**
 * Parts are named by their number, cheques by the id of their row. An id stays with its row when
 * another is removed, whereas the number in the message is the row's position.
 */
export type FaultPlace =
  | keyof Values
  | 'savedBank'
  | 'count'
  | 'customDays'
  | 'parts'
  | 'photos'
  | 'cheques'
  | `part ${number} ${'amount' | 'bank' | 'number'}`
  | `cheque ${number} ${'date' | 'amount' | 'bank' | 'number'}`

export interface Fault {
  at: FaultPlace
  message: string
}

/**
 * The flag is true when the check fails. The whole list is built before any flag is looked at, so
 * a condition must also cope with values that an earlier check has already turned down.
 */
type Check = [isFaulty: boolean, at: FaultPlace, message: string]

/**
 * The message for check_number writes this limit out as a number, so the two have to change
 * together.
 */
export const LONGEST_CHEQUE_TEXT = 100

/**
 * Expects trimmed text, or blanks would count as content. 100 characters pass, 101 and none do
 * not.
 */
const isChequeText = (text: string) => text.length > 0 && text.length <= LONGEST_CHEQUE_TEXT

/** The first thing that keeps the entry from being stored. */
export function findFault(entry: Entry, around: Surroundings): Fault | null {
  // Order is priority: a fault in the payment fields is shown before a missing account, and that
  // before a missing holder.
  const checks: Check[] = [
    [!entry.isTypePicked, 'type', 'Select the type of the transaction'],
    ...(isReviewing(entry) ? checkCheques(entry.scan?.rows ?? []) : checkPayment(entry, around)),
    ...checkParties(entry, around),
    ...(needsBankAccount(entry) ? checkHolder(entry, around) : []),
    ...(isDivided(entry) ? checkParts(entry, around) : []),
  ]
  const failed = checks.find(([isFaulty]) => isFaulty)
  return failed ? { at: failed[1], message: failed[2] } : null
}

function checkCheques(rows: readonly ChequeReviewRow[]): Check[] {
  // Without this an empty list would yield no checks at all and pass. It also catches rows that
  // are still null, which findFault hands over as an empty list.
  if (rows.length === 0) return [[true, 'cheques', 'Add at least one cheque to record.']]
  const bankOf = (row: ChequeReviewRow) => nameOfBank(row.bank, row.otherBank)
  // Bank and number are joined as a JSON pair, so that "A1" with "2" differs from "A" with "12".
  // Case is ignored.
  const names = rows.map(row => JSON.stringify([bankOf(row), row.number.trim()]).toLowerCase())
  return rows.flatMap((row, index): Check[] => {
    const { id, date, amount, number } = row
    const say = (what: string) => `Cheque ${index + 1}: ${what}`
    // Marks the later of two equal rows: for names a, b, a the third is found at 0, which is less
    // than 2, while the first is found at its own place.
    const isDouble = names.indexOf(names[index] ?? '') < index
    return [
      [!date, `cheque ${id} date`, say('enter a valid date (DD.MM.YYYY).')],
      [
        !(amount && amount > 0 && amount < TOO_LARGE_RUPEES),
        `cheque ${id} amount`,
        say('enter a valid amount.'),
      ],
      [!isChequeText(bankOf(row)), `cheque ${id} bank`, say('select or enter the bank.')],
      [!isChequeText(number.trim()), `cheque ${id} number`, say('enter the cheque number.')],
      [isDouble, `cheque ${id} number`, say('this bank and cheque number are already in the list.')],
    ]
  })
}

function checkPayment(entry: Entry, around: Surroundings): Check[] {
  const { amount, date, cheque_bank_dropdown: picked, cheque_bank_other } = entry.values
  // A null amount counts as 0 in the second check, so it is reported as missing and not as too
  // large.
  const checks: Check[] = [
    [!(amount && amount > 0), 'amount', 'Amount must be greater than 0'],
    [(amount ?? 0) >= TOO_LARGE_RUPEES, 'amount', 'Amount is too large'],
    [!date, 'date', 'Date is required (DD.MM.YYYY)'],
  ]
  if (isCustomerCheque(entry)) {
    const number = entry.values.check_number.trim()
    // If something is picked and there is still no name, the text for the other bank is what is
    // missing.
    const bankField = picked ? 'cheque_bank_other' : 'cheque_bank_dropdown'
    // With a divided payment each part has a number of its own, which checkParts asks for.
    checks.push(
      [!nameOfBank(picked, cheque_bank_other), bankField, 'Select the customer cheque bank'],
      [!isDivided(entry) && !number, 'check_number', 'Cheque number is required'],
      [number.length > LONGEST_CHEQUE_TEXT, 'check_number', 'Cheque number must be 100 characters or fewer'],
    )
  }
  if (needsBankAccount(entry)) {
    const { isNew, saved, details, isLeftOut } = bankChoiceOf(entry, around)
    if (isLeftOut) return checks
    // The last check matters for a new account whose picked bank yields no name. Saved accounts
    // without a bank name never get into the list, and the other cases fail one line earlier.
    checks.push(
      [!isNew && !saved, 'savedBank', 'Select a saved bank account or choose New account'],
      [isNew && !picked, 'cheque_bank_dropdown', 'Select a bank'],
      [!details.bankName, 'cheque_bank_other', 'Bank name is required for bank payments'],
    )
  }
  return checks
}

const NO_FROM: Record<string, string> = {
  Payment: 'From account is required for payments',
  Transfer: 'Transfer requires both From and To accounts',
}

/** An account that was remembered, or chosen, may have been deleted since. */
function checkParties(entry: Entry, around: Surroundings): Check[] {
  const { type, from_account_id: from, to_account_id: to, supplier_pick } = entry.values
  const isMissing = (side: 'from_account_id' | 'to_account_id') =>
    !around.accounts.some(account => keyOf(account) === entry.values[side]) &&
    !keepsDeleted(entry, around, side)
  // An empty choice is asked for, while one that is filled but no longer found is called invalid.
  // The supplier's message below makes the same distinction.
  const noTo =
    to && isFromCustomer(entry) ? 'Select a valid receiving account' : 'To account is required for income'
  const noSupplier = supplier_pick
    ? 'Please select a valid supplier'
    : 'Supplier is required for payment transactions'
  return [
    [
      needsFromAccount(type) && isMissing('from_account_id'),
      'from_account_id',
      NO_FROM[type] ?? 'From account is required',
    ],
    [
      needsToAccount(type) && isMissing('to_account_id') && !goesIntoRegister(entry, around),
      'to_account_id',
      NO_FROM[type] ?? noTo,
    ],
    [
      type === 'Transfer' && from !== '' && from === to,
      'to_account_id',
      'From and To accounts must be different',
    ],
    [!needsFromAccount(type) && !needsToAccount(type), 'type', 'Select at least one account (From or To)'],
    [
      type === 'Payment' && !findSupplier(entry, around) && !keepsDeleted(entry, around, 'supplier_id'),
      'supplier_pick',
      noSupplier,
    ],
  ]
}

function checkHolder(entry: Entry, around: Surroundings): Check[] {
  const { saved, details, isLeftOut } = bankChoiceOf(entry, around)
  if (isLeftOut) return []
  // The details of a saved account are not typed in the form, so a missing holder points to the
  // choice of account instead. Only the edit mode does without an account number; customerEdit
  // still needs it.
  return [
    [!details.accountHolderName, saved ? 'savedBank' : 'paying_account_holder', 'Account holder is required'],
    [!details.accountNumber && entry.mode !== 'edit', 'cheque_account_number', 'Account number is required'],
  ]
}

function checkParts(entry: Entry, around: Surroundings): Check[] {
  const { count, gap, customDays, chequeNumbers } = entry.division
  const parts = listParts(entry)
  // Compared in cents, because fractions of rupees do not add up exactly: 33.34, 33.33 and 33.33
  // become 3334 + 3333 + 3333 = 10000, the cents of 100.
  const isWhole = sumOf(parts, ({ amount }) => toCents(amount)) === toCents(entry.values.amount ?? 0)
  const { saved, savedOfPart } = bankChoiceOf(entry, around)
  // Empty for anything but a customer's cheque, which drops both checks on numbers below. Those
  // name a part by its position plus 1, so listParts has to return the parts in order from 1.
  const numbers = isCustomerCheque(entry)
    ? parts.map(({ number }) => chequeNumbers[number]?.trim() ?? '')
    : []
  // Without a saved account savedOfPart finds nothing for any part, and each would be reported
  // although a new account serves them all.
  const banked = needsBankAccount(entry) && saved ? parts : []
  // An empty list is put down to the date before its sum can be called wrong. All numbers are
  // checked for being filled before any is compared, so two blank ones are reported as missing and
  // not as equal.
  return [
    [!isPartCount(count), 'count', 'Number of payments must be between 2 and 120'],
    [!daysForGapPreset(gap, customDays), 'customDays', 'Enter a valid days gap between payments (1–365)'],
    [parts.length === 0, 'date', 'Invalid payment dates in the divided payments list'],
    [!isWhole, 'parts', 'Divided payment amounts must add up to the total amount'],
    ...parts.map(
      ({ number, amount }): Check => [amount <= 0, `part ${number} amount`, 'Amount must be greater than 0'],
    ),
    ...numbers.map(
      (text, at): Check => [
        !isChequeText(text),
        `part ${at + 1} number`,
        'Enter a cheque number for every payment',
      ],
    ),
    ...numbers.map(
      (text, at): Check => [
        numbers.indexOf(text) < at,
        `part ${at + 1} number`,
        'Each cheque payment needs its own cheque number',
      ],
    ),
    ...banked.map(
      ({ number }): Check => [
        !savedOfPart(number),
        `part ${number} bank`,
        `Select a saved bank for payment ${number}`,
      ],
    ),
  ]
}
