/*
 * Shows the full report of one register: its cash, sales, counts, movements and notes, with
 * buttons to reprint or correct it. A register that is not closed is drawn from its live summary,
 * a closed one from the figures stored with it, and several cards appear for closed ones alone.
 * Rows may carry an opener that sets the list state, which in turn shows the sales or the expenses
 * over the page. Cards without content leave themselves out.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { readCashEntries, withGivenBack } from '../../../../common/register/registerCash'
import {
  buildXReportPayload,
  getSessionNotesBreakdown,
  storedCashOf,
} from '../../../../common/register/registerReport'
import { firstText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { getSalesForRegister } from '../../../data/registers/registry'
import type { RegisterSession } from '../../../data/registers/session'
import { useLive } from '../../../storage/live/useLive'
import { Card } from '../../../ui/controls/Card'
import { State } from '../../../ui/controls/State'
import { usePageModalHistory } from '../../../ui/layers/usePageModalHistory'
import { usePage } from '../../../ui/page/usePage'
import {
  amountRow,
  countedRow,
  countRows,
  differenceRow,
  drawerRows,
  type FigureRow,
  type FigureRowList,
  FigureRows,
  ifAny,
  lossRow,
  movedAfterCount,
} from '../FigureRows'
import { Movements, movementsOf } from '../page/Movements'
import { salesRows } from '../salesRows'
import { useRegisterSummary } from '../useRegisterSummary'
import { Corrections } from './Corrections'
import { RegisterExpenses, RegisterSales, toTheSecond } from './RegisterLists'
import { type Reprint, ReprintButton } from './ReprintButton'

interface RegisterDetailsProps {
  register: RegisterSession
  reprint: Reprint
  onBack: () => void
}

/** The whole report of one register. */
export function RegisterDetails({ register, reprint, onBack }: RegisterDetailsProps) {
  // One state for both lists, so the sales and the expenses can never be open together.
  const [list, setList] = useState<'sales' | 'expenses' | null>(null)
  // Passed to two places, the cash rows and the sales rows, so that a sales figure opens the same
  // list from either card.
  const sales = { hint: 'Click to view sales', open: () => setList('sales') }
  const expenses = { hint: 'Click to view expenses', open: () => setList('expenses') }
  const cashRows = useCashRows(register, sales)
  const report = buildXReportPayload(register)
  const isClosed = register.status === 'closed'
  // Of an old register that reads the bills of years, and few have had such payments.
  const hasParts = isClosed && readCashEntries(register.ended_parts).length > 0
  // Reads the register's bills when it is closed and has ended parts, and otherwise answers null
  // without touching them. The hook itself must run on each render, so the condition sits inside
  // the reader. hasParts is part of the string below as well, because it changes what the reader
  // returns.
  const { data: sold } = useLive(
    ['sales'],
    async () => (hasParts ? getSalesForRegister(register) : null),
    `${register.register_number} ${hasParts}`,
  )
  // Until the bills are there, or when none are needed, the movements come from the register as it
  // is stored. Once they have been read, withGivenBack combines both before the list is built.
  const movements = isClosed ? movementsOf(sold ? withGivenBack(register, sold) : register) : []

  usePage({ title: 'Register Details', back: { label: 'Back', go: onBack } })
  usePageModalHistory({
    page: 'cashRegistry',
    modalPrefix: 'cashRegistry-ovl-',
    overlayDepth: 1,
    // Dismissing this page means going back to the history, the same as the back button. True
    // reports that the request was dealt with.
    tryDismiss() {
      onBack()
      return true
    },
  })
  // The history may have been scrolled far down, and its button had the focus.
  const top = useRef<HTMLElement>(null)
  // Runs once, before the browser paints, so the old scroll position is not seen. The focus is set
  // without scrolling, leaving the position to the next call alone. The section can take focus
  // because of its tabIndex of -1, which keeps it out of the tab order.
  useLayoutEffect(() => {
    top.current?.focus({ preventScroll: true })
    top.current?.scrollIntoView({ block: 'end' })
  }, [])

  return (
    <>
      <section ref={top} tabIndex={-1} className="ui-card grid grid-cols-1 gap-3 outline-none">
        <div className="[overflow-wrap:anywhere]">
          <h2 className="flex flex-wrap items-center gap-2 font-semibold">
            {register.register_number && `#${register.register_number}`}
            <State tone={isClosed ? undefined : 'good'}>{isClosed ? 'Closed' : 'Open'}</State>
          </h2>
          <p>{report.employeeName}</p>
          <p className="text-muted text-sm">Opened: {toTheSecond(register.opened_at)}</p>
          {isClosed && <p className="text-muted text-sm">Closed: {toTheSecond(register.closed_at)}</p>}
        </div>
        <div className="flex flex-wrap gap-2 empty:hidden">
          <ReprintButton register={register} reprint={reprint} />
          <Corrections register={register} />
        </div>
      </section>
      <div className="grid grid-cols-1 items-start gap-space wide:grid-cols-2">
        <RowsCard title="Cash Summary" rows={cashRows} />
        {isClosed && (
          <RowsCard
            title="Summary (Report)"
            rows={[
              ...salesRows(report, { sales, expenses }),
              ifAny(lossRow, '5. Total Cashout', report.cashOut),
            ]}
          />
        )}
        <RowsCard
          title="Opening cash count"
          rows={countRows(getSessionNotesBreakdown(register, 'opening'))}
        />
        {isClosed && <RowsCard title="Closing Cash Breakdown" rows={countRows(report.cashBreakdown)} />}
        {movements.length > 0 && <Movements title="Cash Movements" movements={movements} />}
        {isClosed && <Notes register={register} />}
      </div>
      {list === 'sales' && <RegisterSales register={register} onClose={() => setList(null)} />}
      {list === 'expenses' && <RegisterExpenses register={register} onClose={() => setList(null)} />}
    </>
  )
}

