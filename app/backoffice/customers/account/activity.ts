/*
 * Gathers all that the account view shows into one reading. The summary supplies the customer, his
 * sales and his payments; the accounts and user names only turn ids into readable text. Sales and
 * payments are then given a common key and time, so that they can be sorted as one list.
 */
import { paymentTimeMs } from '../../../../common/customers/balance'
import type { StoredSale } from '../../../../common/sale/records'
import { firstText } from '../../../../common/text/cleanText'
import { type AccountPayment, getCustomerAccountSummary } from '../../../data/customers/balances'
import { isLinked, keyOf } from '../../../data/records/links'
import { listRecords } from '../../../data/records/listRecords'
import type { RecordRef } from '../../../data/records/saveRecords'
import { readUserNames } from '../../../data/records/userNames'
import { saleIdentity, saleTimeMs } from '../../../data/sales/newestSales'

export interface ListedPayment {
  payment: AccountPayment
  accountName: string
  addedBy: string
  updatedBy: string
}

/**
 * The `sale` key tells a bill from a payment.
 */
export type Activity = { key: string; atMs: number } & ({ sale: StoredSale } | ListedPayment)

/** A customer's figures with his bills and payments in one list, newest first; null when he is not there. */
export async function readAccount(customer: RecordRef) {
  // The reads run side by side. Only a failing summary fails the whole; without accounts or names
  // the rows just show less.
  const [summary, accounts, people] = await Promise.all([
    getCustomerAccountSummary(customer),
    listRecords('accounts').catch(() => []),
    readUserNames().catch(() => null),
  ])
  if (!summary) return null
  const nameOf = (userId: unknown) => people?.get(String(userId))

  // A name stored on the payment wins over a lookup by id. An account that is not found still
  // shows by number, as 'Account #7'.
  function toActivity(payment: AccountPayment): Activity {
    const account = accounts.find(one => isLinked(payment, 'account_id', one))
    const updater = payment.updated_by ?? Reflect.get(payment, 'edited_by')
    return {
      // The two kinds count their ids apart.
      key: `${payment._ledger_transaction ? 'transaction' : 'payment'}-${keyOf(payment)}`,
      atMs: paymentTimeMs(payment),
      payment,
      accountName: firstText(
        account?.account_name,
        payment.account_id ? `Account #${payment.account_id}` : '',
      ),
      addedBy: firstText(payment.created_by_name, nameOf(payment.created_by)),
      updatedBy: firstText(payment.updated_by_name, nameOf(updater)),
    }
  }

  const activity: Activity[] = [
    ...summary.sales.map(sale => ({ key: `bill-${saleIdentity(sale)}`, atMs: saleTimeMs(sale), sale })),
    ...summary.payments.map(toActivity),
  ]
  // The sort is stable, so at equal times bills stay before payments.
  return { summary, activity: activity.sort((a, b) => b.atMs - a.atMs) }
}
