/*
 * Composes the small texts of a card from a row: payee, bank, details and time. Each is put
 * together from optional parts, and an empty part drops out along with its separator. The payee is
 * settled first, because the details leave out a reference or description that would repeat it.
 */
import { isCustomerIncome } from '../../../../common/ledger/customerIncome'
import { formatPaymentMethodLabel, isChequePaymentMethod } from '../../../../common/ledger/vocabulary'
import { plainText } from '../../../../common/text/cleanText'
import { formatApiDateNumeric, formatApiDateTime } from '../../../../common/time/dateDisplay'
import { isCalendarDay } from '../../../../common/time/time'
import { firstSumText } from '../../../data/records/firstSum'
import { type AccountTransactionRow, payeeOf } from './accountRows'

/**
 * The empty text for outgoing rows is dropped by joined, so their details name no direction.
 */
const DIRECTIONS = { incoming: 'Incoming', outgoing: '', neutral: 'Transfer' }

const joined = (...parts: (string | null | undefined | false)[]) => parts.filter(Boolean).join(' · ')

/** What a card says beside its label. No name stands there twice. */
export function describeRow(row: AccountTransactionRow) {
  const { reference, direction, description, raw } = row
  const payee = row.source === 'transfer' ? payeeOf(row.raw) : ''
  // For a supplier payment without notes or a customer, the payee, the reference and the
  // description are all the supplier's name, so only the method is left.
  const details = joined(
    reference && reference !== payee && `Ref: ${reference}`,
    DIRECTIONS[direction],
    raw.payment_method && formatPaymentMethodLabel(raw.payment_method),
    // Without notes or a name the description is the method once more.
    ![payee, reference].some(name => plainText(name) === plainText(description)) &&
      description !== raw.payment_method &&
      description,
  )
  const when = joined(formatDateTime(row), firstSumText(raw))
  return { payee, bank: chequeBankAndHolder(row), details, when }
}

function chequeBankAndHolder({ source, raw }: AccountTransactionRow): string {
  // Customer income names its bank whatever the payment method, and leaves out the account holder.
  if (isCustomerIncome(raw)) return joined(raw.bank_name)
  if (!isChequePaymentMethod(raw.payment_method)) return ''
  return joined(raw.bank_name?.trim(), source === 'transfer' && raw.paying_account_holder?.trim())
}

function formatDateTime({ date, day }: AccountTransactionRow): string {
  if (!day) return '—'
  // A date stored as a bare day carries no time, so it is written with 00:00.
  if (isCalendarDay(date)) return `${formatApiDateNumeric(day)} 00:00`
  // The dot inside the formatted time is replaced because joined puts the same dot between its
  // parts.
  return formatApiDateTime(date, { hour12: false }).replace(' · ', ' ')
}
