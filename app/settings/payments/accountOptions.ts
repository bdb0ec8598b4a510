import { Refusal } from '../../../common/refusal'
import type { listLocalAccounts } from '../../data/ledger/accounts'
import { keyOf } from '../../data/records/links'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { showToast } from '../../foundation/events'
import { serverIdOf } from '../../storage/database/records'

export type Accounts = Awaited<ReturnType<typeof listLocalAccounts>>

export const optionsOf = (accounts: Accounts, none: string) => [
  { value: '', label: none },
  ...accounts.map(account => ({
    value: keyOf(account),
    label: account.account_type ? `${account.account_name} (${account.account_type})` : account.account_name,
  })),
]

/** Empty where the linked account is no longer in use. */
export function accountKeyOf(accounts: Accounts, serverId: number): string {
  const account = serverId ? accounts.find(one => serverIdOf(one) === serverId) : undefined
  return account ? keyOf(account) : ''
}

/** Every control saves by itself, so a failure is told at once. True when it was saved. */
export function saved(saving: Promise<unknown>, failure: string): Promise<boolean> {
  return saving.then(
    () => true,
    error => {
      if (!(error instanceof Refusal)) logCaughtError(failure, error)
      showToast(error instanceof Refusal ? error.message : failure, { type: 'error' })
      return false
    },
  )
}
