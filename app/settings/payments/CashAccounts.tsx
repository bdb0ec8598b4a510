/*
 * Edits how cash is split at register close: two deduction ticks for the main account, and a list
 * of extra accounts with a fixed amount each. The ticks of the main account are saved directly on
 * the payment method. The extra rows go through a draft in useExtraRows, which decides for each
 * kind of edit whether the whole list is stored now, on leaving, or not yet. A row without an
 * account can be on screen, but it falls out of the draft once a save has succeeded.
 */
import { useState } from 'react'
import type { Deductions } from '../../../common/records/fields/paymentMethods'
import { mainDeductionsOf, parseExtraLedgerAccounts } from '../../../common/register/methodAccounts'
import {
  type ExtraAccountRow,
  saveCashExtraLedgerAccounts,
  setCashPrimaryDeductionFlags,
} from '../../data/registers/methodAccounts'
import type { PaymentMethod } from '../../data/registers/methodRules'
import { Button } from '../../ui/controls/Button'
import { Select } from '../../ui/controls/Select'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { NumberField } from '../../ui/form/NumberField'
import { useOnLeave } from '../../ui/form/useOnLeave'
import { type Accounts, accountKeyOf, optionsOf, saved } from './accountOptions'

/**
 * The same two flags are described differently for main and extra accounts, so the texts can't be
 * shared. Salary lowers the Income of an extra account but not that of main; supplier payments
 * lower that of main but not that of an extra one.
 */
const MAIN_HINTS = {
  deduct_salary:
    'Post Salary ledger transactions from main cash on register close (does not reduce main Income amount)',
  deduct_supplier_payment:
    'Reduce main cash Income by supplier payments; post Payment ledger rows on register close',
}
const EXTRA_HINTS = {
  deduct_salary:
    'Reduce this extra fixed Income by cash salary paid; post Salary (and Transfer overflow) on register close',
  deduct_supplier_payment:
    'Post Payment (and Transfer overflow) from this account on register close; does not reduce Income',
}
/**
 * An added row has no account yet, which is why adding it stores nothing.
 */
const NEW_ROW = { accountKey: '', fixed_amount: null, deduct_salary: false, deduct_supplier_payment: false }

interface CashAccountsProps {
  cash: PaymentMethod
  accounts: Accounts
}

/** What the main cash account pays, and the accounts that take a fixed part of every day's cash. */
export function CashAccounts({ cash, accounts }: CashAccountsProps) {
  const { rows, isTyped, edit, storeTyped } = useExtraRows({ cash, accounts })
  // An amount can be typed, or an account cleared, without being stored yet. This hands over what
  // is pending, and only while something is.
  useOnLeave(storeTyped, isTyped)
  const options = optionsOf(accounts, '— Select account —')
  // Builds a new array and a new row and leaves the old ones untouched. The store function relies
  // on this, since it tells a later edit by the array being another one.
  const withRow = (index: number, change: Partial<ExtraAccountRow>) =>
    rows.map((row, at) => (at === index ? { ...row, ...change } : row))

  return (
    <div className="grid grid-cols-1 gap-3 border-line border-t pt-3">
      <fieldset aria-label="Main account" className="flex flex-wrap items-center gap-x-5">
        <span className="font-medium text-sm">Main account</span>
        <DeductionTicks
          flags={mainDeductionsOf(cash)}
          hints={MAIN_HINTS}
          onChange={flag => saved(setCashPrimaryDeductionFlags(cash, flag), 'Failed to save cash settings')}
        />
      </fieldset>
      {rows.map((row, index) => (
        <fieldset
          key={index.toString()}
          aria-label={`Extra ${index + 1}`}
          className="grid min-w-0 grid-cols-[minmax(0,1fr)_8rem] items-end gap-x-3 gap-y-1"
        >
          <Select
            label={`Extra ${index + 1}`}
            options={options}
            value={row.accountKey}
            // Without an account it is only stored on leaving: most choose another one next.
            onChange={accountKey => edit(withRow(index, { accountKey }), accountKey !== '', true)}
          />
          <NumberField
            label="Fixed amount"
            placeholder="Fixed Rs *"
            maxLength={14}
            value={row.fixed_amount}
            onChange={fixed_amount => edit(withRow(index, { fixed_amount }), false, row.accountKey !== '')}
            onBlur={storeTyped}
            onKeyDown={event => event.key === 'Enter' && storeTyped()}
          />
          <div className="flex items-center gap-5 self-center">
            <DeductionTicks
              flags={row}
              hints={EXTRA_HINTS}
              onChange={flag => edit(withRow(index, flag), row.accountKey !== '')}
            />
          </div>
          <Button
            variant="ghost"
            className="justify-self-end"
            title="Remove extra account"
            onClick={() =>
              edit(
                rows.filter(other => other !== row),
                true,
              )
            }
          >
            Remove
          </Button>
        </fieldset>
      ))}
      <Button variant="quiet" className="justify-self-start" onClick={() => edit([...rows, NEW_ROW], false)}>
        + Add cash account
      </Button>
    </div>
  )
}

