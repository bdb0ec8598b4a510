import { authService } from '../auth/authService'
import { setRealtimeStatusSource } from '../auth/presence/onlinePresence'
import { setProductRepair } from '../data/products/productRepairs'
import { setArrivalSource } from '../data/registers/arrival'
import { getCurrentSession } from '../data/registers/currentSession'
import { readTillCashier, setTillCashierSource } from '../data/registers/session'
import { setTillSession } from '../data/sales/tillSession'
import { clearSelectedCashier } from '../data/selectedCashier'
import { onAppEvent } from '../foundation/events'
import { setComingSource } from '../storage/live/useRecordsComing'
import { repairRowsByIds } from '../sync/integrity/repairRows'
import { webSocketService } from '../sync/realtime/webSocketService'
import { areRecordsComing, awaitArrival } from '../sync/service/arrival'
import { clearPosCashier, isDrawerLocked, readPosCashierSession } from '../till/access/cashierSession'
import { clearApprovalLog } from '../till/approvals/approvalLog'
import { markSkipRegistryManuallyClosed } from '../till/register/dailyRegister'
import { createServiceRunner } from './serviceRunner'
import { services } from './services'

// All that a signed-in device runs. It is fetched with the session, so that the sign-in screen opens without it.

export { Dashboard } from '../workspace/Dashboard'

setRealtimeStatusSource(() => webSocketService.getStatus().connected)
setProductRepair(ids => repairRowsByIds('products', ids))
function signOutCashier() {
  // As after a close at this till: the next drawer is chosen.
  markSkipRegistryManuallyClosed(authService.user?.branch_id ?? null)
  clearSelectedCashier()
  clearPosCashier()
}
setTillCashierSource(readPosCashierSession, signOutCashier, isDrawerLocked)
setArrivalSource(awaitArrival)
// Staff, customers and suppliers come with the products.
setComingSource(areRecordsComing)
onAppEvent('sessionEnded', clearPosCashier)
onAppEvent('sessionEnded', clearApprovalLog)
// Whoever signs in next would sell into the drawer of the one before him.
onAppEvent('sessionEnded', clearSelectedCashier)
setTillSession({
  getRegisterSession: getCurrentSession,
  getCashierName: () => readTillCashier()?.name ?? null,
})

export const background = createServiceRunner(services)
