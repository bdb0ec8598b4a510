/*
 * Lets each active payment method be linked to a ledger account and given a commission percentage.
 * One live reading supplies methods and accounts together; while either is lacking, a sentence
 * stands in place of the list. There is no save button: the account select stores at once, the
 * commission when its field is left, and a failed save is told in a toast. A stored commission
 * comes back through the live reading as a new prop, which then resets the draft in the field.
 * Cash gets a further block of accounts once its main account is linked.
 */
import { useEffect, useState } from 'react'
import { linkedAccountId, normalizeCommissionPercent } from '../../../common/register/methodAccounts'
import { listLocalAccounts } from '../../data/ledger/accounts'
import {
  linkPaymentMethodToAccount,
  migrateLegacyPaymentMethodAccounts,
  setPaymentMethodCommission,
} from '../../data/registers/methodAccounts'
import type { PaymentMethod } from '../../data/registers/methodRules'
import { getAllLocalPaymentMethods } from '../../data/registers/paymentMethods'
import { useLive } from '../../storage/live/useLive'
import { MethodIcon } from '../../till/payment/MethodIcon'
import { Select } from '../../ui/controls/Select'
import { Message } from '../../ui/form/Message'
import { NumberField } from '../../ui/form/NumberField'
import { useOnLeave } from '../../ui/form/useOnLeave'
import { type Accounts, accountKeyOf, optionsOf, saved } from './accountOptions'
import { CashAccounts } from './CashAccounts'

/**
 * Both lists are read side by side, and if one read fails, the whole fails. Inactive methods are
 * dropped here, so a branch with nothing but inactive ones counts as having no methods.
 */
async function read() {
  const [methods, accounts] = await Promise.all([getAllLocalPaymentMethods(), listLocalAccounts()])
  return { methods: methods.filter(method => method.is_active), accounts }
}

/**
 * Tells only the first lack: loading comes before missing methods, and those come before missing
 * accounts. Null means that both lists have entries and the rows can be drawn.
 */
function lackOf(data: Awaited<ReturnType<typeof read>> | undefined): string | null {
  if (!data) return 'Loading…'
  if (data.methods.length === 0) return 'No payment methods found. Add methods under Payment Methods first.'
  return data.accounts.length === 0
    ? 'No active accounts found. Create accounts in Accounts view first.'
    : null
}

/** Into which accounts the close of a register books what each method took. */
export function AccountsTabPanel() {
  const { data, error } = useLive(['pos_v3_payment_methods', 'accounts'], read)
  // Runs on mount and not on every render. The void keeps the promise from being returned to
  // React, which expects a cleanup function or nothing. Nobody waits for it, so the rows may
  // appear before it is done.
  useEffect(() => void migrateLegacyPaymentMethodAccounts(), [])
  const lack = lackOf(data)
  return (
    <section className="grid grid-cols-1 items-start gap-x-8 gap-y-3 wide:grid-cols-[minmax(0,1fr)_20rem]">
      <h3 className="col-span-full font-semibold">Payment Methods → Accounts</h3>
      <div className="grid grid-cols-1 gap-3">
        <Message isFault>{error}</Message>
        {lack && !error && <p className="text-muted">{lack}</p>}
        {!lack &&
          data?.methods.map(method => (
            <MethodAccount key={method.method_code} method={method} accounts={data.accounts} />
          ))}
      </div>
      <HowItIsBooked />
    </section>
  )
}