/** The stored rows until somebody edits them; from then on his own, which are stored as he goes. */
function useExtraRows({ cash, accounts }: CashAccountsProps) {
  const [draft, setDraft] = useState<ExtraAccountRow[] | null>(null)
  const [isTyped, setTyped] = useState(false)
  // Stored rows name their account by server id, which is exchanged here for the key the select
  // uses. An account that is not in the list gives an empty key, so the row shows "Select
  // account".
  const rows =
    draft ??
    parseExtraLedgerAccounts(cash).map(({ ledger_account_id, ...extra }) => ({
      ...extra,
      accountKey: accountKeyOf(accounts, ledger_account_id),
    }))

  async function store(next: ExtraAccountRow[]) {
    // Cleared before the wait, so that a blur following Enter does not send the same rows a second
    // time. It also overrides the mark that edit has set just before in the same event.
    setTyped(false)
    if (!(await saved(saveCashExtraLedgerAccounts(cash, next), 'Failed to save extra cash accounts'))) return
    // Keeps the first row for each account and drops rows without one. With the accounts A, none,
    // A and the amounts 100, 200, 300, only A with 100 remains.
    const kept = next.filter(
      row => row.accountKey && next.find(first => first.accountKey === row.accountKey) === row,
    )
    // Unless he has gone on meanwhile.
    setDraft(latest => (latest === next ? kept : latest))
  }

  return {
    rows,
    isTyped,
    // Choosing an account, or removing a row, stores at once. An amount waits for blur, Enter or
    // leaving, and is marked only if its row has an account. A mark set earlier survives edits
    // that store nothing, so ticking a box in an unfinished row does not lose an amount typed in
    // another.
    edit(next: ExtraAccountRow[], isStoredNow: boolean, isStoredOnLeaving = false) {
      setDraft(next)
      setTyped(isTyped || isStoredOnLeaving)
      if (isStoredNow) void store(next)
    },
    // Blur also comes when nobody has typed; then nothing is saved.
    storeTyped() {
      if (isTyped) void store(rows)
    },
  }
}

interface DeductionTicksProps {
  flags: Deductions
  hints: Record<keyof Deductions, string>
  /**
   * Receives only the flag that was switched. The caller lays it over the row or passes it on as
   * it is, so the other flag keeps its value.
   */
  onChange: (flag: Partial<Deductions>) => void
}

/**
 * The const assertion keeps the flag names as literal types, so they can index both flags and
 * hints.
 */
const TICKS = [
  ['deduct_salary', 'Salary'],
  ['deduct_supplier_payment', 'Supplier'],
] as const

function DeductionTicks({ flags, hints, onChange }: DeductionTicksProps) {
  return TICKS.map(([flag, label]) => (
    <div key={flag} title={hints[flag]}>
      <ToggleRow label={label} checked={flags[flag]} onChange={isSet => onChange({ [flag]: isSet })} />
    </div>
  ))
}
