import type { StoredSale } from '../../../common/sale/records'
import { readPosDraft } from '../../data/cartDraft'
import { isPaidBill } from '../../data/sales/pending/records'
import { keepDraft } from '../cart/draft'
import type { Till } from '../screen/tillStore'
import { paymentsAreStored } from './completeSale'

/**
 * Brings back the bill that was left and keeps it from now on, until the returned function is called. A bill that was
 * paid in the moment before the page went away stays away: it is a sale.
 */
export function openDraft(till: Till): () => void {
  let end = () => {}
  let isEnded = false
  void isDraftPaid(till).then(isPaid => {
    if (isEnded) return
    end = keepDraft(till, () => isPaid)
    till.setState({ isReady: true })
  })
  return () => {
    isEnded = true
    end()
  }
}

async function isDraftPaid(till: Till): Promise<boolean> {
  await paymentsAreStored()
  const kept = readPosDraft(till.scope)?.bill as { billId?: string; editingSale?: StoredSale } | undefined // by keepDraft
  if (!kept?.billId) return false
  try {
    return await isPaidBill(kept.billId, kept.editingSale)
  } catch (error) {
    console.error('[POS] Could not tell whether the last bill was paid:', error)
    return false
  }
}
