import { salesAfterCashOut } from '../../../common/register/registerSummary'
import { getSessionSummary } from '../../data/registers/summary'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { isPosInBackground } from '../../foundation/performance'
import { whenIdle } from '../../foundation/whenIdle'
import { followStored } from '../../storage/live/followStored'
import { onStored } from '../../storage/live/onStored'
import type { Till } from '../screen/tillStore'

const SALES_WAIT_MS = 45_000

/** Says when there is so much cash in the drawer that some of it belongs in the safe. */
export function followCashOut(till: Till): () => void {
  let isOutdated = true

  async function read() {
    if (!isOutdated || isPosInBackground()) return
    isOutdated = false
    const summary = till.getState().register.isOpen ? await getSessionSummary() : null
    const { remindCashOut } = salesAfterCashOut(
      summary?.totalSalesAmount ?? 0,
      summary?.cashFromSales ?? 0,
      summary?.cashOut ?? 0,
    )
    if (till.getState().remindCashOut !== remindCashOut) till.setState({ remindCashOut })
  }
  const update = () =>
    void read().catch(error => logCaughtError('The takings could not be read', error, { level: 'error' }))
  const readAnew = () => {
    isOutdated = true
    update()
  }

  // Adding up a day takes a weak device a moment, which no customer waits for.
  const timer = setInterval(update, SALES_WAIT_MS)
  const stops = [
    till.subscribe(({ register }, former) => {
      if (register.session?.register_number === former.register.session?.register_number) return
      isOutdated = true
      // A till that has just opened has more urgent things to read.
      whenIdle(update, { atLatestMs: 3_000, otherwiseMs: 1_000 })
    }),
    followStored(['cash_registers', 'refunds', 'expenses'], readAnew),
    onStored(['sales'], () => {
      isOutdated = true
    }),
  ]
  return () => {
    clearInterval(timer)
    for (const stop of stops) stop()
  }
}
