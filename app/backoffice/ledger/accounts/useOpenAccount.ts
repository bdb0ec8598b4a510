import { useEffect, useState } from 'react'
import type { LedgerAccount } from '../../../data/ledger/accounts'
import { keyOf } from '../../../data/records/links'
import { deviceSetting } from '../../../foundation/deviceSetting'

/** The account whose history is shown: at first the one of the last visit, and beside the list always one. */
export function useOpenAccount(accounts: readonly LedgerAccount[], storageKey: string, isWide: boolean) {
  const [remembered] = useState(() => deviceSetting(storageKey, stored => String(stored ?? '')))
  const [chosenKey, setChosenKey] = useState(remembered.read)
  const opened = accounts.find(account => keyOf(account) === chosenKey) ?? (isWide ? accounts[0] : undefined)
  const openedKey = opened && keyOf(opened)
  useEffect(() => {
    if (!openedKey) return
    // One that opened by itself stays open when another becomes the first.
    setChosenKey(openedKey)
    remembered.write(openedKey)
  }, [openedKey, remembered])
  return {
    opened,
    open: (account: LedgerAccount) => setChosenKey(keyOf(account)),
    close: () => setChosenKey(''),
  }
}
