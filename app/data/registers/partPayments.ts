import { newLocalId } from '../../../common/records/ids'
import { isPartPayment, partEntryOf } from '../../../common/register/partPayments'
import { mergeCashEntries, readCashEntries } from '../../../common/register/registerCash'
import { recordReferencesRegister, wasSoldAtRegister } from '../../../common/register/registers'
import { isCashPayment } from '../../../common/sale/payments'
import type { SalePayment, StoredSale } from '../../../common/sale/records'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { listPosDrafts } from '../cartDraft'
import { getHeldBills } from '../heldBills/heldBills'
import { isPaidBill } from '../sales/pending/records'
import type { RegisterSession } from './session'

// What is paid towards a bill lies in the drawer that took it, wherever and whenever the bill ends.

/**
 * Notes where the money lies from now on. That of a voucher lies nowhere, and what is not paid in cash for the edit of a
 * sale is in the report of the drawer that sold it.
 */
export function takenIn(
  register: Pick<RegisterSession, 'register_number'> | null | undefined,
  payments: readonly SalePayment[],
  editingSale: StoredSale | null,
  created_at = nowIsoUtc(),
): SalePayment[] {
  const register_number = register?.register_number
  const isOfSeller = editingSale !== null && wasSoldAtRegister(editingSale)
  return payments.map(payment => {
    const isElsewhere = payment.voucher_code || payment.is_earlier || (isOfSeller && !isCashPayment(payment))
    if (!register_number || isElsewhere || isPartPayment(payment)) return payment
    return { ...payment, local_id: newLocalId(), register_number, created_at }
  })
}

/** What a draft of the till keeps of its bill. */
interface BegunBill {
  billId?: string
  editingSale?: StoredSale | null
  partialPayments?: readonly SalePayment[]
  waitingBill?: BegunBill | null
}

/** A bill that was paid a moment ago may still have its draft. */
async function paidTowards(bill: BegunBill | null | undefined): Promise<readonly SalePayment[]> {
  if (!bill) return []
  const { billId, editingSale, partialPayments = [], waitingBill } = bill
  const isPaid = partialPayments.length > 0 && billId && (await isPaidBill(billId, editingSale))
  return [...(isPaid ? [] : partialPayments), ...(await paidTowards(waitingBill))]
}

type PartEntries = Pick<RegisterSession, 'cash_ins' | 'other_takings'>

/** What lies in an open drawer for bills that were begun on this device, and for held ones. */
export async function readPartPayments(register: RegisterSession): Promise<PartEntries> {
  const { user_id: id, ...shop } = await getCurrentUserContext()
  const begun = await Promise.all(listPosDrafts({ id, ...shop }).map(({ bill }) => paidTowards(bill)))
  const held = (await getHeldBills()).map(({ payments }) => payments.partial_payments)
  const entries = [...begun, ...held]
    .flat()
    .filter(isPartPayment)
    .filter(payment => recordReferencesRegister({ ...payment }, register))
    .map(partEntryOf)
  return {
    cash_ins: entries.filter(({ method }) => method === 'cash'),
    other_takings: entries.filter(({ method }) => method !== 'cash'),
  }
}

/** A close lists them, and so does whoever looks at the drawer before it. */
export function withPartPayments<Register extends RegisterSession>(
  register: Register,
  parts: PartEntries,
): Register {
  const lists = (['cash_ins', 'other_takings'] as const).filter(
    name => readCashEntries(parts[name]).length > 0,
  )
  return {
    ...register,
    ...Object.fromEntries(lists.map(name => [name, mergeCashEntries(register[name], parts[name])])),
  }
}
