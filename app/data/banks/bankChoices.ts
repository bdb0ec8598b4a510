import { type Bank, KNOWN_BANKS } from '../../../common/banks/knownBanks'
import { textsIn } from '../../../common/text/storedJson'
import { deviceSetting } from '../../foundation/deviceSetting'
import { useServer } from '../../foundation/reading/useServer'

/** In a picker, the choice of a bank whose name is typed. */
export const OTHER_BANK_VALUE = '__other__'

const PAYING_HOLDERS_PER_BANK = 15

const recentBanks = deviceSetting('accountsView.slBanksMru', textsIn)

const payingHolders = deviceSetting('accountsView.payingHoldersByBank', stored =>
  Object.fromEntries(Object.entries(Object(stored)).map(([bank, holders]) => [bank, textsIn(holders)])),
)

/** The known banks, those used lately first. */
export function getBankNameChoices(): string[] {
  return [...new Set([...recentBanks.read().filter(name => KNOWN_BANKS.includes(name)), ...KNOWN_BANKS])]
}

/** The server's list; empty while it cannot be had. */
export function useBanks(): readonly Bank[] {
  const { data } = useServer<Bank[]>('/api/v1/banks?active_only=false')
  return Array.isArray(data) ? data : []
}

export function rememberPayingHolder(bankName: string, holderName: string): void {
  const [bank, holder] = [bankName.trim(), holderName.trim()]
  if (!bank || !holder) return
  const byBank = payingHolders.read()
  const holders = [...new Set([holder, ...textsIn(byBank[bank])])].slice(0, PAYING_HOLDERS_PER_BANK)
  payingHolders.write({ ...byBank, [bank]: holders })
}
