/*
 * Puts up the dialog in which a protected action is approved, by an admin's PIN, by an admin's ID
 * card or, where allowed, by an owner's password. PIN and card both end in `approve`, which
 * remembers the admin for the next time and then answers; the password answers directly, without
 * an employee. The three ways share one task, so they have one busy state and one fault between
 * them. A refusal is thrown inside the task and leaves the dialog open, while closing or
 * cancelling answers null.
 */
import { useMemo, useState } from 'react'
import { Refusal } from '../../../common/refusal'
import { isEmployeesAdmin } from '../../../common/staff/employees'
import {
  type Employee,
  employeeName,
  employeePhoto,
  getLocalEmployeeByQrCode,
  getLocalEmployees,
} from '../../data/employees/employees'
import { verifyEmployeesAdminPin } from '../../data/employees/pinCheck'
import { keyOf } from '../../data/records/links'
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsColon } from '../../foundation/slot'
import { Button } from '../../ui/controls/Button'
import { Tabs } from '../../ui/controls/Tabs'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { AdminMark, CashierCards, Portrait } from './CashierCards'
import { OWNER_LOGIN_FORM, OwnerLoginForm } from './OwnerLoginForm'
import { PinPad } from './PinPad'
import { useEmployeeQrScanner } from './useEmployeeQrScanner'

/**
 * The keys are also the permitted values of `action`, so a new action needs its title here.
 */
const TITLES = { edit: 'Edit', delete: 'Delete', manual: 'Manual entry', approve: 'Approve day off' }

export interface AdminQuestion {
  action: keyof typeof TITLES
  /** An owner or admin of the business may answer with his password. */
  allowOwnerLogin?: boolean
}

export interface Approver {
  name: string
  /** Null for an owner or admin, whose `name` is what he signs in with. */
  employee: Employee | null
}

interface Props extends AdminQuestion {
  admins: readonly Employee[]
  onAnswer: (approver: Approver | null) => void
}

/** Who approved last on this device. */
function lastAdminOf([first]: readonly Employee[]) {
  // Kept apart by business and branch, both taken from the first admin: business 1 and branch 2
  // give `employees-admin-selection:1:2`. With no admins at all, both parts are `local`.
  const key = `employees-admin-selection:${first?.business_id ?? 'local'}:${first?.branch_id ?? 'local'}`
  // `Object` turns a stored null or undefined into an empty object, so that reading `server_id`
  // from it cannot throw.
  return deviceSetting(lsColon(key), (stored): Partial<Pick<Employee, 'id' | 'server_id'>> => Object(stored))
}

