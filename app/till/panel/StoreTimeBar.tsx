/*
 * Draws the bar with the shop and branch, the holder of the register, and the clock. The session
 * and the signed-in cashier come from the till's store, and the names are looked up in local
 * records by readPlace and readHolder. Those run through usePanelData, so names read earlier can
 * stand there until a new answer comes.
 */
import { useStore } from 'zustand'
import type { SaleRegisterSession } from '../../../common/sale/records'
import { firstText } from '../../../common/text/cleanText'
import { formatApiDateNumeric, formatApiTimeShort } from '../../../common/time/dateDisplay'
import { authService } from '../../auth/authService'
import { localBranches, localBusinesses } from '../../auth/businessList'
import { Portrait } from '../../backoffice/approval/CashierCards'
import { listRecords } from '../../data/records/listRecords'
import { serverIdOf } from '../../storage/database/records'
import { Icon } from '../../ui/controls/Icon'
import { shop } from '../../ui/controls/icons'
import { CashierLock } from '../access/CashierLock'
import { toCashierChoice } from '../access/signInChoice'
import type { Till, TillCashier } from '../screen/tillStore'
import { useNow, usePanelData } from './usePanelData'

/** Where we are, who holds the register, and the time. */
export function StoreTimeBar({ till }: { till: Till }) {
  const session = useStore(till, state => state.register.session)
  const cashier = useStore(till, state => state.cashier)
  const { data: place } = usePanelData(till, 'place', ['businesses', 'branches'], () => readPlace(till))
  // The name holds both the register and the employee, so after a change of cashier the former
  // one's name is not shown in the meantime. Without a session the name is empty and only the lock
  // remains.
  const { data: holder } = usePanelData(
    till,
    `holder ${session?.register_number} ${cashier?.employee_id}`,
    ['employees', 'users'],
    async () => (session ? readHolder(session, cashier) : { name: '', photo: null }),
  )
  // The store's name stays blank until place is read, and “Store” appears only when the read found
  // none. The portrait is keyed by its photo, so a new picture starts a new portrait.
  return (
    <header className="panel-bar">
      <div className="flex min-w-0 flex-1 basis-32 items-center gap-2.5">
        <Icon of={shop} size={22} />
        <p className="panel-pair">
          <b>{place && (place.business || 'Store')}</b>
          <small>{place?.branch}</small>
        </p>
      </div>
      <div className="flex min-w-0 items-center gap-2.5 empty:hidden max-sm:order-last max-sm:basis-full">
        {holder?.name && (
          <>
            <Portrait key={holder.photo} photo={holder.photo} />
            <p className="panel-pair mr-auto max-w-44">
              <b title={holder.name}>{holder.name}</b>
              <small>Register open</small>
            </p>
          </>
        )}
        <CashierLock till={till} />
      </div>
      <Clock />
    </header>
  )
}

/**
 * A component of its own, so the minute's tick redraws the clock and not the whole bar.
 */
function Clock() {
  const now = new Date(useNow(60_000))
  return (
    <p className="panel-pair ml-auto flex-none text-right">
      <b>{formatApiTimeShort(now)}</b>
      <small>{formatApiDateNumeric(now)}</small>
    </p>
  )
}

async function readPlace({ scope }: Till) {
  const [businesses, branches] = await Promise.all([localBusinesses(), localBranches()])
  // The scope's ids go through Number, so a text “12” still finds the record with id 12.
  return {
    business: businesses.find(({ id }) => id === Number(scope.business_id))?.business_name,
    branch:
      branches.find(({ id }) => id === Number(scope.branch_id))?.branch_name || authService.user?.branch_name,
  }
}

/** The cashier who signed in with his PIN; without one, whoever opened the register. */
async function readHolder(
  session: SaleRegisterSession & { employee_id?: unknown },
  cashier: TillCashier | null,
) {
  // A missing id becomes NaN or 0. Both are falsy, so the employees are not read at all and the
  // search below finds nobody.
  const employeeId = Number(cashier?.employee_id ?? session.employee_id)
  const employees = employeeId ? await listRecords('employees') : []
  const employee = employees.find(row => serverIdOf(row) === employeeId)
  if (employee) return toCashierChoice(employee, [])
  // No employee record matched, so the names carried by the cashier and then the session are
  // tried.
  const name = firstText(cashier?.name, session.employee_name)
  const userId = Number(session.cashier_id)
  // Ends here with a name, or with an empty one when there is no user id to look up either.
  if (name || !userId) return { name, photo: null }
  const { user: own } = authService
  // The signed-in user is already at hand, so the list is read only for somebody else.
  const user = own?.id === userId ? own : (await listRecords('users')).find(row => serverIdOf(row) === userId)
  // If the user is not found or has no name at all, the id still gives a text, such as “Cashier
  // 7”.
  return { name: firstText(user?.full_name, user?.username, user?.email) || `Cashier ${userId}`, photo: null }
}
