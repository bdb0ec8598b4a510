/*
 * Puts the time clock on a page of its own, with buttons for manual entry, advance payments and
 * earning items above the employee cards. One live read feeds both the cards and the dialogs, so
 * they work from the same people and items. Manual entry may first need an approval, while the
 * other two open at once; the advance dialog makes its own check after opening.
 */
import { useMemo, useState } from 'react'
import { useAuth } from '../../auth/session'
import { readTimeClock, TIME_CLOCK_KINDS } from '../../data/timecards/timeClock'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { box, cash, edit } from '../../ui/controls/icons'
import { getEmployeesAdmins, requestEmployeesAdminApproval } from '../approval/employeesAdminApproval'
import { EarningItemsDialog } from '../staff/EarningItemsDialog'
import { AdvanceDialog } from './clock/AdvanceDialog'
import { ManualEntryDialog } from './clock/ManualEntryDialog'
import { TimeNow } from './clock/Ticking'
import { TimeClockCards } from './TimeClockCards'

/** The time clock as a page of its own, with what is entered by hand. */
export function TimecardsSection() {
  const { user } = useAuth()
  const { data, error } = useLive(TIME_CLOCK_KINDS, readTimeClock)
  // The dialogs need the employees without their cards. Memoised on the data, the array stays the
  // same one when only the open dialog changes.
  const employees = useMemo(() => data?.people.map(({ employee }) => employee) ?? [], [data])
  // Holds at most one dialog; closing sets it to null, which unmounts the dialog and drops its
  // state.
  const [open, setOpen] = useState<'manual' | 'advance' | 'items' | null>(null)
  const close = () => setOpen(null)

  // As on the attendance page, whose guard would otherwise have an open door beside it.
  async function enterByHand() {
    // Without an Employees Admin there is nobody to approve, so the dialog opens directly. With
    // one or more, it opens only on a truthy answer; a refusal leaves the page as it was.
    const isGuarded = (await getEmployeesAdmins()).length > 0
    if (!isGuarded || (await requestEmployeesAdminApproval({ action: 'manual' }))) setOpen('manual')
  }

  // Manual entry and advance payment wait for the data, since they would otherwise open with an
  // empty list of employees. Earning items takes nothing from that read and is available at once.
  return (
    <div className="grid gap-4">
      <header className="flex flex-wrap items-center gap-2">
        <div className="mr-auto grid min-w-0 pr-4">
          <h2 className="font-semibold text-lg">
            Time Clock{' '}
            <span className="ml-2 tabular-nums">
              <TimeNow />
            </span>
          </h2>
          <span className="truncate text-muted text-sm">{user?.full_name || user?.email || 'User'}</span>
        </div>
        <Button variant="quiet" disabled={!data} onClick={enterByHand}>
          <Icon of={edit} />
          Manual Entry
        </Button>
        <Button variant="quiet" disabled={!data} onClick={() => setOpen('advance')}>
          <Icon of={cash} />
          Advance Payment
        </Button>
        <Button variant="quiet" onClick={() => setOpen('items')}>
          <Icon of={box} />
          Earning Items
        </Button>
      </header>
      <section className="grid gap-2" aria-label="Employees">
        <h3 className="font-semibold">Employees</h3>
        <TimeClockCards variant="page" data={data} error={error} />
      </section>
      {open === 'manual' && (
        <ManualEntryDialog employees={employees} items={data?.items ?? []} onClose={close} />
      )}
      {open === 'advance' && <AdvanceDialog employees={employees} onClose={close} />}
      {open === 'items' && <EarningItemsDialog onClose={close} />}
    </div>
  )
}