export function EmployeesAdminApprovalDialog({ action, allowOwnerLogin, admins, onAnswer }: Props) {
  const task = useTask()
  // The cards compare `chosen` with these objects by identity. Built anew on each render, they
  // would no longer match the one held in state, and no card would be marked.
  const choices = useMemo(
    () =>
      admins.map(employee => ({
        employee,
        name: employeeName(employee),
        photo: employeePhoto(employee),
        isAdmin: false,
      })),
    [admins],
  )
  // An employee without a `server_id` is never matched, or he would pass for the last one when
  // nothing is stored. The first admin is then chosen, and nobody if the list is empty.
  const [chosen, setChosen] = useState(() => {
    const last = lastAdminOf(admins).read()
    return (
      choices.find(({ employee }) => employee.server_id && employee.server_id === last.server_id) ??
      choices[0]
    )
  })
  // With no admin to choose, the password form is the only way offered, without tabs. If that is
  // not allowed either, the admin view explains what has to be set up.
  const [mode, setMode] = useState<'admin' | 'owner'>(allowOwnerLogin && !chosen ? 'owner' : 'admin')

  const remember = ({ id, server_id }: Employee) => lastAdminOf(admins).write({ id, server_id })
  function approve(employee: Employee) {
    remember(employee)
    onAnswer({ name: employeeName(employee), employee })
  }
  // The fault spoke of the former admin's PIN, so it goes with him. Digits already typed go too,
  // because the pad is keyed by the chosen employee and starts anew.
  function choose(choice: (typeof choices)[number]) {
    setChosen(choice)
    remember(choice.employee)
    task.setFault('')
  }

  // The promise is handed back because the pad waits for it before it empties itself, whether the
  // PIN was right or not.
  const enter = (pin: string) =>
    task.run(async () => {
      if (!chosen) return
      // The server may have taken a new one while the dialog stood open: only then can it check his PIN.
      const { local_id } = chosen.employee
      const employees = await getLocalEmployees()
      // Matched by `local_id`, which he has before the server knows him. Without one, the record
      // from the opening of the dialog is used.
      const employee = employees.find(one => local_id && one.local_id === local_id) ?? chosen.employee
      if (!(await verifyEmployeesAdminPin(employee, pin)))
        throw new Refusal('Incorrect PIN. Try again or scan admin ID card.')
      approve(employee)
    }, 'PIN verification failed')

  // The order of the checks decides which reason is shown: unknown card, then no admin, then an
  // admin who is not in the list. The holder need not be the one chosen above. He is compared by
  // key, since his record was read separately and is another object.
  async function checkCard(code: string) {
    const employee = await getLocalEmployeeByQrCode(code)
    if (!employee) throw new Refusal('No employee found for this ID card')
    if (!isEmployeesAdmin(employee)) throw new Refusal('This card is not an Employees Admin')
    // Also when there is no other: whoever has left keeps his card, but not his say.
    if (!admins.some(admin => keyOf(admin) === keyOf(employee)))
      throw new Refusal('This Employees Admin is not available for approval here')
    approve(employee)
  }
  // Listens whichever tab is shown. As an approval reader it takes a card even while the caret is
  // in the password field.
  useEmployeeQrScanner(code => task.run(() => checkCard(code), 'This card cannot approve'), {
    isApproval: true,
  })

  const byAdmin = (
    <div
      className={`mt-3 ${choices.length > 1 ? 'cashier-sign-in' : 'grid grid-cols-[minmax(0,1fr)] gap-3'}`}
    >
      {!chosen && (
        <Message isFault>
          No Employees Admin set. Enable “Employees admin” on an employee and set a PIN, or use Owner / Admin
          login.
        </Message>
      )}
      {chosen && choices.length > 1 && (
        <CashierCards
          title="Select Employees Admin"
          cashiers={choices}
          chosen={chosen}
          showsRegisters={false}
          isBusy={task.isBusy}
          onChoose={choose}
          onPress={choose}
        />
      )}
      {chosen && choices.length === 1 && (
        <div className="flex items-center justify-center gap-3 text-ink">
          <Portrait photo={chosen.photo} />
          <span className="grid min-w-0">
            <span className="text-muted text-sm">Employees Admin</span>
            <strong className="truncate font-semibold">{chosen.name}</strong>
          </span>
          <AdminMark title="Employees Admin" />
        </div>
      )}
      <PinPad
        key={chosen && keyOf(chosen.employee)}
        label="Scan ID card or enter PIN"
        onEnter={enter}
        isBusy={task.isBusy}
        fault={task.fault}
      />
    </div>
  )
  const byOwner = (
    <OwnerLoginForm
      loginLabel="Email / username"
      failure="Owner/admin verification failed"
      hasFocus={!chosen}
      task={task}
      onVerified={name => onAnswer({ name, employee: null })}
    />
  )
  // Only one of the two is mounted, so changing the tab discards a half-typed PIN or password.
  const way = mode === 'admin' ? byAdmin : byOwner
  // The Approve button stands in the footer, outside the form, and submits it through the form's
  // id. The PIN needs no such button, as the fourth digit sends it.
  return (
    <Dialog
      alert
      keepOpen
      busy={task.isBusy}
      size={choices.length > 1 ? 'lg' : 'md'}
      title={`${TITLES[action]} approval required`}
      onClose={() => onAnswer(null)}
      footer={
        <>
          <Button variant="quiet" size="lg" disabled={task.isBusy} onClick={() => onAnswer(null)}>
            Cancel
          </Button>
          {mode === 'owner' && (
            <Button type="submit" form={OWNER_LOGIN_FORM} size="lg" busy={task.isBusy}>
              {task.isBusy ? 'Verifying…' : 'Approve'}
            </Button>
          )}
        </>
      }
    >
      <p className="text-sm">
        {allowOwnerLogin
          ? 'Approve with owner/admin password, or an Employees Admin PIN / ID card.'
          : 'Scan an Employees Admin ID card, or select an admin and enter their PIN — same as POS approval.'}
      </p>
      {allowOwnerLogin && chosen ? (
        <Tabs
          label="Who approves"
          tabs={[
            { id: 'admin' as const, label: 'Employees Admin', disabled: task.isBusy },
            { id: 'owner' as const, label: 'Owner / Admin', disabled: task.isBusy },
          ]}
          value={mode}
          onChange={next => {
            setMode(next)
            // The fault is shared, and would otherwise appear under the other way of approving.
            task.setFault('')
          }}
        >
          {way}
        </Tabs>
      ) : (
        way
      )}
    </Dialog>
  )
}
