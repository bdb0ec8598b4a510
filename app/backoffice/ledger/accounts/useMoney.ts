/*
 * Computes account balances from a live reading of the money, with a time limit on the waiting.
 * The keeper behind the readings lives in a ref: the first reading creates it, later ones reuse
 * it, and unmounting drops it.
 */
import { useEffect, useMemo, useRef } from 'react'
import { Refusal } from '../../../../common/refusal'
import { readNumber } from '../../../../common/text/numbers'
import {
  balancesByKey,
  keepMoney,
  type LedgerAccount,
  MONEY_KINDS,
  type Money,
} from '../../../data/ledger/accounts'
import { keyOf } from '../../../data/records/links'
import { useLive } from '../../../storage/live/useLive'
import { useRecordsComing } from '../../../storage/live/useRecordsComing'

const LONGEST_READ_MS = 15_000

function inTime(reading: Promise<Money>): Promise<Money> {
  return new Promise((resolve, reject) => {
    const late = new Refusal('Local transaction data is taking too long to respond. Please retry.')
    // Whichever settles first decides. A reading that comes after the limit changes nothing, but
    // it is not cancelled.
    const timer = setTimeout(() => reject(late), LONGEST_READ_MS)
    reading
      .then(resolve, error => {
        console.warn('Failed to load account transactions:', error)
        reject(new Refusal('Could not load account transactions. Please retry.'))
      })
      .finally(() => clearTimeout(timer))
  })
}

/**
 * One reading of the money serves all balances and histories. Until it is there, and on a new device until all of it has
 * come, the stored balances stand.
 */
export function useMoney(accounts: readonly LedgerAccount[]) {
  const kept = useRef<ReturnType<typeof keepMoney>>(null)
  useEffect(
    () => () => {
      kept.current?.drop()
      // Cleared as well as dropped, so that a reading after a remount makes a new keeper instead
      // of using the dropped one.
      kept.current = null
    },
    [],
  )
  const money = useLive(MONEY_KINDS, () => {
    kept.current ??= keepMoney()
    return inTime(kept.current.read())
  })
  const isComing = useRecordsComing(true, 'books')
  const balances = useMemo(() => money.data && balancesByKey(accounts, money.data), [accounts, money.data])
  // While records are still coming, a balance computed from part of them would be wrong, so it is
  // passed over: with 200 computed so far and 500 stored, 500 is shown. Afterwards the computed
  // one wins, even if it is 0.
  const balanceOf = (account: LedgerAccount) =>
    (isComing ? undefined : balances?.get(keyOf(account))) ?? readNumber(account.current_balance) ?? 0
  return { money, balanceOf }
}
