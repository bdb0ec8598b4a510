/*
 * Draws a short line of facts about a supplier: code and phone, bank account, and due period. Each
 * fact is first made into a text, and those that come out empty are dropped together with their
 * icons. With none left nothing is rendered, not even an empty list.
 */
import { plainText } from '../../../../common/text/cleanText'
import type { SavedBankAccount } from '../../../data/banks/bankAccounts'
import { getDueDays } from '../../../data/suppliers/supplierAccount'
import { Icon } from '../../../ui/controls/Icon'
import { bank, clock, truck } from '../../../ui/controls/icons'
import type { ListedSupplier } from '../directory/directory'

interface SupplierFactsProps {
  supplier: ListedSupplier
  account: SavedBankAccount['details'] | undefined
}

/** What is needed to reach him and to pay him. */
export function SupplierFacts({ supplier, account }: SupplierFactsProps) {
  const { supplier_code, phone } = supplier
  const dueDays = getDueDays(supplier)
  // With code "S7" and no phone the first text is "Code S7", without a dangling separator. A due
  // period of 0 days gives an empty text and so no clock.
  const facts = [
    { icon: truck, text: [supplier_code && `Code ${supplier_code}`, phone].filter(Boolean).join(' · ') },
    { icon: bank, text: describeAccount(account, supplier.supplier_name) },
    { icon: clock, text: dueDays > 0 ? `Due period: ${dueDays} days` : '' },
  ].filter(({ text }) => text)
  if (facts.length === 0) return null
  return (
    <ul className="flex flex-wrap gap-x-6 gap-y-1 text-sm text-muted">
      {facts.map(({ icon, text }) => (
        <li key={icon} className="flex items-center gap-1.5 [overflow-wrap:anywhere]">
          <Icon of={icon} size={16} />
          {text}
        </li>
      ))}
    </ul>
  )
}

/**
 * Gives an empty text unless both bank and number are known, since one without the other is no use
 * for a transfer.
 */
function describeAccount(account: SupplierFactsProps['account'], supplierName: string): string {
  const { bank_name, account_number, branch, account_holder_name: holder } = account ?? {}
  if (!bank_name || !account_number) return ''
  const number = branch ? `${account_number} (${branch})` : account_number
  // The holder is added only if his name differs from the supplier's once both went through
  // `plainText`. A missing holder also differs, but is then removed by the filter.
  return [bank_name, number, plainText(holder) !== plainText(supplierName) && holder]
    .filter(Boolean)
    .join(' · ')
}
