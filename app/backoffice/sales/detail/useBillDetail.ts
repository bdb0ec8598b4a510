/*
 * Gives a screen one bill with its returnable lines and its worth: first the bill as the caller
 * passed it, with voucher codes hidden, then the stored one as soon as it has been read. The live
 * read runs readDetail, which finds the sale, lays its stored fields over the given ones and adds
 * variant names, people and the amount due before. asGiven builds the same shape from the lines
 * embedded in a sale, both for the first view and for a stored bill that comes without lines.
 */
import { useEffect, useEffectEvent } from 'react'
import type { StoredSale } from '../../../../common/sale/records'
import { type BillWorth, billWorth, type ReturnableLine } from '../../../../common/sale/returnValue'
import { firstText } from '../../../../common/text/cleanText'
import { getCurrentUserContext, getCurrentUserName } from '../../../auth/scope'
import { BALANCE_KINDS, readDueBefore } from '../../../data/customers/balances'
import { enrichSaleItemsWithVariantNames } from '../../../data/products/productLookups'
import { readShopRowsByIds } from '../../../data/records/shopRows'
import { RETURN_KINDS, readReturnableBill } from '../../../data/returns/returnableBill'
import { findSaleRowByAnyId } from '../../../data/sales/findSale'
import { readEmbeddedLines } from '../../../data/sales/mergeSaleLines'
import { asPermitted, hideVoucherCodes } from '../../../data/vouchers/hideCodes'
import { useLive } from '../../../storage/live/useLive'
import { fetchComing } from '../../../sync/service/comingBill'
import type { ShownBill } from './billTotals'

export interface BillDetail {
  bill: ShownBill
  lines: ReturnableLine[]
  worth: BillWorth
}

/** The bill as the caller holds it at once, then as it is stored, whatever happens to it on any device. */
export function useBillDetail(given: StoredSale | null | undefined, saleId: unknown) {
  // The first id that is not empty stands for the given bill, so a new object for the same bill
  // changes neither the effect's key nor the contents of this list.
  const asked = [saleId, given?.local_id || given?.server_id || given?.id || given?.sale_number]
  // Reads `given` as of the latest render, which lets the effect depend on the joined key alone.
  // With only a saleId nothing is fetched.
  const fetchShown = useEffectEvent((_key: string) => void (given && fetchComing(given)))
  useEffect(() => fetchShown(asked.join()), [asked.join()])
  const { data, error } = useLive([...RETURN_KINDS, ...BALANCE_KINDS], () => readDetail(given, saleId), asked)
  return {
    detail: data ?? (given ? hideVoucherCodes(asGiven(given)) : null),
    isLoading: data === undefined && !error,
  }
}

/**
 * Each line starts at returned 0, because earlier returns are not looked up here.
 */
function asGiven(sale: StoredSale): BillDetail {
  const items = readEmbeddedLines(sale)
  return {
    bill: { ...sale, items },
    lines: items.map(line => ({ line, returned: 0 })),
    worth: billWorth(sale, items),
  }
}

async function readDetail(given: StoredSale | null | undefined, saleId: unknown): Promise<BillDetail | null> {
  const reference = saleId ? await findSaleRowByAnyId(saleId) : given
  const stored = reference && (await readReturnableBill(reference))
  // Null makes the hook fall back to the given bill, and it ends the loading too, since only
  // undefined counts as not read yet.
  if (!stored) return null
  // Where both have a field the stored one wins; what only the caller knows stays.
  const sale = { ...given, ...stored.sale }
  const { lines, worth } = stored.lines.length > 0 ? stored : asGiven(sale)
  const [items, people, customer_due_before] = await Promise.all([
    enrichSaleItemsWithVariantNames(lines.map(({ line }) => line)),
    readPeople(sale),
    readDueBefore(sale),
  ])
  return asPermitted({
    bill: { ...sale, ...people, customer_due_before, items },
    lines: lines.map(({ line, returned }, position) => ({ line: items[position] ?? line, returned })),
    worth,
  })
}

/** Names that the bill does not carry itself. */
async function readPeople(sale: StoredSale) {
  const context = await getCurrentUserContext()
  const ids = [sale.customer_id, sale.customer_server_id, sale.customer_local_id].filter(Boolean)
  const [customer] = await readShopRowsByIds('customers', ids, context)
  // Number lets an id kept as text match the user's. The user's own name is the last resort, after
  // the three names that a sale may carry.
  const isOwn = Number(sale.cashier_id ?? sale.created_by ?? sale.user_id) === context.user_id
  return {
    customer_name: firstText(sale.customer_name, customer?.customer_name, customer?.name),
    customer_phone: firstText(sale.customer_phone, customer?.phone, customer?.mobile),
    cashier_name: firstText(
      sale.cashier_name,
      sale.created_by_name,
      sale.employee_name,
      isOwn ? await getCurrentUserName() : '',
    ),
  }
}
