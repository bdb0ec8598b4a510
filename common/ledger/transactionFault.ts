/*
 * Checks a transaction against an ordered list of rules and returns the message of the first one
 * broken, or undefined when it passes them all.
 */
import { readCents } from '../money'
import { plainText } from '../text/cleanText'
import { needsFromAccount, needsToAccount } from './vocabulary'

/** The first rule that a transaction breaks, as a sentence. Device and server refuse the same ones. */
export function transactionFault(transaction: Readonly<Record<string, unknown>>): string | undefined {
  const { type, business_id, branch_id, date, status } = transaction
  // Either the id or the local id is enough to name an account, supplier or customer.
  const names = (whom: string) => Boolean(transaction[`${whom}_id`] || transaction[`${whom}_local_id`])
  // Every condition is worked out before one is chosen, so the order decides only which message
  // appears. The amount is tested as "not above zero", which refuses NaN too.
  const checks: [isFaulty: boolean, message: string][] = [
    [!business_id || !branch_id, 'Select a business and branch'],
    [!(readCents(transaction.amount) > 0), 'Amount must be greater than zero'],
    [!type || !date || !status, 'Transaction type, date and status are required'],
    [needsFromAccount(String(type)) && !names('from_account'), 'From account is required'],
    [needsToAccount(String(type)) && !names('to_account'), 'To account is required'],
    [plainText(type) === 'payment' && !names('supplier'), 'Supplier is required'],
    [
      names('customer') && (type !== 'Income' || names('from_account')),
      'Customer payments must be incoming to the receiving account',
    ],
  ]
  return checks.find(([isFaulty]) => isFaulty)?.[1]
}
