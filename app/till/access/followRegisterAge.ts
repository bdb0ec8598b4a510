import { analyzeCashRegisterDateMismatch } from '../../../common/register/registerAge'
import { registerKeyOf } from '../../../common/register/registers'
import type { RegisterSession } from '../../data/registers/session'
import { isDateWrong } from '../../foundation/deviceClock'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { isPosInBackground, watchPosActivity } from '../../foundation/performance'
import { areRecordsComing } from '../../storage/live/useRecordsComing'
import { confirmCashRegisterWithServer } from '../../sync/service/confirmRegisters'
import { isSkipCashRegistryEnabled } from '../register/dailyRegister'
import { closeLayer, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

const NEW_DEVICE_ASKS_MS = 20_000

/** Carries no slot, and ends with the window. */
const DISMISSED = 'tavro_register_date_mismatch_dismissed'

export function dismissRegisterDateMismatchForSession(register: RegisterSession): void {
  sessionStorage.setItem(DISMISSED, String(registerKeyOf(register)))
}

export function clearRegisterDateMismatchDismiss(): void {
  sessionStorage.removeItem(DISMISSED)
}

/** Has the server confirm the open registers whenever somebody comes to the till, and warns of one that is a day old. */
export function followRegisterAge(till: Till): () => void {
  let newest = 0

  async function look() {
    if (isPosInBackground()) return
    const run = ++newest
    const confirmed = await confirmCashRegisterWithServer()
    const { register, layers } = till.getState()
    // Nobody is interrupted in a dialog. The register that opens by itself also closes by itself.
    if (run !== newest || !till.isAlive() || layers.length > 0 || isSkipCashRegistryEnabled()) return
    const session: RegisterSession | null = register.session && { ...register.session }
    const key = registerKeyOf(session)
    // By a wrong date each of them is old.
    if (!session || isDateWrong() || isPosInBackground() || sessionStorage.getItem(DISMISSED) === key) return
    const onServer = confirmed.find(other => registerKeyOf(other) === key)
    const mismatch = analyzeCashRegisterDateMismatch(session, onServer)
    if (mismatch) openLayer(till, 'registerAge', { ...mismatch, register: session })
  }
  const check = () =>
    void look().catch(error =>
      logCaughtError('[POSPage] Cash register server confirm failed (non-blocking):', error),
    )

  check()
  // The changes of others reach a new device only behind the bills of years.
  const timer = setInterval(async () => {
    if (await areRecordsComing('bills')) check()
  }, NEW_DEVICE_ASKS_MS)
  const stops = [
    () => clearInterval(timer),
    watchPosActivity(check),
    till.subscribe(({ register }, former) => {
      if (register.session?.register_number === former.register.session?.register_number) return
      closeLayer(till, 'registerAge')
      if (register.session) check()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
