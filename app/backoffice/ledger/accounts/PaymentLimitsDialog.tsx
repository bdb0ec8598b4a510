/*
 * Edits the weekly and monthly payment limits of one account. Both are held as text while the form
 * is open, checked by faultOf and turned into numbers or null by readLimit on saving. Check and
 * save share readLimit, so what was checked is also what gets stored.
 */
import { type LedgerAccount, updateAccount } from '../../../data/ledger/accounts'
import { FormDialog } from '../../../ui/form/FormDialog'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'
import { useTypeOver } from '../../../ui/form/useTypeOver'

const ABOUT =
  'Set optional weekly and monthly limits for this account. Saved to the accounts table and synced to the server. ' +
  'When viewing upcoming payments grouped by week or month, each group row shows the total and remaining balance ' +
  '(limit minus total).'

/**
 * Blank text gives null, meaning no limit, which is different from a limit of 0. Commas are
 * dropped first: '1,500' becomes 1500.
 */
const readLimit = (text: string) => (text.trim() ? Number(text.replaceAll(',', '')) : null)

function faultOf(text: string) {
  // Only null is replaced by 0, so a blank field passes. Text such as '12abc' gives NaN, which ??
  // lets through to the finite test below, where it is refused.
  const limit = readLimit(text) ?? 0
  const isSound = Number.isFinite(limit) && limit >= 0
  return !isSound && 'Limits must be valid numbers (0 or greater), or leave blank to clear.'
}

export function PaymentLimitsDialog({ account, onClose }: { account: LedgerAccount; onClose: () => void }) {
  // String turns a stored 0 into '0', so it stays distinct from an absent limit, which is shown as
  // a blank field.
  const form = useForm({
    initial: { weekly: String(account.weekly_limit ?? ''), monthly: String(account.monthly_limit ?? '') },
    check: ({ weekly, monthly }) => ({ weekly: faultOf(weekly), monthly: faultOf(monthly) }),
    // Both limits are written on each save, and an emptied field clears its stored limit with
    // null.
    save: ({ weekly, monthly }) =>
      updateAccount(account, { weekly_limit: readLimit(weekly), monthly_limit: readLimit(monthly) }),
    failure: 'Failed to save payment limits',
  })
  const limit = {
    inputMode: 'decimal',
    inputClass: 'ui-input--number',
    placeholder: 'Leave blank for no limit',
  } as const
  return (
    <FormDialog
      title={['Payment limits', account.account_name].filter(Boolean).join(' · ')}
      about={ABOUT}
      saveLabel="Save limits"
      form={form}
      onClose={onClose}
    >
      <TextField
        label="Weekly limit (Rs.)"
        autoFocus
        {...useTypeOver()}
        {...limit}
        {...form.field('weekly')}
      />
      <TextField label="Monthly limit (Rs.)" {...useTypeOver()} {...limit} {...form.field('monthly')} />
    </FormDialog>
  )
}
