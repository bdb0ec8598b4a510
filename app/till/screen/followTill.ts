import { getCurrentSession } from '../../data/registers/currentSession'
import { tellDrawers } from '../../data/registers/endPartPayments'
import { getRecentLocalSales } from '../../data/sales/recentSales'
import { refreshVoucherSnapshot } from '../../data/vouchers/refreshVouchers'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { emitAppEvent, onAppEvent } from '../../foundation/events'
import { markSaleInProgress } from '../../foundation/saleInProgress'
import { setUiBusy } from '../../storage/database/busy'
import { followStored } from '../../storage/live/followStored'
import { onStored } from '../../storage/live/onStored'
import { followAccess } from '../access/followAccess'
import { followBillHandOver } from '../bills/followBillHandOver'
import { catalogue } from '../catalogue/catalogue'
import { followCustomerWait } from '../customer/waiting'
import { followHeldBills } from '../held/followHeldBills'
import { followPaymentMethods } from '../payment/followPaymentMethods'
import { openDraft } from '../payment/openDraft'
import { followRecheck } from '../recheck/checking'
import { lookupScannedCode } from '../search/enter'
import { followSearch } from '../search/followSearch'
import { getAudioContext } from './feedback'
import { followDisplay } from './followDisplay'
import { guardForms } from './guardForms'
import { listenToKeys } from './keys'
import type { Till } from './tillStore'

/** Everything that runs beside a mounted till, until the returned function is called. */
export function followTill(till: Till): () => void {
  prepareSound()
  void refreshVoucherSnapshot({ minIntervalMs: 30_000 })
  const stops = [
    announceSale(till),
    followDisplay(till),
    openDraft(till),
    followPaymentMethods(till),
    followRecheck(till),
    catalogue.start(till.scope),
    followSearch(till),
    followCustomerWait(till),
    listenToKeys(till),
    guardForms(till),
    onAppEvent('tavro-pos-barcode', code => code?.trim() && lookupScannedCode(till, code)),
    followBillHandOver(till),
    followHeldBills(),
    followRegister(till),
    followAccess(till),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

/** The first sound of a device takes a moment to set up, and the first scan should not wait for it. */
function prepareSound(): void {
  try {
    getAudioContext()
  } catch {
    // There is none.
  }
}

/** While a bill is open, no work in the background takes the device's time and no update reloads the page. */
function announceSale(till: Till): () => void {
  let isActive = false
  const tell = (active: boolean) => {
    if (active === isActive) return
    isActive = active
    setUiBusy(active)
    emitAppEvent('saleInProgressChanged', { active })
  }
  let endMark: (() => void) | undefined
  const stop = till.subscribe(({ bill, layers }) => {
    tell(bill.lines.length > 0)
    // The customer is still there while his change and the choice of a receipt are shown.
    const isServing = isActive || layers.some(({ name }) => name === 'saleComplete')
    if (isServing) endMark ??= markSaleInProgress()
    else {
      endMark?.()
      endMark = undefined
    }
  })
  return () => {
    stop()
    endMark?.()
    tell(false)
  }
}

/** The open register of whoever sells here, and its last bill. Several changes at once are one look. */
function followRegister(till: Till): () => void {
  let isLooking = false
  let isOutdated = false

  async function look() {
    const session = await getCurrentSession()
    const { register: former } = till.getState()
    till.setState({ register: { isOpen: session !== null, session } })
    const cashRegisterId = session?.register_number
    const [lastBill = null] = cashRegisterId
      ? await getRecentLocalSales({ cashRegisterId, session, limit: 1, itemMode: 'embedded' })
      : []
    till.setState(({ feeds }) => ({ feeds: { ...feeds, lastBill } }))
    if (session?.register_number !== former.session?.register_number)
      await tellDrawers(till.getState().bill.partialPayments)
  }

  async function update() {
    isOutdated = true
    if (isLooking) return
    isLooking = true
    while (isOutdated && till.isAlive()) {
      isOutdated = false
      await look().catch(error => logCaughtError('The register could not be read', error, { level: 'error' }))
    }
    isLooking = false
  }

  void update()
  const stops = [
    onAppEvent('selectedCashierChanged', update),
    // Without a pause: the next key may be the first of a bill that needs the register.
    onStored(['cash_registers'], update),
    followStored(['sales'], update),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