/**
 * Builds the rows of the "Cash Summary" card. The sales opener is used for a closed register; the
 * rows of one that is not closed are built without it.
 */
function useCashRows(register: RegisterSession, sales: FigureRow['opens']): FigureRowList {
  const summary = useRegisterSummary(register)
  const { opening, counted, difference, inHand } = storedCashOf(register)
  const first = amountRow('Opening Balance', opening)
  if (register.status !== 'closed') {
    // Stays null unless the register was recalled. The row below tests for null and not for truth,
    // so a drawer counted as 0 at recall is still listed.
    const recalled = register.recalled_at ? readNumber(register.recall_counted_cash) : null
    // The stored opening balance can be shown at once, while the other rows have to wait for the
    // summary.
    if (!summary) return [first]
    return [
      first,
      recalled !== null && amountRow('Cash counted at recall', recalled),
      ...drawerRows(summary),
      amountRow('Expected Balance', summary.expectedBalance, { rank: 'total' }),
    ]
  }
  const report = buildXReportPayload(register)
  // The expected balance comes before the count and the difference after it, so that the column
  // reads as a calculation. A difference of 0 gives no row.
  return [
    first,
    ...drawerRows(report, sales),
    ifAny(amountRow, 'Expected Balance', report.expectedBalance, { rank: 'total' }),
    countedRow(register, counted),
    !!difference && differenceRow(difference),
    ifAny(amountRow, 'Cash in Hand', inHand),
    movedAfterCount(register),
  ]
}

function RowsCard({ title, rows }: { title: string; rows: FigureRowList }) {
  // A list may hold false in place of rows that do not apply, so its length says nothing. If no
  // real row is left, the card with its title is dropped, as happens when no notes and coins were
  // counted.
  if (!rows.some(Boolean)) return null
  return (
    <Card title={title}>
      <FigureRows rows={rows} />
    </Card>
  )
}

function Notes({ register }: { register: RegisterSession }) {
  const [closing, opening] = [firstText(register.closing_notes), firstText(register.opening_notes)]
  const named = [closing && `Closing Notes: ${closing}`, opening && `Opening Notes: ${opening}`]
  // Closing and opening notes are joined by a line break, which the whitespace class keeps
  // visible: "A" and "B" become "Closing Notes: A" above "Opening Notes: B". The general notes
  // step in when both are empty, and then carry no such label.
  const text = named.filter(Boolean).join('\n') || firstText(register.notes)
  if (!text) return null
  return (
    <Card title="Notes">
      <p className="whitespace-pre-line [overflow-wrap:anywhere]">{text}</p>
    </Card>
  )
}
