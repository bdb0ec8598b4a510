/*
 * Draws the employees as clock cards and carries out what a press on one means. A press on
 * somebody without an open card clocks in, and on somebody with one clocks out; each goes through
 * a plain confirmation or, if there is more to ask, through a dialog. The person being asked about
 * is held in state, and whether a card is held with him decides which dialog appears. The data
 * comes from the parent, so after a write the cards change when the parent passes new data.
 */
import { useState } from 'react'
import type { ProductItem } from '../../../common/records/fields/payroll'
import { isYes } from '../../../common/staff/employees'
import { type Employee, employeeName } from '../../data/employees/employees'
import { keyOf } from '../../data/records/links'
import type { OnClock, TimeClock } from '../../data/timecards/timeClock'
import type { Timecard } from '../../data/timecards/timecards'
import { clockInEmployee, clockOutTimecard } from '../../data/timecards/timecardWrites'
import { showToast } from '../../foundation/events'
import { useRecordsComing } from '../../storage/live/useRecordsComing'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Message } from '../../ui/form/Message'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { useGrowingWindow } from '../../ui/lists/useGrowingWindow'
import { ClockCard, type ClockVariant } from './clock/ClockCard'
import { ClockOutDialog } from './clock/ClockOutDialog'
import { WorkingPlaceDialog } from './clock/WorkingPlaceDialog'

/**
 * One shared array, so the growing window gets the same empty list at each render before the data
 * arrives. That hook must run before the early returns below, as React needs the same hooks in the
 * same order.
 */
const NOBODY: OnClock[] = []
const IN_TAB = 'No active employees. Add employees in the Employees tab.'
const NO_ONE = {
  page: IN_TAB,
  hub: 'No active employees. Tap Employees to add your team.',
  posCart: IN_TAB,
}
const LOADING = { page: 'Loading timecards…', hub: 'Loading time cards…', posCart: 'Loading time clock…' }

/**
 * The toast comes only after the write has succeeded; a rejection goes on to the caller, which
 * reports it. With the place "Bar" it ends in "clocked in at Bar", with null in "clocked in ✓".
 */
async function clockIn(employee: Employee, place: string | null) {
  await clockInEmployee(employee, place)
  showToast(`${employeeName(employee)} clocked in ${place ? `at ${place}` : '✓'}`, { type: 'success' })
}

/**
 * The finished pieces are given only by the dialog; a plain confirmation leaves them undefined. A
 * rejection is passed on, so that either the dialog's form or the toast in press can report it.
 */
async function clockOut(employee: Employee, card: Timecard, done?: ProductItem[]) {
  await clockOutTimecard(card, done)
  showToast(`${employeeName(employee)} clocked out. Balance calculated.`, { type: 'success' })
}

/**
 * Builds a catch handler. An Error's own message is preferred; an Error with an empty message, or
 * a thrown value of another kind, gives the fallback text.
 */
const tell = (failure: string) => (error: unknown) =>
  showToast((error instanceof Error && error.message) || failure, { type: 'error' })

interface TimeClockCardsProps {
  variant: ClockVariant
  /** Of `readTimeClock`. */
  data?: TimeClock
  error?: string | null
}

/** A card for each employee, with which he clocks in and out. */
export function TimeClockCards({ variant, data, error }: TimeClockCardsProps) {
  const [asked, setAsked] = useState<OnClock | null>(null)
  const isAtTill = variant === 'posCart'
  // Drawing costs more than reading, and the till draws its cards anew after every sale.
  const { shown, hasMore, marker } = useGrowingWindow({
    items: data?.people ?? NOBODY,
    initialCount: isAtTill ? 8 : 12,
    step: 24,
    resetKey: variant,
  })
  // True is passed only for a list that was read and is empty; while data is missing the
  // comparison gives false.
  const areComing = useRecordsComing(data?.people.length === 0)
  // An error counts only as long as there is no data. Once people have been read, they stay on
  // screen even if a later read reports an error.
  if (!data) {
    if (error) return <Message isFault>{error}</Message>
    return isAtTill ? (
      <p className="panel-none">{LOADING[variant]}</p>
    ) : (
      <LoadingArea label={LOADING[variant]} />
    )
  }

  // Clocking out has more to ask when the employee is paid for products and at least one item
  // exists; with no items the plain confirmation is enough. Clocking in has more to ask when the
  // employee names a working place.
  async function press({ employee, card }: OnClock) {
    const hasMoreToSay = card
      ? isYes(employee.pay_for_products) && data?.items.length
      : isYes(employee.enable_working_place)
    // Nothing is written yet: the dialog does the clocking, or is closed and leaves everything as
    // it was.
    if (hasMoreToSay) return setAsked({ employee, card })
    const text = `Clock ${card ? 'out' : 'in'} ${employeeName(employee)}?`
    if (!(await confirmDialog({ title: 'Confirm', text }))) return
    if (card) await clockOut(employee, card).catch(tell('Failed to clock out'))
    else await clockIn(employee, null).catch(tell('Failed to clock in'))
  }

  if (data.people.length === 0)
    return (
      <p
        className={
          isAtTill ? 'panel-none' : 'rounded-card border border-line border-dashed p-8 text-center text-muted'
        }
      >
        {areComing ? 'The employees are on their way to this device.' : NO_ONE[variant]}
      </p>
    )
  // With nobody asked about, both names are undefined and neither dialog is drawn.
  const { employee, card } = asked ?? {}
  return (
    <>
      <ul
        className={
          isAtTill ? 'panel-strip' : 'grid grid-cols-[repeat(auto-fill,minmax(min(100%,290px),1fr))] gap-2'
        }
      >
        {data.people.slice(0, shown).map(person => (
          <li key={keyOf(person.employee)} className={isAtTill ? (person.card ? 'w-64' : 'w-48') : 'min-w-0'}>
            <ClockCard {...person} variant={variant} onPress={() => void press(person)} />
          </li>
        ))}
        {hasMore && <li ref={marker} aria-hidden="true" className="w-px" />}
      </ul>
      {employee && card && (
        <ClockOutDialog
          name={employeeName(employee)}
          items={data.items}
          onClockOut={done => clockOut(employee, card, done)}
          onClose={() => setAsked(null)}
        />
      )}
      {employee && !card && (
        <WorkingPlaceDialog
          name={employeeName(employee)}
          onChoose={place => {
            // The dialog closes before the write starts, so a failure can be told only by toast.
            // The clock-out dialog differs: it gets the promise and can show the failure itself.
            setAsked(null)
            clockIn(employee, place).catch(tell('Failed to clock in'))
          }}
          onClose={() => setAsked(null)}
        />
      )}
    </>
  )
}
