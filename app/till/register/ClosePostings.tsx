/*
 * Previews the ledger postings for the cash counted so far. The accounts and payment methods are
 * loaded through useLive, and planClose works out the postings from them during each render. A
 * non-empty plan becomes a table; otherwise a line of text tells whether the preview is loading,
 * there is nothing to book, or cash still needs an account. The settings dialog for linking
 * accounts opens from that text.
 */
import { useContext, useState } from 'react'
import { formatRupees, readCents, toRupees } from '../../../common/money'
import { linkedAccountId } from '../../../common/register/methodAccounts'
import { planClose } from '../../../common/register/planClose'
import type { Posting } from '../../../common/register/posting'
import { getCurrentUserContext } from '../../auth/scope'
import { readCloseFacts } from '../../data/registers/closePostings'
import type { RegisterSessionSummary } from '../../data/registers/summary'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { State, type Tone } from '../../ui/controls/State'
import { type Column, Table } from '../../ui/lists/Table'
import { SettingsDialogContext } from '../screen/SettingsLayer'

/**
 * A Record over the whole posting type, so a newly added type does not compile until it has a tone
 * here.
 */
const TONES: Record<Posting['type'], Tone> = {
  Income: 'good',
  Salary: 'warn',
  Payment: 'bad',
  Transfer: 'info',
  Expense: 'bad',
}

/** What the close will book with the cash counted so far, by the planner of the close itself. */
export function ClosePostings({ summary, counted }: { summary: RegisterSessionSummary; counted: number }) {
  // `counted` is neither used by the loader nor passed to useLive. It enters at planClose below,
  // so typing another count plans again from the facts already loaded.
  const { data, error } = useLive(
    ['pos_v3_payment_methods', 'accounts', 'expenses'],
    async () => (await readCloseFacts(summary.session, summary, await getCurrentUserContext())).facts,
    summary.paymentMethodsBreakdown,
  )
  // May be empty, depending on where this is rendered; the link button and the dialog are then
  // left out.
  const Settings = useContext(SettingsDialogContext)
  const [isLinking, setLinking] = useState(false)
  // With its account in place, an uncounted drawer is no reason to send anybody to the settings.
  const isCashLinked = data?.methods.some(
    method => method.method_code === 'cash' && linkedAccountId(method) > 0,
  )
  // planClose works in cents, so both the expected and the counted sum are converted before it;
  // toRupees turns a posting's cents back only for display.
  const expectedCents = readCents(summary.expectedBalance)
  // Until the facts are there the plan is empty, which leads to the text below and not to an empty
  // table.
  const postings = data ? planClose({ ...data, expectedCents }, readCents(counted)) : []
  // A posting without an account id is looked up as 0. An id that has no name, or an empty one,
  // shows as a dash.
  const nameOf = (accountId = 0) => data?.accountNames.get(accountId) || '—'
  const fromOf = (posting: Posting) => nameOf(posting.fromAccountId)
  // A payee's name goes before the account's, so a posting to a person names that person.
  const toOf = (posting: Posting) => posting.payee?.name || nameOf(posting.toAccountId)
  const className = '[overflow-wrap:anywhere]'
  const columns: Column<Posting>[] = [
    {
      title: 'Type',
      className,
      // On narrow screens the source and target stand under the type. From the sm breakpoint on
      // that line is hidden, and the From and To columns carry them.
      cell: posting => (
        <>
          <State tone={TONES[posting.type]}>{posting.type}</State>
          <span className="mt-1 block text-muted text-sm sm:hidden">
            {posting.fromAccountId && fromOf(posting)} → {toOf(posting)}
          </span>
        </>
      ),
    },
    { title: 'Amount', number: true, cell: ({ cents }) => formatRupees(toRupees(cents)) },
    { title: 'From', wide: true, className, cell: fromOf },
    { title: 'To', wide: true, className, cell: toOf },
  ]
  return (
    <section className="col-span-full grid grid-cols-1 gap-2">
      <h3 className="font-medium text-muted text-sm">Ledger transactions on close</h3>
      {postings.length > 0 ? (
        <Table
          label="Ledger transactions on close"
          columns={columns}
          rows={postings}
          getKey={posting => postings.indexOf(posting)}
          empty={{ title: '' }}
        />
      ) : (
        <p className="text-muted text-sm">
          {!data && !error && 'Loading preview…'}
          {isCashLinked && 'Nothing to book with this count.'}
          {(data || error) && !isCashLinked && (
            <>
              No ledger accounts mapped for cash — check Settings → Accounts.{' '}
              {Settings && (
                <Button variant="quiet" size="sm" onClick={() => setLinking(true)}>
                  Link accounts
                </Button>
              )}
            </>
          )}
        </p>
      )}
      {/* Open until it is closed: the hint goes as soon as cash has its account, and others may still lack theirs. */}
      {Settings && isLinking && <Settings tab="accounts" onClose={() => setLinking(false)} />}
    </section>
  )
}
