import { toCents, toRupees } from '../../../common/money'
import { newLocalId } from '../../../common/records/ids'
import type { SalePayment, StoredSale } from '../../../common/sale/records'
import {
  listPosDrafts,
  type PosDraft,
  readPosDraft,
  removeWindowDraft,
  savePosDraft,
} from '../../data/cartDraft'
import { belongsToScope } from '../../data/tillScope'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { readJsonSetting } from '../../foundation/settingsStore'
import { lsUnderscore } from '../../foundation/slot'
import type { Till } from '../screen/tillStore'
import { type Bill, type BillCustomer, emptyBill, withLines, withoutUnearnedDiscount } from './bill'
import { type CartLine, toCartLine } from './line'

const AFTER_CHANGE_MS = 500

export type StoredLine = Record<string, unknown>

/** What a draft keeps of the bill beside the fields that every draft has. */
interface KeptFields extends Record<string, unknown> {
  /** Which till wrote it. */
  keeper: string
  savedAt: number
  billId: string
  percentOff: Bill['percentOff']
  editingSale: StoredSale | null
  partialPayments: readonly SalePayment[]
  waitingBill: Bill | null
  recheck: Bill['recheck']
}

function toDraft({ billId, lines, discountCents, taxCents, notes, customer, ...bill }: Bill, keeper: string) {
  const { percentOff, editingSale, partialPayments, waitingBill, recheck } = bill
  const kept: KeptFields = {
    keeper,
    savedAt: Date.now(),
    billId,
    percentOff,
    editingSale,
    partialPayments,
    waitingBill,
    recheck,
  }
  return {
    cart: lines,
    discountAmount: toRupees(discountCents),
    taxAmount: toRupees(taxCents),
    notes,
    customer,
    bill: kept,
  }
}

/** Written by `toDraft`; older drafts have less of it, or nothing. */
export const keptOf = (draft: PosDraft<StoredLine, unknown> | null) =>
  (draft?.bill ?? {}) as Partial<KeptFields>

export const keeperOf = (draft: PosDraft<StoredLine>) => keptOf(draft).keeper ?? ''

export const holdsBill = (draft: PosDraft<StoredLine>) =>
  draft.cart.length > 0 || Boolean(keptOf(draft).waitingBill)

function fromDraft(draft: PosDraft<StoredLine, BillCustomer>): Bill {
  const { keeper, savedAt, ...kept } = keptOf(draft)
  const bill = {
    ...emptyBill(),
    ...kept,
    // Without locks nobody knows whether another window has this bill too, and one id makes one sale only.
    ...(navigator.locks ? {} : { billId: newLocalId() }),
    customer: draft.customer,
    discountCents: toCents(draft.discountAmount),
    taxCents: toCents(draft.taxAmount),
    notes: draft.notes,
  }
  // The page may have gone away while a voucher was asked for its amount.
  return withoutUnearnedDiscount(withLines(bill, draft.cart.map(toCartLine)))
}

const formerCartKey = (till: Till) => `pos_cart_${till.scope.branch_id}`

/** Earlier versions kept one cart for everybody in the branch. Whoever comes first gets it, and only he. */
function takeFormerCart(till: Till): readonly CartLine[] {
  const stored = readJsonSetting(formerCartKey(till))
  const lines: StoredLine[] = Array.isArray(stored) ? stored : []
  return lines.every(line => belongsToScope(line, till.scope)) ? lines.map(toCartLine) : []
}

/** What earlier versions stored of the bill in progress. */
function removeFormerDraft(till: Till): void {
  const figures = ['discount', 'tax', 'notes'].map(lsUnderscore)
  for (const key of [formerCartKey(till), `tavro_customer_${till.scope.branch_id}`, ...figures])
    localStorage.removeItem(key)
}

/**
 * Leaves the stored draft as it is until the returned function is called: a bill that is paid leaves the screen at
 * once, but its draft only when the sale is stored.
 */
export function holdDraft(till: Till): () => void {
  till.setState({ isDraftHeld: true })
  return () => till.setState({ isDraftHeld: false })
}

function queueBehind(first: Bill, later: Bill | null): Bill {
  return { ...first, waitingBill: first.waitingBill ? queueBehind(first.waitingBill, later) : later }
}

/** Never over another bill that somebody has begun, nor over one that waits. */
export function bringBack(till: Till, bill: Bill): void {
  till.setState(({ bill: latest }) => ({
    bill: latest.lines.length === 0 ? queueBehind(bill, latest.waitingBill) : queueBehind(latest, bill),
  }))
}

/** The newest first: after a reload that is the window's own. */
function billsLeftBy(till: Till, keepers: readonly string[]): Bill[] {
  const drafts = listPosDrafts<StoredLine, BillCustomer>(till.scope)
  if (drafts.length === 0) return [withLines(emptyBill(), takeFormerCart(till))]
  return drafts
    .filter(draft => keepers.includes(keeperOf(draft)))
    .sort((a, b) => (keptOf(b).savedAt ?? 0) - (keptOf(a).savedAt ?? 0))
    .filter((draft, position) => position === 0 || holdsBill(draft))
    .map(fromDraft)
}

/** Never over the bill of another window, open or gone: then beside it. */
function writeDraft({ scope, getState }: Till, keeper: string, own: readonly string[]): void {
  const { bill } = getState()
  const first = readPosDraft<StoredLine>(scope)
  const isTaken = first !== null && holdsBill(first) && !own.includes(keeperOf(first))
  const isBeside = isTaken && (bill.lines.length > 0 || bill.waitingBill !== null)
  if (isBeside || !isTaken) savePosDraft(scope, toDraft(bill, keeper), isBeside ? keeper : undefined)
  for (const name of own) if (!isBeside || name !== keeper) removeWindowDraft(scope, name)
}

/**
 * Brings back the bills that the tills named in `gone` have left, one behind the other, then writes every change under
 * the name `keeper`. Returns the function that ends this and writes the last one. `isPaid` knows bills whose sale was
 * stored in the moment before the page went away.
 */
export function keepDraft(
  till: Till,
  isPaid: (billId: string) => boolean = () => false,
  keeper = '',
  gone: readonly string[] = [],
): () => void {
  const own = [keeper, ...gone]
  for (const left of billsLeftBy(till, own)) {
    const unpaid = isPaid(left.billId) ? left.waitingBill : left
    if (unpaid) bringBack(till, unpaid)
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  const save = () => {
    clearTimeout(timer)
    try {
      writeDraft(till, keeper, own)
    } catch (error) {
      logCaughtError('[POS] Could not save scoped draft', error, { level: 'error' })
    }
  }
  const saveUnlessHeld = () => {
    if (!till.getState().isDraftHeld) save()
  }
  save()
  removeFormerDraft(till)
  const stop = till.subscribe((state, former) => {
    // Also when the hold begins: the last change may be younger than the draft.
    if (state.isDraftHeld !== former.isDraftHeld) return save()
    if (state.bill === former.bill) return
    clearTimeout(timer)
    // By the draft the close of a drawer knows what lies there for this bill.
    const isMoneyMoved = state.bill.partialPayments !== former.bill.partialPayments
    if (isMoneyMoved) saveUnlessHeld()
    else timer = setTimeout(saveUnlessHeld, AFTER_CHANGE_MS)
  })
  window.addEventListener('pagehide', saveUnlessHeld)
  return () => {
    stop()
    clearTimeout(timer)
    window.removeEventListener('pagehide', saveUnlessHeld)
    saveUnlessHeld()
  }
}
