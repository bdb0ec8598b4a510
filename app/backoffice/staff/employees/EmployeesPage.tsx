/*
 * Shows the branch's employees as cards in an active and an inactive group, with a search, and
 * opens the form that adds or edits one. The search narrows the list before it is split, so both
 * groups and their counts follow it. Switching a card on or off saves straight from here, without
 * the form. Beside that, an effect goes through the whole list, whatever the search, and has a
 * card code saved for those who lack one.
 */
import { useEffect, useRef, useState } from 'react'
import { hasCard } from '../../../../common/staff/cardCodes'
import { usePermissions } from '../../../auth/permissions'
import { type Employee, searchEmployees } from '../../../data/employees/employees'
import { ensureEmployeeQrCode, updateEmployee } from '../../../data/employees/employeeWrites'
import { useEmployees } from '../../../data/employees/useEmployees'
import { keyOf } from '../../../data/records/links'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { users } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { SearchField } from '../../../ui/form/SearchField'
import { useTask } from '../../../ui/form/useTask'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { RenderWindow } from '../../../ui/lists/RenderWindow'
import { ManagementActionsMenu } from '../../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../../ui/page/PageHeaderActions'
import { isListedActive } from '../isListedActive'
import { EmployeePhotoCard } from './EmployeePhotoCard'
import { EmployeeFormWizard } from './form/EmployeeFormWizard'

/**
 * Both the number of cards a group begins with and the number each further step adds.
 */
const CARDS_AT_ONCE = 36
const GROUPS = [
  { isActive: true, title: 'Active Employees', none: 'No active employees found' },
  { isActive: false, title: 'Inactive Employees', none: 'No inactive employees found' },
]

/** The employees of the branch as cards, the active ones first. */
export function EmployeesPage() {
  const { may } = usePermissions()
  const { data = [], forms } = useEmployees()
  const [search, setSearch] = useState('')
  /** The form is open: for this employee, or for a new one. */
  const [form, setForm] = useState<{ employee?: Employee } | null>(null)
  // Shared by all cards, so the message of a failed switch stands above the groups, not on the
  // card.
  const switching = useTask()
  const mayEdit = may('employees', 'update')
  // Either false or the function that opens an empty form. The menu entry and the invitation both
  // hang on it, so neither is offered without the right to create.
  const add = may('employees', 'create') && (() => setForm({}))
  const found = searchEmployees(data, search)
  useMissingCodes(data, mayEdit)

  // `run` tells whether the saving went through; if not, the toast is skipped and the page shows
  // `switching.fault`.
  async function setActive(employee: Employee, isActive: boolean) {
    const status = isActive ? 'active' : 'inactive'
    const isSaved = await switching.run(() => updateEmployee(employee, { status }), 'Update failed')
    if (isSaved) showToast(`Employee marked as ${status}!`, { type: 'success' })
  }

  const renderCard = (employee: Employee) => (
    <EmployeePhotoCard
      employee={employee}
      mayEdit={mayEdit}
      onEdit={() => setForm({ employee })}
      onSetActive={isActive => setActive(employee, isActive)}
    />
  )

  // Both groups are drawn once anything is found, so one of them may be empty and then shows its
  // `none` line. The count covers all employees that match, not just the cards drawn so far.
  function renderGroup({ isActive, title, none }: (typeof GROUPS)[number]) {
    const employees = found.filter(employee => isListedActive(employee) === isActive)
    const count = <span className="text-sm font-normal text-muted">{countOf(employees.length)}</span>
    return (
      <Card key={title} title={title} headerExtra={count} collapsible defaultOpen={isActive}>
        {employees.length === 0 && <p className="text-muted">{none}</p>}
        <div className="grid grid-cols-[repeat(auto-fill,minmax(148px,1fr))] gap-space empty:hidden">
          <RenderWindow
            items={employees}
            initialCount={CARDS_AT_ONCE}
            step={CARDS_AT_ONCE}
            resetKey={search}
            getKey={keyOf}
            renderItem={renderCard}
          />
        </div>
      </Card>
    )
  }

  const firstOne = add && (
    <Button variant="quiet" onClick={add}>
      Add Your First Employee
    </Button>
  )
  // Passed on only while the list itself is empty. When a search finds nobody among existing
  // employees, the notice has its title alone.
  const invitation = { text: 'Start building your team by adding your first employee', action: firstOne }
  return (
    <div className="grid grid-cols-1 gap-space">
      <PageHeaderActions>
        <ManagementActionsMenu items={[add && { label: 'Add Employee', onSelect: add }]} />
      </PageHeaderActions>
      <SearchField
        label="Search employee"
        placeholder="Search employee..."
        className="w-full sm:w-96"
        value={search}
        onChange={setSearch}
      />
      <Message isFault>{switching.fault}</Message>
      {found.length > 0 ? (
        GROUPS.map(renderGroup)
      ) : (
        <Card>
          <ListNotice
            {...forms}
            loadingText="Loading employees…"
            faultTitle="Failed to load employees"
            empty={{ icon: users, title: 'No employees found', ...(data.length === 0 && invitation) }}
          />
        </Card>
      )}
      {form && <EmployeeFormWizard employee={form.employee} onClose={() => setForm(null)} />}
    </div>
  )
}

const countOf = (count: number) => (count === 1 ? '1 employee' : `${count.toLocaleString()} employees`)

/** Imported employees have no code to clock in with. Each is tried once: a refusal brings him back without one. */
function useMissingCodes(employees: readonly Employee[], mayReplace: boolean): void {
  // A ref, since a change to it needs no new render. It lasts as long as the page is mounted, so
  // coming back to the page allows another try.
  const tried = useRef(new Set<string>())
  useEffect(() => {
    for (const employee of employees) {
      if (hasCard(employee) || !mayReplace || tried.current.has(keyOf(employee))) continue
      // Marked before the saving starts, not after: the effect runs again whenever the list
      // changes, and would otherwise start a second attempt while the first is still under way.
      // Without the right to update nobody is marked, so all are still tried if the right arrives
      // later.
      tried.current.add(keyOf(employee))
      ensureEmployeeQrCode(employee).catch(error =>
        console.warn('An ID card code could not be saved:', error),
      )
    }
  }, [employees, mayReplace])
}
