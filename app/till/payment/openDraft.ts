import { readPosDraft } from '../../data/cartDraft'
import { isPaidBill } from '../../data/sales/pending/records'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { keepDraft, keptOf } from '../cart/draft'
import { becomeDraftKeeper } from '../cart/draftKeeper'
import type { Till } from '../screen/tillStore'
import { paymentsAreStored } from './completeSale'

/**
 * Brings back the bill that was left and keeps it from now on, until the returned function is called. A bill that was
 * paid in the moment before the page went away stays away: it is a sale.
 */
export function openDraft(till: Till): () => void {
  let end = () => {}
  let isEnded = false
  async function open() {
    await paymentsAreStored()
    if (isEnded) return
    const keeper = await becomeDraftKeeper(till.scope, keptOf(readPosDraft(till.scope)).keeper ?? '')
    const isPaid = await isDraftPaid(till)
    if (isEnded) return keeper.release()
    const stop = keepDraft(till, () => isPaid, keeper.name)
    end = () => {
      stop()
      keeper.release()
    }
    till.setState({ isReady: true })
  }
  void open()
  return () => {
    isEnded = true
    end()
  }
}

async function isDraftPaid(till: Till): Promise<boolean> {
  const kept = keptOf(readPosDraft(till.scope))
  if (!kept.billId) return false
  try {
    return await isPaidBill(kept.billId, kept.editingSale)
  } catch (error) {
    logCaughtError('[POS] Could not tell whether the last bill was paid', error, { level: 'error' })
    return false
  }
}
