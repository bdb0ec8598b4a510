import { toCents, toRupees } from '../../../common/money'
import type { SalePayment, StoredSale } from '../../../common/sale/records'
import { type PosDraft, readPosDraft, savePosDraft } from '../../data/cartDraft'
import { belongsToScope } from '../../data/tillScope'
import { readJsonSetting } from '../../foundation/settingsStore'
import { lsUnderscore } from '../../foundation/slot'
import type { Till } from '../screen/tillStore'
import { type Bill, type BillCustomer, emptyBill, withLines } from './bill'
import { type CartLine, toCartLine } from './line'

const AFTER_CHANGE_MS = 500

type StoredLine = Record<string, unknown>

/** What a draft keeps of the bill beside the fields that every draft has. */
interface KeptFields extends Record<string, unknown> {
  billId: string
  editingSale: StoredSale | null
  partialPayments: readonly SalePayment[]
  waitingBill: Bill | null
}

function toDraft({ billId, lines, discountCents, taxCents, notes, customer, ...bill }: Bill) {
  const { editingSale, partialPayments, waitingBill } = bill
  const kept: KeptFields = { billId, editingSale, partialPayments, waitingBill }
  return {
    cart: lines,
    discountAmount: toRupees(discountCents),
    taxAmount: toRupees(taxCents),
    notes,
    customer,
    bill: kept,
  }
}

function fromDraft(draft: PosDraft<StoredLine, BillCustomer>): Bill {
  const kept = draft.bill as KeptFields | undefined // written by toDraft
  const bill = {
    ...emptyBill(),
    ...kept,
    customer: draft.customer,
    discountCents: toCents(draft.discountAmount),
    taxCents: toCents(draft.taxAmount),
    notes: draft.notes,
  }
  return withLines(bill, draft.cart.map(toCartLine))
}

const formerCartKey = (till: Till) => `pos_cart_${till.scope.branch_id}`

/** Earlier versions kept one cart for everybody in the branch. Whoever comes first gets it, and only he. */
function takeFormerCart(till: Till): readonly CartLine[] {
  const stored = readJsonSetting(formerCartKey(till))
  const lines: StoredLine[] = Array.isArray(stored) ? stored : []
  return lines.every(line => belongsToScope(line, till.scope)) ? lines.map(toCartLine) : []
}

/** Removes what earlier versions stored of the bill in progress. */
export function clearCartDraftStorage(till: Till, { clearCustomer = false } = {}): void {
  const customer = clearCustomer ? [`tavro_customer_${till.scope.branch_id}`] : []
  const figures = ['discount', 'tax', 'notes'].map(lsUnderscore)
  for (const key of [formerCartKey(till), ...customer, ...figures]) localStorage.removeItem(key)
}

/**
 * Leaves the stored draft as it is until the returned function is called: a bill that is paid leaves the screen at
 * once, but its draft only when the sale is stored.
 */
export function holdDraft(till: Till): () => void {
  till.setState({ isDraftHeld: true })
  return () => till.setState({ isDraftHeld: false })
}

/** Never over another bill that somebody has begun. */
export function bringBack(till: Till, bill: Bill): void {
  till.setState(({ bill: latest }) => ({
    bill: latest.lines.length === 0 ? bill : { ...latest, waitingBill: { ...bill, waitingBill: null } },
  }))
}

/**
 * Brings back the bill that was left, then writes every change of it. Returns the function that ends this and writes
 * the last one. `isPaid` knows bills whose sale was stored in the moment before the page went away.
 */
export function keepDraft(till: Till, isPaid: (billId: string) => boolean = () => false): () => void {
  const draft = readPosDraft<StoredLine, BillCustomer>(till.scope)
  const left = draft ? fromDraft(draft) : withLines(emptyBill(), takeFormerCart(till))
  if (!isPaid(left.billId)) bringBack(till, left)

  let timer: ReturnType<typeof setTimeout> | undefined
  const save = () => {
    clearTimeout(timer)
    try {
      savePosDraft(till.scope, toDraft(till.getState().bill))
    } catch (error) {
      console.error('[POS] Could not save scoped draft:', error)
    }
  }
  const saveUnlessHeld = () => {
    if (!till.getState().isDraftHeld) save()
  }
  save()
  clearCartDraftStorage(till)
  const stop = till.subscribe((state, former) => {
    // Also when the hold begins: the last change may be younger than the draft.
    if (state.isDraftHeld !== former.isDraftHeld) return save()
    if (state.bill === former.bill) return
    clearTimeout(timer)
    timer = setTimeout(saveUnlessHeld, AFTER_CHANGE_MS)
  })
  window.addEventListener('pagehide', saveUnlessHeld)
  return () => {
    stop()
    clearTimeout(timer)
    window.removeEventListener('pagehide', saveUnlessHeld)
    saveUnlessHeld()
  }
}
