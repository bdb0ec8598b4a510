/*
 * Shows either the employee modules as tiles or one module in their place, decided by the page's
 * `section` parameter. Pressing a tile that has a `Section` opens the page with that parameter;
 * another tile is kept in local state, and its `Dialog` opens over the tiles.
 */
import { Suspense, useState } from 'react'
import { countPastDueInstallments } from '../../../common/payroll/loans'
import { formatBusinessDateYmd } from '../../../common/time/time'
import { usePermissions } from '../../auth/permissions'
import { listRecords } from '../../data/records/listRecords'
import { useLive } from '../../storage/live/useLive'
import { Launcher } from '../../ui/page/Launcher'
import { usePage } from '../../ui/page/usePage'
import { HubTimeClock } from '../attendance/HubTimeClock'
import { EMPLOYEE_MODULE_TILES, type EmployeeTile } from './employeeTiles'

/** Everything about employees: the tiles, or the section that the history's entry names. */
export function EmployeesView() {
  const { params, goBack } = usePage()
  // An unknown id, or that of a tile without a `Section`, finds nothing and leaves the tiles on
  // screen.
  const open = EMPLOYEE_MODULE_TILES.find(({ id, Section }) => Section && id === params.section)
  usePage(open && { title: open.heading ?? open.title, back: { label: 'Back', go: goBack } })
  if (!open?.Section) return <Hub />
  return (
    <Suspense key={open.id}>
      <open.Section />
    </Suspense>
  )
}

function Hub() {
  const { openPage } = usePage()
  const rights = usePermissions()
  const [pressed, setPressed] = useState<EmployeeTile | null>(null)
  const { data: loans = [] } = useLive(['employee_loans'], () => listRecords('employee_loans'))
  // Today's business date decides what is past due. The badge goes to the `employee_loans` tile
  // alone.
  const badge = { count: countPastDueInstallments(loans, formatBusinessDateYmd()), says: 'past due' }
  // A tile without an `isOffered` test is on offer to everyone.
  const tiles = EMPLOYEE_MODULE_TILES.filter(({ isOffered }) => isOffered?.(rights) ?? true)

  return (
    <>
      <nav aria-label="Employee modules">
        <Launcher
          tiles={tiles.map(tile => (tile.id === 'employee_loans' ? { ...tile, badge } : tile))}
          onOpen={tile => (tile.Section ? openPage('employees', { section: tile.id }) : setPressed(tile))}
        />
      </nav>
      <HubTimeClock />
      <Suspense>{pressed?.Dialog && <pressed.Dialog onClose={() => setPressed(null)} />}</Suspense>
    </>
  )
}
