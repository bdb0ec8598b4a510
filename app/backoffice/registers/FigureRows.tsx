import type { ReactNode } from 'react'
import { formatRupees, readCents } from '../../../common/money'
import type { CountChange, RegisterSession } from '../../../common/records/fields/registers'
import { countLinesOf, storedCashOf } from '../../../common/register/registerReport'
import type { RegisterFigures } from '../../../common/register/registerSummary'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import { firstSumText } from '../../data/records/firstSum'
import { classes } from '../../ui/classes'

export interface FigureRow {
  label: string
  value: string
  /** Beneath it, in lines. */
  note?: string
  tone?: 'good' | 'bad'
  /** `part`: a share of the row above. */
  rank?: 'part' | 'total'
  /** Shows what the figure is made of. */
  opens?: { hint: string; open: () => void }
}

type Look = Pick<FigureRow, 'rank' | 'opens' | 'note'>
export type FigureRowList = readonly (FigureRow | false)[]

export const amountRow = (label: string, rupees: number, look?: Look): FigureRow => ({
  label,
  value: formatRupees(rupees),
  ...look,
})

export const gainRow = (label: string, rupees: number, look?: Look): FigureRow =>
  rupees > 0
    ? { label, value: `+${formatRupees(rupees)}`, tone: 'good', ...look }
    : amountRow(label, rupees, look)

export const lossRow = (label: string, rupees: number, look?: Look): FigureRow =>
  rupees > 0 ? { ...amountRow(label, -rupees, look), tone: 'bad' } : amountRow(label, Math.abs(rupees), look)

/** The row that `draw` makes, unless the amount is nothing. */
export const ifAny = (draw: typeof amountRow, label: string, rupees: number | null, look?: Look) =>
  !!rupees && draw(label, rupees, look)

export const numberIfAny = (label: string, count: number) =>
  count !== 0 && { label, value: count.toLocaleString() }

export const differenceRow = (difference: number): FigureRow => ({
  ...amountRow(difference < 0 ? 'Short' : 'Excess', Math.abs(difference), { rank: 'total' }),
  tone: difference < 0 ? 'bad' : 'good',
})

export const countedRow = (register: RegisterSession, counted: number | null) =>
  counted !== null &&
  amountRow(register.closed_uncounted ? 'Closed without a count' : 'Actual Counted Amount', counted, {
    note: correctionsOf(register),
  })

/** Also those before a recall, which would else hide them. */
const correctionsOf = ({ count_changes }: RegisterSession) =>
  readStoredList<CountChange>(count_changes)
    .flatMap(({ before, cash_count, by_name }) => {
      const closed: RegisterSession = Object(before)
      const { counted: amount } = storedCashOf(closed)
      // Only the correction of a close changes its note.
      const wasCounted = 'closing_notes' in closed && !closed.closed_uncounted && amount !== null
      if (!wasCounted || readCents(amount) === readCents(cash_count)) return []
      return firstSumText({ first_sum: { amount, changed_by_name: by_name } })
    })
    .join('\n')

/** By a till that did not know of the close, or by one that says so. */
export const movedAfterCount = ({ cash_after_close }: RegisterSession) =>
  ifAny(amountRow, 'Moved after the count', readNumber(cash_after_close))

export const countRows = (count: Parameters<typeof countLinesOf>[0]) =>
  countLinesOf(count).map(({ value, pieces, amount }) =>
    amountRow(`Rs. ${value.toLocaleString()} × ${pieces}`, amount),
  )

type DrawerFigures = Pick<
  RegisterFigures,
  | 'recallAdjustment'
  | 'cashFromSales'
  | 'customerCashPaymentsTotal'
  | 'totalExpenses'
  | 'cashRefundAmount'
  | 'cashIn'
  | 'cashOut'
>

/** All that leads from the opening balance to the expected one. */
export const drawerRows = (figures: DrawerFigures, sales?: FigureRow['opens']): FigureRowList => [
  ifAny(amountRow, 'Recall cash adjustment', figures.recallAdjustment),
  ifAny(gainRow, 'Cash From Sales', figures.cashFromSales, { opens: sales }),
  ifAny(gainRow, 'Customer payments (cash)', figures.customerCashPaymentsTotal),
  ifAny(lossRow, 'Expenses', figures.totalExpenses),
  ifAny(lossRow, 'Cash Refunds', figures.cashRefundAmount),
  ifAny(gainRow, 'Cash In', figures.cashIn),
  ifAny(lossRow, 'Cash Out', figures.cashOut),
]

const TONES = { good: 'text-good', bad: 'text-bad' }

/** Names at the left, figures at the right. */
export function FigureRows({ rows }: { rows: FigureRowList }) {
  return (
    <dl className="grid grid-cols-1 content-start gap-1.5">
      {rows
        .filter(row => !!row)
        .map(({ label, value, note, tone, rank, opens }, position) => (
          <div
            key={`${position.toString()} ${label}`}
            className={classes(
              'flex items-baseline justify-between gap-4',
              rank === 'part' && 'pl-4 text-sm',
              rank === 'total' && 'font-semibold',
            )}
          >
            <dt className={classes('min-w-0 [overflow-wrap:anywhere]', rank !== 'total' && 'text-muted')}>
              {label}
              {note && <span className="block whitespace-pre-line text-xs">{note}</span>}
            </dt>
            <dd className={classes('shrink-0 tabular-nums', tone && TONES[tone])}>
              {opens ? (
                <button
                  type="button"
                  className="-my-2 cursor-pointer py-2 underline underline-offset-4"
                  title={opens.hint}
                  onClick={opens.open}
                >
                  {value}
                </button>
              ) : (
                value
              )}
            </dd>
          </div>
        ))}
    </dl>
  )
}

/** A part of a dialog under its name. */
export function FigureSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title} className="grid min-w-0 grid-cols-1 content-start gap-2">
      <h3 className="font-semibold text-sm">{title}</h3>
      {children}
    </section>
  )
}
