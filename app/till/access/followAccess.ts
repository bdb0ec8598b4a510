import { isCashierAdminEmployee, maxDiscountPercentOf } from '../../../common/staff/employees'
import { readNumber } from '../../../common/text/numbers'
import { onNewLocalDay } from '../../data/registers/days'
import { takeRegisterChange } from '../../data/registers/registerChange'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { onAppEvent } from '../../foundation/events'
import { isPosInBackground, watchPosActivity } from '../../foundation/performance'
import { followStored } from '../../storage/live/followStored'
import { hasWaitingRegisters, isSkipCashRegistryEnabled } from '../register/dailyRegister'
import { showTillToast } from '../screen/feedback'
import { changeBill, type Till } from '../screen/tillStore'
import { readPosCashierSession } from './cashierSession'
import { getActivePosCashierEmployees, getEmployeeRowId } from './cashiers'
import { followCashOut } from './followCashOut'
import { followRegisterAge } from './followRegisterAge'
import { startChangeRegisterFlow } from './registerFlows'
import { isGateAsking, lookAgain, reconsiderOpening } from './runGate'

/** Keeps it settled who sells at this till and into which register, until the returned function is called. */
export function followAccess(till: Till): () => void {
  // Behind another page nobody is asked for a PIN.
  const look = () => {
    if (!isPosInBackground()) void (takeRegisterChange() ? startChangeRegisterFlow(till) : lookAgain(till))
  }
  // A moment later: a till that is mounted and ended at once must not use up what was asked of it.
  const atStart = setTimeout(look)
  const stops = [
    () => clearTimeout(atStart),
    watchPosActivity(look),
    onAppEvent('generalSettingsChanged', look),
    onAppEvent('syncCompleted', () => {
      if (hasWaitingRegisters() && isSkipCashRegistryEnabled()) look()
    }),
    onNewLocalDay(() => {
      if (isSkipCashRegistryEnabled()) look()
    }),
    onAppEvent('openDrawerSelectionRequested', look),
    askWhenRegisterIsGone(till),
    followStored(['cash_registers', 'employees'], () => void reconsiderOpening(till)),
    lookWhenCashiersCome(till, look),
    followCashier(till),
    followCashOut(till),
    followRegisterAge(till),
    takeCustomerOfDisplay(till),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

/** The register was closed at another till, or in the office. What lies over the till is looked at first. */
function askWhenRegisterIsGone(till: Till): () => void {
  let isDue = false
  return till.subscribe(({ register, layers }, former) => {
    const isGone = former.register.isOpen === true && register.isOpen === false
    // Its own dialogs have to do with it already.
    if (isGone) isDue = !isGateAsking(till)
    if (!isDue || layers.length > 0) return
    isDue = false
    void lookAgain(till)
  })
}

/** A scan closes what lay open after the last bill before its item begins the next one. */
const BETWEEN_BILLS_MS = 500

/**
 * On a new device they may come late, and elsewhere the first of them may just have got a PIN. Nobody is asked for his in
 * the middle of a bill, nor while the change is counted.
 */
function lookWhenCashiersCome(till: Till, look: () => void): () => void {
  let isDue = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const lookBetweenBills = () => {
    clearTimeout(timer)
    const { bill, entry, layers } = till.getState()
    if (!isDue || bill.lines.length > 0 || layers.length > 0 || entry.searchText) return
    timer = setTimeout(() => {
      isDue = false
      look()
    }, BETWEEN_BILLS_MS)
  }
  const stops = [
    () => clearTimeout(timer),
    till.subscribe(lookBetweenBills),
    followStored(['employees'], () => {
      isDue = true
      lookBetweenBills()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

/** What the bill asks about its cashier. */
function followCashier(till: Till): () => void {
  async function read() {
    const employees = await getActivePosCashierEmployees()
    const session = readPosCashierSession()
    const employee = employees.find(row => getEmployeeRowId(row) === session?.employee_id)
    till.setState({
      hasCashierAdmin: employees.some(isCashierAdminEmployee),
      cashier: session && {
        employee_id: session.employee_id,
        name: session.name,
        // Of the record: a right that is taken away ends before the shift does.
        is_cashier_admin: employee !== undefined && isCashierAdminEmployee(employee),
        maxDiscountPercent: employee ? maxDiscountPercentOf(employee) : null,
      },
    })
  }
  const update = () =>
    void read().catch(error => logCaughtError('The cashier could not be read', error, { level: 'error' }))
  update()
  const stops = [onAppEvent('posCashierSessionChanged', update), followStored(['employees'], update)]
  return () => {
    for (const stop of stops) stop()
  }
}

function takeCustomerOfDisplay(till: Till): () => void {
  return onAppEvent('customerDisplaySelectCustomer', ({ customer_id, customer_name }) => {
    const id = String(customer_id ?? '')
    if (!id || !customer_name) return
    const name = String(customer_name)
    const customer = { id, server_id: readNumber(id), local_id: id, customer_name: name }
    changeBill(till, bill => ({ ...bill, customer }))
    showTillToast(`Customer selected from display: ${name}`)
  })
}
