/*
 * Lets a payment be split into several, by number and by days between them, and lists the
 * resulting parts. The choices go into the entry's division, and listParts works the parts out
 * from the entry at each render, so they are never stored here. Beside each part stands what would
 * be left of the paying account's weekly limit, which useWeekBalances derives from the parts and
 * the pending transactions already recorded. The saved banks are handed down so that each part can
 * have its own.
 */
import { readNumber } from '../../../../../common/text/numbers'
import { isLinked, keyOf } from '../../../../data/records/links'
import { listRecords } from '../../../../data/records/listRecords'
import { isPending } from '../../../../data/suppliers/supplierAccount'
import { useLive } from '../../../../storage/live/useLive'
import { ChipSelect } from '../../../../ui/controls/ChipSelect'
import { IconButton } from '../../../../ui/controls/IconButton'
import { minus, plus } from '../../../../ui/controls/icons'
import { FormSection } from '../../../../ui/form/FormSection'
import { Message } from '../../../../ui/form/Message'
import { NumberField } from '../../../../ui/form/NumberField'
import { listParts, type Part, weekBalancesAfter } from '../entry/division'
import { type DivisionChoices, isFromCustomer, needsBankAccount } from '../entry/entry'
import { bankChoiceOf } from '../entry/savedBanks'
import { DAYS_GAP_PRESETS, FEWEST_PARTS, MOST_PARTS } from '../entry/schedule'
import type { EntryForm } from '../useEntry'
import { optionsWithIcons } from './optionsWithIcons'
import { PartRow } from './PartRow'

export function DividedPayments({ form }: { form: EntryForm }) {
  const { entry, act } = form
  const { count, gap, customDays } = entry.division
  const choose = (choices: Partial<DivisionChoices>) => act({ do: 'divide', step: { do: 'choose', choices } })
  // Keeps the count between FEWEST_PARTS and MOST_PARTS. An empty count starts from FEWEST_PARTS,
  // so plus gives one more than that, and a typed count far above the range comes back to
  // MOST_PARTS with one press of minus.
  const step = (by: number) =>
    choose({ count: Math.min(Math.max((count ?? FEWEST_PARTS) + by, FEWEST_PARTS), MOST_PARTS) })
  // The custom preset is copied with the days entered, for example "14 days", and the shared list
  // of presets stays as it is. Without days it keeps its own text.
  const gaps = DAYS_GAP_PRESETS.map(preset =>
    preset.value === 'custom' && customDays ? { ...preset, sub: `${customDays} days` } : preset,
  )
  const parts = listParts(entry)
  const balances = useWeekBalances(form, parts)
  // Null says that this payment needs no bank account, and then the hint about choosing a bank is
  // not shown either.
  const banks = needsBankAccount(entry) ? bankChoiceOf(entry, form.around) : null

  // Parts and balances are matched by position, so both must keep the same order. When there are
  // no balances the index finds nothing and the row gets undefined.
  return (
    <FormSection title="Divided payments">
      <NumberField
        label="Number of payments *"
        kind="whole"
        placeholder="e.g. 4"
        value={count}
        fault={form.faultAt('count')}
        onChange={count => choose({ count })}
        end={
          <span className="-mr-2.5 flex">
            <IconButton
              name="Decrease number of payments"
              icon={minus}
              disabled={(count ?? 0) <= FEWEST_PARTS}
              onClick={() => step(-1)}
            />
            <IconButton
              name="Increase number of payments"
              icon={plus}
              disabled={(count ?? 0) >= MOST_PARTS}
              onClick={() => step(1)}
            />
          </span>
        }
      />
      <ChipSelect
        label="Days gap *"
        options={optionsWithIcons(gaps)}
        value={gap}
        onChange={gap => choose({ gap })}
      />
      {gap === 'custom' && (
        <NumberField
          label="Custom days *"
          kind="whole"
          placeholder="e.g. 14"
          value={customDays}
          fault={form.faultAt('customDays')}
          onChange={customDays => choose({ customDays })}
        />
      )}
      {parts.length > 0 && (
        <div className="col-span-full grid gap-2">
          {banks && !banks.isNew && !banks.saved && (
            <p className="text-xs text-muted">Select a saved bank below to assign banks to each payment.</p>
          )}
          <ol aria-label="Divided payments" className="grid gap-3 sm:gap-2">
            {parts.map((part, index) => (
              <PartRow key={part.number} {...{ form, part, banks }} weekBalance={balances[index]} />
            ))}
          </ol>
          <Message isFault>{form.faultAt('parts')}</Message>
        </div>
      )}
    </FormSection>
  )
}

/** None when the paying account has no weekly limit; then nothing is read either. */
function useWeekBalances({ entry, around }: EntryForm, parts: readonly Part[]): number[] {
  // For a customer's payment the account in the form is passed over, as the limit concerns money
  // going out.
  const key = isFromCustomer(entry) ? '' : entry.values.from_account_id
  const account = around.accounts.find(account => keyOf(account) === key)
  const limit = readNumber(account?.weekly_limit)
  // The check for a limit stands in here and not around useLive, because a hook has to run at
  // every render. Without a limit the transactions are not read at all.
  async function readPlanned() {
    if (limit === null) return []
    // Just what is still pending on this same account counts beside the new parts.
    return (await listRecords('transactions')).filter(
      one => isPending(one) && isLinked(one, 'from_account_id', account),
    )
  }
  // The key, the account's id and the limit are what the reading depends on; left out, a newly
  // picked account could be shown with the transactions of the one before.
  const { data: planned } = useLive(['transactions'], readPlanned, [key, account?.id, limit])
  // While the transactions are still being read there are no balances, which avoids showing
  // figures that leave the planned payments out.
  return limit === null || !planned ? [] : weekBalancesAfter(parts, limit, planned)
}
