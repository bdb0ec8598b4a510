import { creditCentsOf, isCreditMethod } from '../customers/credit'
import { readCents, toRupees } from '../money'
import { readStoredList } from '../text/storedJson'
import { splitPaymentAmount } from './classification'
import type { StoredSale, StoredSaleLine } from './records'
import { type BillWorth, billWorth, payBackMethod, sharesOf } from './returnValue'

/** What was paid for goods, and by whom the rest of it is owed. */
export interface BillOrigin {
  worth: BillWorth
  /** The bills on which the goods were bought on credit: this one, and those whose goods were handed in for them. */
  creditBills: StoredSale[]
}

/** What a token says of the goods that came back for it: their bill need not be on the device that takes it. */
export interface TokenOrigin {
  /** What the goods really cost, after the discount on their whole bill: no more of it goes back. Some may be owed. */
  paid_amount: number
  /** The same by payment method. Older tokens lack it. */
  paid_by: Record<string, number> | null
  /** The customers on the bills that `paid_by` has on credit. */
  debtors: StoredSale[]
}

/** `handedIn` has the bills of the goods that came back on this one, by their token or, where none is named, their number. */
export function originOfBill(
  sale: StoredSale,
  lines: readonly StoredSaleLine[],
  handedIn: ReadonlyMap<unknown, BillOrigin>,
): BillOrigin {
  const earlier = [...handedIn.values()].flatMap(origin => origin.creditBills)
  return {
    worth: billWorth(sale, lines, line => handedIn.get(sourceOf(line))?.worth),
    creditBills: creditCentsOf(sale) > 0 ? [sale, ...earlier] : earlier,
  }
}

export const sourceOf = (line: StoredSaleLine) => line.exchange_token_id ?? line.exchange_original_bill

/** Of some goods of a bill. */
export function originOfGoods(sale: StoredSale, bill: BillOrigin, paidCents: number): TokenOrigin {
  const paid_amount = toRupees(paidCents)
  const paid_by = splitPaymentAmount(payBackMethod(sale, bill.worth), paid_amount)
  const isOwed = Object.keys(paid_by).some(isCreditMethod)
  return { paid_amount, paid_by, debtors: isOwed ? bill.creditBills.map(whoOwes) : [] }
}

const whoOwes = (sale: StoredSale): StoredSale => ({
  employee_id: sale.employee_id,
  employee_name: sale.employee_name,
  customer_id: sale.customer_id,
  customer_local_id: sale.customer_local_id,
  customer_name: sale.customer_name,
  customer_phone: sale.customer_phone,
})

/** Of a bill that goods were bought on with this token. */
export function originOfToken(token: Readonly<Record<string, unknown>>): BillOrigin {
  const paidCents = readCents(token.paid_amount)
  const paidBy = sharesOf(token.paid_by, paidCents)
  return {
    worth: { linesCents: readCents(token.amount), paidCents, paidBy },
    creditBills: readStoredList(token.debtors),
  }
}
