/*
 * Shows one account's balance with its pending total, and below that a notice, the history of its
 * rows, or both. The reading of transactions and payments arrives as money; buildAccountRows turns
 * it into rows for this account, and those feed the pending sum as well as AccountHistory. The
 * remaining props pass through to AccountHistory untouched.
 */
import { useMemo } from 'react'
import { formatWholeRupees, toRupees } from '../../../../common/money'
import type { LedgerAccount, Money } from '../../../data/ledger/accounts'
import type { Reading } from '../../../foundation/reading/useReading'
import { Card } from '../../../ui/controls/Card'
import { note } from '../../../ui/controls/icons'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { Figures } from '../../../ui/page/Figures'
import { AccountHistory, type AccountHistoryProps } from './AccountHistory'
import { buildAccountRows } from './accountRows'
import { totalCentsOf } from './rowGroups'

/**
 * The rows are left out because the panel builds them from money instead of taking them from its
 * parent.
 */
interface AccountTransactionsPanelProps extends Omit<AccountHistoryProps, 'rows'> {
  accounts: readonly LedgerAccount[]
  money: Reading<Money>
  balance: number
  /** Beside the list of accounts. */
  isWide: boolean
}

/** One account: what it holds, what is planned, and what has happened. */
export function AccountTransactionsPanel({
  accounts,
  money,
  balance,
  isWide,
  ...history
}: AccountTransactionsPanelProps) {
  const { account } = history
  const { data, error, forms } = money
  // Each build walks all transactions and payments, so the result is kept until one of the three
  // inputs changes identity. Before data arrives the list is empty.
  const rows = useMemo(
    () => (data ? buildAccountRows(account, data, accounts) : []),
    [account, data, accounts],
  )
  const isLoading = forms.status === 'loading'
  // Directions are not netted: a pending 50 coming in and a pending 20 going out give 70.
  const pending = formatWholeRupees(toRupees(totalCentsOf(rows.filter(row => row.isPending))))
  // While loading, neither the balance nor the pending total is shown, and no sign is passed.
  const figure = isLoading
    ? { value: 'Loading…', note: 'Loading transactions…' }
    : { value: formatWholeRupees(balance), note: `Total pending: ${pending}`, sign: balance }
  // An error with rows already present shows the notice above the history instead of replacing it.
  return (
    <>
      <Figures label="Account balance" figures={[{ label: 'Current Balance', ...figure }]}>
        {isWide && (
          <h2 className="min-w-0 flex-1 text-right">
            <span className="block text-sm text-muted">Transactions</span>
            <span className="block truncate font-semibold">{account.account_name}</span>
          </h2>
        )}
      </Figures>
      {(error || rows.length === 0) && (
        <Card>
          <ListNotice
            {...forms}
            loadingText="Loading transactions…"
            retryLabel="Retry"
            empty={{
              icon: note,
              title: 'No Transactions Yet',
              text: 'This account has no linked transactions.',
            }}
          />
        </Card>
      )}
      {rows.length > 0 && <AccountHistory {...history} rows={rows} />}
    </>
  )
}