function MethodAccount({ method, accounts }: { method: PaymentMethod; accounts: Accounts }) {
  // Cash is told by its code and not by its name, so renaming the method does not take its extra
  // accounts away.
  const isCash = method.method_code === 'cash'
  // The link is kept as a server id, while the select works with keys. The key is empty when
  // nothing is linked or the linked account is not in the list; then the select shows "No account"
  // and the extra cash accounts stay hidden.
  const accountKey = accountKeyOf(accounts, linkedAccountId(method))
  return (
    <fieldset
      aria-label={method.method_name}
      className="grid min-w-0 grid-cols-1 gap-3 rounded-card border border-line p-3"
    >
      <div className="grid grid-cols-[minmax(0,1fr)_7rem] items-center gap-3 sm:grid-cols-[minmax(0,1fr)_minmax(0,1fr)_7rem]">
        <div className="flex items-center gap-3 max-sm:col-span-full">
          <span className="grid w-6 shrink-0 place-items-center">
            <MethodIcon method={method} />
          </span>
          <p className="min-w-0 [overflow-wrap:anywhere]">
            <span className="block font-medium">{method.method_name}</span>
            <span className="text-muted text-sm">
              Code: {method.method_code}
              {isCash && ' · extra = fixed − salary; main = counted − opening − extra net'}
            </span>
          </p>
        </div>
        <Select
          hideLabel
          label="Account"
          options={optionsOf(accounts, '— No account —')}
          value={accountKey}
          onChange={key => saved(linkPaymentMethodToAccount(method, key), 'Failed to save account link')}
        />
        <Commission method={method} />
      </div>
      {isCash && accountKey && <CashAccounts cash={method} accounts={accounts} />}
    </fieldset>
  )
}

function Commission({ method }: { method: PaymentMethod }) {
  // Zero becomes null, so that no commission shows as an empty field and not as 0.
  const stored = normalizeCommissionPercent(method.commission_percent) || null
  /** What was typed stays until the stored figure changes, or until it is refused. */
  const [draft, setDraft] = useState({ over: stored, percent: stored })
  // Setting state while rendering makes React start again with the new draft before anything is
  // painted. Say 2.5 is typed into an empty field: over is null and percent 2.5. When the saved
  // 2.5 comes back as stored, over differs from it, and both become 2.5. Without the comparison
  // this would render for ever.
  if (draft.over !== stored) setDraft({ over: stored, percent: stored })
  const { percent } = draft
  // Both sides are normalized in the same way before they are compared, so typing the stored
  // figure again counts as no change and saves nothing.
  const isTyped = (normalizeCommissionPercent(percent) || null) !== stored
  async function store() {
    if (!isTyped) return
    const isSaved = await saved(setPaymentMethodCommission(method, percent), 'Failed to save commission %')
    // Puts the stored figure back after a failure. Otherwise the refused one would still count as
    // typed, and every further blur would send it again.
    if (!isSaved) setDraft({ over: stored, percent: stored })
  }
  useOnLeave(store, isTyped)
  return (
    <NumberField
      hideLabel
      label="Commission %"
      placeholder="Comm %"
      title="Commission % deducted on register close (saved per payment method)"
      maxLength={6}
      end={percent === null ? undefined : '%'}
      value={percent}
      onChange={next => setDraft({ over: stored, percent: next })}
      onBlur={store}
      onKeyDown={event => event.key === 'Enter' && event.currentTarget.blur()}
    />
  )
}

/**
 * Fixed text whose sums are not calculated: 15,000 − 10,000 = 5,000 for the extra account, and
 * 55,000 − 0 − 5,000 = 50,000 for main. Whoever changes how a register close is booked has to
 * change these words by hand.
 */
function HowItIsBooked() {
  return (
    <aside className="grid gap-2 rounded-card bg-raised p-4 text-muted text-sm [&_b]:font-semibold [&_b]:text-ink">
      <p>
        Link each POS payment method to a ledger account (saved on the server per branch). On register close,
        each mapped method gets a completed <b>Income</b> entry to its account. Notes look like{' '}
        <i>(31/05/2026) — Total Cash</i> or <i>— Total Card</i>.
      </p>
      <p>
        For <b>Cash</b>, extra accounts with a <b>fixed Rs</b> amount get Income of <i>fixed − salary</i>{' '}
        (e.g. Rs 15,000 fixed, Rs 10,000 salary → Income Rs 5,000 to that account). Main cash Income is{' '}
        <b>total cash counted − opening balance − extra net Income</b> (e.g. counted Rs 55,000, opening Rs 0,
        extra net Rs 5,000 → main Income Rs 50,000). Salary and Supplier Payment still get separate ledger
        rows when ticked on main or extra. What main paid to suppliers comes in as Income of its own first,
        since it was not in the counted cash. Salary over extra fixed may post Transfer overflow to main.
      </p>
      <p>
        Set a <b>Commission %</b> on any method to deduct processor/bank fees from register-close income; the
        deducted amount is shown in the ledger note (e.g. Commission 2.5% (Rs 250.00)).
      </p>
    </aside>
  )
}
