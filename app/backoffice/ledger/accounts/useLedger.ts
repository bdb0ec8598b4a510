/*
 * Loads the local accounts and their money as two separate live readings and offers one balance
 * lookup over both. The list does not wait for the slower money, and a failure of one leaves the
 * other usable.
 */
import { useMemo } from 'react'
import { Refusal } from '../../../../common/refusal'
import { readNumber } from '../../../../common/text/numbers'
import {
  balancesByKey,
  type LedgerAccount,
  listLocalAccounts,
  MONEY_KINDS,
  type Money,
  readMoney,
} from '../../../data/ledger/accounts'
import { keyOf } from '../../../data/records/links'
import { useLive } from '../../../storage/live/useLive'

const LONGEST_READ_MS = 15_000
/**
 * One shared array, so that the memo below is not recomputed on each render while the list is
 * loading.
 */
const NO_ACCOUNTS: LedgerAccount[] = []

function readMoneyInTime(): Promise<Money> {
  return new Promise((resolve, reject) => {
    const late = new Refusal('Local transaction data is taking too long to respond. Please retry.')
    // The timer only ends the waiting; the reading itself runs on, and its late result is ignored
    // because the promise is already settled.
    const timer = setTimeout(() => reject(late), LONGEST_READ_MS)
    readMoney()
      .then(resolve, error => {
        console.warn('Failed to load account transactions:', error)
        reject(new Refusal('Could not load account transactions. Please retry.'))
      })
      .finally(() => clearTimeout(timer))
  })
}

/** The accounts stand at once with their stored balances; one reading of the money then serves all of them. */
export function useLedger() {
  const list = useLive(['accounts'], listLocalAccounts)
  const accounts = list.data ?? NO_ACCOUNTS
  const money = useLive(MONEY_KINDS, readMoneyInTime)
  const balances = useMemo(() => money.data && balancesByKey(accounts, money.data), [accounts, money.data])
  // A computed balance wins even when it is 0: with 0 computed and 500 stored, the answer is 0.
  // The stored one serves only if none was computed.
  const balanceOf = (account: LedgerAccount) =>
    balances?.get(keyOf(account)) ?? readNumber(account.current_balance) ?? 0
  return { list, accounts, money, balanceOf }
}
