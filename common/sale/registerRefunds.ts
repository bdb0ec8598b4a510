import { isServerId } from '../records/ids'
import { readNumber } from '../text/numbers'
import { getApiDateTimeMs } from '../time/time'
import {
  isCashPaymentMethod,
  isNegativeRefundSale,
  isRefundSale,
  normalizePaymentMethod,
  splitPaymentAmount,
} from './classification'
import type { StoredSale } from './records'
import { normalizeSaleNumberKey } from './saleNumber'

/** What refunds do to the figures of a register session. All amounts are positive. */
export interface RegisterRefundEffects {
  refundCount: number
  refundAmount: number
  /** The part that lowers the session's sales. */
  salesReduction: number
  /** The part that left the drawer in cash. */
  cashRefundAmount: number
  /** The part that lowers the sales, by the method it was paid back by. */
  refundByMethod: Record<string, number>
}

interface SessionSales {
  /** All sales of the session, refund receipts included. */
  sessionSales: readonly StoredSale[]
  /** Those whose amount counts towards the gross sales. */
  grossSales: readonly StoredSale[]
  /** Those whose cash reached the drawer. */
  cashSales: readonly StoredSale[]
}

/** What a sale is known by in each of its copies, the local one and the server's. */
export function saleMatchKeys(sale: StoredSale): string[] {
  const localId = String(sale.local_id ?? '').trim()
  const ids = [sale.server_id, sale.id].filter(isServerId).map(id => `s:${Number(id)}`)
  return [...new Set(ids), ...(localId ? [`l:${localId}`] : [])]
}

const numberKeys = (number: unknown) => {
  const key = normalizeSaleNumberKey(number)
  return key ? [`n:${key}`] : []
}

/** What a refund receipt names its refunded sale by. */
export function refundOriginKeys(receipt: StoredSale): string[] {
  const id = receipt.refund_original_sale_id
  return [...(isServerId(id) ? [`s:${Number(id)}`] : []), ...numberKeys(receipt.refund_original_sale_number)]
}

const amountOf = (sale: StoredSale) => readNumber(sale.total_amount) ?? 0
const identityOf = (sale: StoredSale) => String(sale.local_id || sale.server_id || sale.sale_number || '')

/**
 * Refunding part of a sale lowers the session's sales. A sale refunded whole has left the gross sales already and
 * lowers nothing a second time. A sale of another session lowers this one's figures, since the money left here.
 */
export function computeRegisterRefundEffects(sales: SessionSales): RegisterRefundEffects {
  const grossKeys = new Set(sales.grossSales.flatMap(saleMatchKeys))
  const cashKeys = new Set(sales.cashSales.flatMap(saleMatchKeys))
  const refundedSales = matchRefundedSales(sales.sessionSales, grossKeys)

  const effects: RegisterRefundEffects = {
    refundCount: 0,
    refundAmount: 0,
    salesReduction: 0,
    cashRefundAmount: 0,
    refundByMethod: {},
  }
  for (const [receipt, refunded] of refundedSales) {
    const amount = Math.abs(amountOf(receipt))
    const lowers = (keys: Set<string>) => !refunded || saleMatchKeys(refunded).some(key => keys.has(key))
    effects.refundCount += 1
    effects.refundAmount += amount
    if (lowers(grossKeys)) {
      effects.salesReduction += amount
      for (const [method, part] of Object.entries(splitPaymentAmount(receipt.payment_method, amount))) {
        effects.refundByMethod[method] = (effects.refundByMethod[method] ?? 0) + part
      }
    }
    if (lowers(cashKeys) && isCashPaymentMethod(receipt.payment_method)) effects.cashRefundAmount += amount
  }
  return effects
}

/** Each refund receipt with the sale of this session that it refunds, or null when that is not among them. */
function matchRefundedSales(
  sessionSales: readonly StoredSale[],
  grossKeys: ReadonlySet<string>,
): Map<StoredSale, StoredSale | null> {
  const register = new Map<string, StoredSale>()
  for (const sale of sessionSales) {
    if (isNegativeRefundSale(sale)) continue
    for (const key of [...saleMatchKeys(sale), ...numberKeys(sale.sale_number)]) register.set(key, sale)
  }
  const receipts = dedupeRefundSalesByNumber(sessionSales.filter(isNegativeRefundSale))
  const matches = new Map<StoredSale, StoredSale | null>()
  const taken = new Set<string>()
  const match = (receipt: StoredSale, refunded: StoredSale | null | undefined) => {
    matches.set(receipt, refunded ?? null)
    if (refunded) taken.add(identityOf(refunded))
  }

  for (const receipt of receipts) {
    const origin = refundOriginKeys(receipt).find(key => register.has(key))
    match(receipt, origin === undefined ? null : register.get(origin))
  }
  // Old receipts don't name their sale: the likeliest one of the same amount is taken, oldest receipt first.
  const nameless = receipts
    .filter(receipt => refundOriginKeys(receipt).length === 0)
    .sort((a, b) => getApiDateTimeMs(a.created_at) - getApiDateTimeMs(b.created_at))
  for (const receipt of nameless) {
    const candidates = [
      ...new Map([...register.values()].map(sale => [identityOf(sale), sale])).values(),
    ].filter(
      sale =>
        identityOf(sale) !== '' &&
        !taken.has(identityOf(sale)) &&
        isRefundSale(sale) &&
        amountOf(sale) === Math.abs(amountOf(receipt)) &&
        !saleMatchKeys(sale).some(key => grossKeys.has(key)),
    )
    match(receipt, likeliest(candidates, receipt))
  }
  return matches
}

function likeliest(candidates: StoredSale[], receipt: StoredSale): StoredSale | undefined {
  if (candidates.length < 2) return candidates[0]
  const preferred = (sales: StoredSale[], test: (sale: StoredSale) => boolean) => {
    const passing = sales.filter(test)
    return passing.length > 0 ? passing : sales
  }
  const method = normalizePaymentMethod(receipt.payment_method)
  const at = getApiDateTimeMs(receipt.created_at)
  const paidAlike = preferred(candidates, sale => normalizePaymentMethod(sale.payment_method) === method)
  const before = preferred(paidAlike, sale => getApiDateTimeMs(sale.created_at) <= at)
  return before.sort((a, b) => getApiDateTimeMs(b.created_at) - getApiDateTimeMs(a.created_at))[0]
}

/** A receipt may be stored twice, as the local and the server's copy: the server's is kept. */
export function dedupeRefundSalesByNumber(receipts: readonly StoredSale[]): StoredSale[] {
  const hasServerId = (sale: StoredSale) => isServerId(sale.server_id || sale.id)
  const kept = new Map<string, StoredSale>()
  for (const receipt of receipts) {
    const key =
      normalizeSaleNumberKey(receipt.sale_number) ||
      String(receipt.local_id || receipt.pk || receipt.server_id || '')
    const held = kept.get(key)
    if (key && (!held || (hasServerId(receipt) && !hasServerId(held)))) kept.set(key, receipt)
  }
  return [...kept.values()]
}
