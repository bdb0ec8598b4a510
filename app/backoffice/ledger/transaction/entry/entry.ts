import type { LedgerMethod } from '../../../../../common/ledger/vocabulary'
import { localIdField } from '../../../../../common/records/kinds'
import { OTHER_BANK_VALUE } from '../../../../data/banks/bankChoices'
import type { LedgerAccount } from '../../../../data/ledger/accounts'
import type { LedgerTransaction } from '../../../../data/ledger/transactions'
import { type Identified, isLinked } from '../../../../data/records/links'
import type { RecordOf } from '../../../../data/records/listRecords'
import type { OfficeDrawer } from '../../../../data/registers/currentSession'
import { wasOpenedOnThisDevice } from '../../../../foundation/device'
import type { ByPart, GapPreset } from './schedule'

export type Supplier = RecordOf<'suppliers'>
export type Customer = Identified & { customer_name?: string | null }

/** `edit` is that of any stored transaction but a customer's payment. */
export type Mode = 'general' | 'supplier' | 'customer' | 'customerEdit' | 'edit'

/** Accounts and the supplier are named by their `keyOf`. */
export interface Values {
  type: string
  date: string
  amount: number | null
  from_account_id: string
  to_account_id: string
  supplier_pick: string
  payment_method: LedgerMethod
  /** A bank's name or `OTHER_BANK_VALUE`: of a customer's cheque, or of a new account. */
  cheque_bank_dropdown: string
  cheque_bank_other: string
  paying_account_holder: string
  cheque_account_number: string
  cheque_branch: string
  cheque_print_status: string
  check_number: string
  status: string
  notes: string
}

/** How payments are usually divided: these outlast the dialog. */
export interface DivisionChoices {
  isOn: boolean
  count: number | null
  gap: GapPreset
  customDays: number | null
  anchorEnd: boolean
}

/** With what was set by hand for single parts. */
export interface Division extends DivisionChoices {
  dates: ByPart<string>
  amounts: ByPart<number>
  locks: ByPart<boolean>
  banks: ByPart<string>
  chequeNumbers: ByPart<string>
}

export interface ChequeReviewRow {
  id: number
  photoIndex: number
  bank: string
  otherBank: string
  number: string
  date: string
  amount: number | null
}

export interface Scan {
  /** Embedded; empty until it is prepared, and for a file that is no picture. */
  photos: readonly string[]
  /** Empty while the photos are being read. */
  message: string
  isIncomplete: boolean
  warnings: readonly string[]
  /** What was entered while waiting wins over what is read. */
  touched: readonly string[]
  /** Null as long as the form's own fields hold the one cheque. */
  rows: readonly ChequeReviewRow[] | null
}

/** All that has been entered into the dialog. */
export interface Entry {
  mode: Mode
  today: string
  values: Values
  isTypePicked: boolean
  isDateChosen: boolean
  /** How long the chosen supplier waits for his money. */
  dueDays: number
  /** By hand or long ago, so that a large amount leaves it alone. */
  isMethodChosen: boolean
  /** What a large amount has replaced; null once that amount was left. */
  whileSmall: Pick<Values, 'payment_method' | 'status' | 'cheque_print_status'> | null
  showsMore: boolean
  /** Whether a customer's cash was taken at the open register. Null until somebody says so. */
  isAtRegister: boolean | null
  /** The key of a saved bank account, `NEW_BANK`, or empty. */
  savedBank: string
  /** New ones, embedded. */
  photos: readonly string[]
  division: Division
  scan: Scan | null
}

/** The records that an entry can name. */
export interface Surroundings extends Partial<OfficeDrawer> {
  accounts: readonly LedgerAccount[]
  suppliers: readonly Supplier[]
  profiles: readonly RecordOf<'bank_account_profiles'>[]
  lockedSupplier?: Supplier
  lockedCustomer?: Customer
  isAtTill?: boolean
  edited?: LedgerTransaction
}

/**
 * The account or supplier of an edited transaction may have been deleted since. It stays there until another one is
 * chosen: whoever had to choose one to correct a note would move old money to it.
 */
export function keepsDeleted(
  { values }: Entry,
  { edited, accounts, suppliers }: Surroundings,
  party: 'from_account_id' | 'to_account_id' | 'supplier_id',
): boolean {
  const isSupplier = party === 'supplier_id'
  if (edited?.type !== values.type || (isSupplier ? values.supplier_pick : values[party])) return false
  const isNamed = Boolean(edited[party] || Reflect.get(edited, localIdField(party)))
  return isNamed && !(isSupplier ? suppliers : accounts).some(one => isLinked(edited, party, one))
}

export const NEW_BANK = 'new'

export const NO_BANK_DETAILS = {
  cheque_bank_dropdown: '',
  cheque_bank_other: '',
  paying_account_holder: '',
  cheque_account_number: '',
  cheque_branch: '',
}

const isEditing = ({ mode }: Entry) => mode === 'edit' || mode === 'customerEdit'
export const isFromCustomer = ({ mode }: Entry) => mode === 'customer' || mode === 'customerEdit'
export const isScanning = ({ scan }: Entry) => scan !== null && !scan.message
export const isReviewing = ({ scan }: Entry) =>
  scan !== null && (scan.photos.length > 1 || scan.rows !== null)

export function mayDivide(entry: Entry): boolean {
  if (isEditing(entry) || entry.scan) return false
  return entry.mode !== 'general' || ['Payment', 'Expense'].includes(entry.values.type)
}

export const isDivided = (entry: Entry) => entry.division.isOn && entry.isTypePicked && mayDivide(entry)

/** A customer pays here and now, as he does at the till. */
export const isPaidHere = (entry: Entry) =>
  entry.mode === 'customer' &&
  entry.values.payment_method === 'Cash' &&
  entry.values.date === entry.today &&
  entry.values.status === 'Completed' &&
  !(entry.scan || isDivided(entry))

export const mayGoIntoRegister = (entry: Entry, { register }: Surroundings) =>
  Boolean(register) && isPaidHere(entry)

/** By itself only at the till, or where it was opened: the owner may have been paid at the customer's door. */
export const goesIntoRegister = (entry: Entry, around: Surroundings) =>
  mayGoIntoRegister(entry, around) &&
  (entry.isAtRegister ?? (around.isAtTill || wasOpenedOnThisDevice(around.register ?? {})))

export const isCustomerCheque = (entry: Entry) =>
  isFromCustomer(entry) && (isReviewing(entry) || entry.values.payment_method === 'Check')

/** A cheque that the shop writes, or a transfer. */
export const needsBankAccount = (entry: Entry) =>
  entry.values.payment_method !== 'Cash' && !isCustomerCheque(entry)

export const nameOfBank = (chosen: string, typed: string) =>
  (chosen === OTHER_BANK_VALUE ? typed : chosen).trim()
