/*
 * Draws one payment of a divided transaction as a list row with its date, bank, amount and lock,
 * and the week balance where one is given. The row keeps almost nothing itself: values come from
 * the part and the form, and each edit goes back through the form as a divide action naming the
 * part's number. The only local state is the amount being typed, which covers the computed amount
 * until the field loses focus. A locked row disables its inputs, but the lock button stays usable.
 */
import { useState } from 'react'
import { formatAmount } from '../../../../../common/money'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { lock, unlocked } from '../../../../ui/controls/icons'
import { Select } from '../../../../ui/controls/Select'
import { DateField } from '../../../../ui/form/DateField'
import { NumberField } from '../../../../ui/form/NumberField'
import type { DivisionAction, Part } from '../entry/division'
import type { BankChoice, BankDetails } from '../entry/savedBanks'
import { describeWeekOf } from '../entry/schedule'
import type { EntryForm } from '../useEntry'
import { NO_SUCH_DAY } from './DetailFields'

interface PartRowProps {
  form: EntryForm
  part: Part
  /** Null when the payments name no bank account. */
  banks: BankChoice | null
  /**
   * Undefined leaves the balance out of the row. Zero is still shown, in the muted style, and only
   * an amount below zero turns bad.
   */
  weekBalance: number | undefined
}

/**
 * Holder "Perera" with bank "City Bank" gives "Perera (City Bank)". When both names are equal the
 * name appears once, when one is empty the other stands alone, and when both are empty a dash is
 * shown.
 */
function describeAccount({ accountHolderName: holder, bankName }: BankDetails): string {
  return holder && bankName && holder !== bankName ? `${holder} (${bankName})` : holder || bankName || '—'
}

/** One of the divided payments. */
export function PartRow({ form, part, banks, weekBalance }: PartRowProps) {
  const { number } = part
  // A part without an entry in the locks counts as unlocked.
  const isLocked = form.entry.division.locks[number] === true
  const divide = (step: DivisionAction) => form.act({ do: 'divide', step })
  // While it is typed, the field says what was typed, not what the total leaves of it.
  const [typed, setTyped] = useState<{ amount: number | null } | null>(null)
  // Undefined when there is no bank choice or none saved for this part. The select then shows
  // null, and toggling the lock passes on an undefined bank.
  const saved = banks?.savedOfPart(number)

  // An emptied field is kept only here: null never reaches the division, which holds on to its
  // last amount. Leaving the field clears the typed state, so the part's own amount shows again.
  function enter(amount: number | null) {
    setTyped({ amount })
    if (amount !== null) divide({ do: 'setAmount', part: number, amount })
  }

  return (
    <li className="flex flex-wrap items-start gap-x-1.5 gap-y-1 sm:flex-nowrap sm:gap-x-2">
      <span className="w-4 shrink-0 text-sm leading-10 text-muted tabular-nums sm:w-6">{number}</span>
      <DateField
        label={`payment ${number} date`}
        hideLabel
        className="w-38 shrink-0 [&_.ui-input]:gap-0"
        value={part.date}
        unreadFault={NO_SUCH_DAY}
        disabled={isLocked}
        onChange={value => divide({ do: 'set', field: 'dates', part: number, value })}
      />
      {banks && (
        <div className="min-w-0 max-sm:order-1 max-sm:ml-5.5 max-sm:flex-[1_1_50%] sm:flex-[3]">
          {banks.saved ? (
            <Select
              label={`Bank for payment ${number}`}
              hideLabel
              options={banks.options.map(option => ({ value: option.value, label: describeAccount(option) }))}
              value={saved?.value ?? null}
              disabled={isLocked}
              fault={form.faultAt(`part ${number} bank`)}
              onChange={value => divide({ do: 'set', field: 'banks', part: number, value })}
            />
          ) : (
            <p className="truncate text-sm text-muted sm:leading-10">
              {banks.isNew ? describeAccount(banks.details) : '—'}
            </p>
          )}
        </div>
      )}
      <NumberField
        label={`Amount for payment ${number}`}
        hideLabel
        className="flex-[2_1_0]"
        value={typed ? typed.amount : part.amount}
        disabled={isLocked}
        fault={form.faultAt(`part ${number} amount`)}
        onChange={enter}
        onBlur={() => setTyped(null)}
      />
      <Button
        variant={isLocked ? 'accent-soft' : 'ghost'}
        className="ui-btn--icon self-center"
        aria-label={isLocked ? 'Unlock payment row' : 'Lock payment row'}
        title={
          isLocked ? 'Locked. Date, bank, and amount stay fixed.' : 'Lock this payment date, bank, and amount'
        }
        onClick={() => divide({ do: 'toggleLock', part, bank: saved?.value })}
      >
        <Icon of={isLocked ? lock : unlocked} />
      </Button>
      {weekBalance !== undefined && (
        <span
          title={`Week balance after this payment (${describeWeekOf(part.date)})`}
          className={classes(
            'shrink-0 self-center text-right text-xs tabular-nums max-sm:order-2 sm:w-24',
            !banks && 'max-sm:w-full',
            weekBalance < 0 ? 'font-semibold text-bad' : 'text-muted',
          )}
        >
          <span className="block font-normal">Week balance</span>
          {formatAmount(weekBalance)}
        </span>
      )}
    </li>
  )
}
