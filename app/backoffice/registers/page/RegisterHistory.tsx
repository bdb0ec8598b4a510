/*
 * Lists the registers, each with its times, its main figures and ways to reprint or open its
 * report. RegisterHistory hands each register to Entry, which asks useEntryFigures for the figures
 * that suit its status. A closed register is described by what is stored on it, and one that is
 * not closed by its live summary.
 */
import {
  buildXReportPayload,
  formatRegisterTime,
  storedCashOf,
} from '../../../../common/register/registerReport'
import { registerKeyOf } from '../../../../common/register/registers'
import type { RegisterSession } from '../../../data/registers/session'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { drawer } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { List } from '../../../ui/lists/List'
import type { ListForms } from '../../../ui/lists/ListNotice'
import {
  amountRow,
  countedRow,
  differenceRow,
  type FigureRowList,
  ifAny,
  movedAfterCount,
} from '../FigureRows'
import { type Reprint, ReprintButton } from '../report/ReprintButton'
import { useRegisterSummary } from '../useRegisterSummary'

interface RegisterHistoryProps {
  registers: readonly RegisterSession[]
  /**
   * The text for an empty list is left out of the type because this component sets its own.
   */
  forms: Omit<ListForms, 'empty'>
  reprint: Reprint
  onOpen: (register: RegisterSession) => void
}

/**
 * The rest, reprint and onOpen, is passed on to each entry as it is.
 */
export function RegisterHistory({ registers, forms, ...actions }: RegisterHistoryProps) {
  return (
    <section aria-label="Register History" className="overflow-clip rounded-card bg-surface">
      <h2 className="flex gap-2 border-line/55 border-b px-4 py-3 text-muted text-sm">
        <span className="font-semibold">Register History</span>
        {registers.length} {registers.length === 1 ? 'session' : 'sessions'}
      </h2>
      <List
        {...forms}
        loadingText="Loading cash registry"
        faultTitle="Failed to load data"
        empty={{ icon: drawer, title: 'No register history yet' }}
        items={registers}
        getKey={(register, position) => registerKeyOf(register) ?? position}
        renderItem={register => <Entry register={register} {...actions} />}
      />
    </section>
  )
}

/**
 * This is a hook, so it is called from Entry, once for each register, and not in a loop over the
 * list. The summary is asked for before the status is looked at, to keep the order of hooks the
 * same when a register closes.
 */
function useEntryFigures(register: RegisterSession): FigureRowList {
  const summary = useRegisterSummary(register)
  const { opening, counted, difference, inHand } = storedCashOf(register)
  const first = amountRow('Opening Balance', opening)
  if (register.status !== 'closed') {
    // Without a summary the expected balance is unknown, so the entry shows the opening balance
    // alone instead of a wrong sum.
    if (!summary) return [first]
    return [
      first,
      ifAny(amountRow, 'Cash From Sales', summary.cashFromSales),
      amountRow('Expected', summary.expectedBalance),
    ]
  }
  // The double negation turns a difference of 0 or a missing one into false, which Entry filters
  // out. A drawer that was exact thus has no difference row, while one that was 50 short has.
  return [
    first,
    ifAny(amountRow, 'Cash From Sales', buildXReportPayload(register).cashFromSales),
    countedRow(register, counted),
    ifAny(amountRow, 'Cash in Hand', inHand),
    !!difference && differenceRow(difference),
    movedAfterCount(register),
  ]
}

type EntryProps = Pick<RegisterHistoryProps, 'reprint' | 'onOpen'> & { register: RegisterSession }

/**
 * The whole entry acts as the "View report" button. That button is static and has no transform or
 * filter, so its stretched ::after is placed against the article, which is relative. Give the
 * button a position, transform or filter, and the clickable area shrinks to the button. The
 * reprint button is raised above that layer so that it can still be clicked.
 */
function Entry({ register, reprint, onOpen }: EntryProps) {
  const figures = useEntryFigures(register).filter(row => !!row)
  const openedAt = formatRegisterTime(register.opened_at)
  const isOpen = register.status === 'open'
  // Without a closing time this is falsy and drops out of the line that is joined below, separator
  // included.
  const closed = register.closed_at && `Closed ${formatRegisterTime(register.closed_at)}`
  return (
    <article
      aria-label={`Register from ${openedAt}`}
      className="relative grid gap-3 border-line/55 border-b px-4 py-3 last:border-0 sm:grid-cols-[minmax(0,1fr)_auto]"
    >
      <div className="min-w-0">
        <h3 className="flex items-center gap-2 font-semibold">
          {openedAt} <State tone={isOpen ? 'good' : undefined}>{isOpen ? 'Open' : 'Closed'}</State>
        </h3>
        <p className="text-muted text-sm [overflow-wrap:anywhere]">
          {[register.employee_name, closed].filter(Boolean).join(' · ')}
        </p>
      </div>
      <div className="flex items-start gap-2 max-sm:order-last">
        <ReprintButton register={register} reprint={reprint} className="relative z-1" />
        {/* It reaches over the whole entry. */}
        <Button
          variant="quiet"
          className="static transform-none! filter-none! after:absolute after:inset-0"
          onClick={() => onOpen(register)}
        >
          View report
        </Button>
      </div>
      <dl className="grid grid-cols-2 gap-x-6 gap-y-2 sm:col-span-2 sm:grid-cols-3 wide:grid-cols-5">
        {figures.map(({ label, value, note, tone }) => (
          <div key={label}>
            <dt className="text-muted text-sm">{label}</dt>
            <dd
              className={classes(
                'tabular-nums',
                tone === 'bad' && 'text-bad',
                tone === 'good' && 'text-good',
              )}
            >
              {value}
            </dd>
            {note && <dd className="whitespace-pre-line text-muted text-xs">{note}</dd>}
          </div>
        ))}
      </dl>
    </article>
  )
}
