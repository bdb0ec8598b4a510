import { listPosDrafts } from '../../data/cartDraft'
import { isPaidBill } from '../../data/sales/pending/records'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { holdsBill, keepDraft, keeperOf, keptOf, type StoredLine } from '../cart/draft'
import { becomeDraftKeeper } from '../cart/draftKeeper'
import type { Till } from '../screen/tillStore'
import { paymentsAreStored } from './completeSale'

const opening = new WeakMap<Till, Promise<void>>()

/** What is entered while the till opens belongs on the bill that was left. Nothing once it is open. */
export const leftBillIsBack = (till: Till): Promise<void> | undefined => opening.get(till)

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
    const left = listPosDrafts<StoredLine>(till.scope).filter(draft => holdsBill(draft) || draft.customer)
    const keeper = await becomeDraftKeeper(till.scope, [...new Set(left.map(keeperOf))])
    const paid = await findPaidBills(till)
    if (isEnded) return keeper.release()
    const stop = keepDraft(till, billId => paid.has(billId), keeper.name, keeper.gone)
    end = () => {
      stop()
      keeper.release()
    }
    till.setState({ isReady: true })
  }
  opening.set(
    till,
    open().finally(() => opening.delete(till)),
  )
  return () => {
    isEnded = true
    end()
  }
}

async function findPaidBills(till: Till): Promise<Set<string>> {
  const paid = new Set<string>()
  try {
    for (const { billId, editingSale } of listPosDrafts<StoredLine>(till.scope).map(keptOf))
      if (billId && (await isPaidBill(billId, editingSale))) paid.add(billId)
  } catch (error) {
    logCaughtError('[POS] Could not tell whether the last bill was paid', error, { level: 'error' })
  }
  return paid
}
