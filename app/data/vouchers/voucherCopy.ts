import { readCents, sumOf, toRupees } from '../../../common/money'
import { formatBusinessDateYmd } from '../../../common/time/time'
import {
  formatVoucherCode,
  looksLikeGiftVoucherCode,
  UNKNOWN_VOUCHER_CODE,
  voucherDigest,
} from '../../../common/vouchers/codes'
import { applyVoucherMove } from '../../../common/vouchers/moves'
import {
  asOfDay,
  effectiveStatus,
  type GiftVoucher,
  type VoucherFilter,
  type VoucherList,
} from '../../../common/vouchers/voucher'
import { getCurrentUserContext } from '../../auth/scope'
import { readVoucherRow, type VoucherRow, voucherKey } from '../../storage/commits/vouchers'
import { GIFT_VOUCHERS } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { getAllByIndex, getById } from '../../storage/reads/queries'
import { withQueuedMarks } from './printMarkQueue'

/**
 * Takes the server's records into the copy, whatever road they came by, and gives them as they stand here. A bill of
 * this device counts until a record names it, and no record replaces a newer one: so no balance comes back by itself.
 */
export async function mergeServerVouchers(vouchers: readonly GiftVoucher[]): Promise<GiftVoucher[]> {
  if (vouchers.length === 0) return []
  const rows = await writeTogether(['tables'], async tx => {
    const codes = await readKnownCodes(tx, vouchers)
    return Promise.all(
      vouchers.map(async sent => {
        const incoming = { ...sent, code: codes.get(sent.id) ?? sent.code }
        const stored = await readVoucherRow(tx, incoming.code, incoming.business_id)
        if (stored.voucher && stored.voucher.updated_at >= incoming.updated_at) return stored
        const own = stored.own.filter(move => !incoming.booked_sales.includes(move.saleLocalId))
        const row = { ...stored, voucher: asStored(incoming), own }
        tx.put('tables', row)
        // Now that its code is known here, the row that stood for it would be a second voucher.
        tx.delete('tables', voucherKey(voucherDigest(incoming.id, incoming.code)))
        return row
      }),
    )
  })
  const today = formatBusinessDateYmd()
  return vouchersOf(rows).map(voucher => asOfDay(voucher, today))
}

/** The codes that were typed or scanned here. The server tells only their digests to whoever may not see them. */
async function readKnownCodes(
  tx: WriteTransaction,
  vouchers: readonly GiftVoucher[],
): Promise<Map<number, string>> {
  if (vouchers.every(({ code }) => looksLikeGiftVoucherCode(code))) return new Map()
  const rows = await tx.getAllByIndex<VoucherRow>('tables', 'table', GIFT_VOUCHERS)
  return new Map(
    rows.flatMap(({ voucher }) =>
      voucher && looksLikeGiftVoucherCode(voucher.code) ? [[voucher.id, voucher.code] as const] : [],
    ),
  )
}

/** Lists and look-ups say "expired", which is no state that a sale could go on from. */
const asStored = (voucher: GiftVoucher): GiftVoucher =>
  voucher.status === 'expired' ? { ...voucher, status: voucher.sold_at ? 'active' : 'unsold' } : voucher

function vouchersOf(rows: readonly VoucherRow[]): GiftVoucher[] {
  return withQueuedMarks(
    rows.flatMap(({ voucher, own }) =>
      voucher ? own.reduce((latest, move) => applyVoucherMove(latest, move), voucher) : [],
    ),
  )
}

async function ofBusiness(rows: readonly (VoucherRow | null)[]): Promise<GiftVoucher[]> {
  const { business_id } = await getCurrentUserContext()
  return vouchersOf(rows.flatMap(row => (row?.business_id === business_id ? row : [])))
}

/** As it stands today. */
export async function findLocalVoucher(code: string): Promise<GiftVoucher | null> {
  const row = await getById<VoucherRow>('tables', voucherKey(code))
  const [voucher] = await ofBusiness([row?.voucher ? row : await findByDigest(code, row)])
  return voucher ? asOfDay(voucher, formatBusinessDateYmd()) : null
}

/** This device may know only the digest of its code. */
async function findByDigest(code: string, row: VoucherRow | null): Promise<VoucherRow | null> {
  const rows = await getAllByIndex<VoucherRow>('tables', 'table', GIFT_VOUCHERS)
  const found = rows.find(({ voucher }) => voucher && voucher.code === voucherDigest(voucher.id, code))
  if (!found?.voucher) return row
  const voucher = { ...found.voucher, code: formatVoucherCode(code) }
  const own = row?.own.filter(move => !voucher.booked_sales.includes(move.saleLocalId)) ?? []
  return { ...found, voucher, own }
}

/** By the same rules as the server's list. */
export async function listLocalVouchers(filter: VoucherFilter): Promise<VoucherList> {
  const { status, q = '', batch_id, limit = 100, offset = 0 } = filter
  const rows = await ofBusiness(await getAllByIndex<VoucherRow>('tables', 'table', GIFT_VOUCHERS))
  const known = new Set(rows.filter(({ code }) => looksLikeGiftVoucherCode(code)).map(({ id }) => id))
  const all = rows.flatMap(voucher => {
    if (looksLikeGiftVoucherCode(voucher.code)) return voucher
    return known.has(voucher.id) ? [] : { ...voucher, code: UNKNOWN_VOUCHER_CODE }
  })
  const today = formatBusinessDateYmd()
  const text = q.trim().toLowerCase()
  const isMeant = ({ code, customer_name, serial_no }: GiftVoucher) =>
    [code, customer_name].some(field => field?.toLowerCase().includes(text)) ||
    String(serial_no) === text.replace(/^#/, '')
  const admitted = all
    .map(voucher => asOfDay(voucher, today))
    .filter(
      one => (!status || one.status === status) && (!batch_id || one.batch_id === batch_id) && isMeant(one),
    )
    .sort((a, b) => b.id - a.id)

  const sum = (vouchers: GiftVoucher[], field: 'balance' | 'initial_value') =>
    toRupees(sumOf(vouchers, voucher => readCents(voucher[field])))
  const usable = all.filter(voucher => effectiveStatus(voucher, today) === 'active')
  const issued = all.filter(voucher => voucher.status !== 'cancelled')
  const unsold = all.filter(voucher => voucher.status === 'unsold')
  return {
    vouchers: admitted.slice(offset, offset + limit),
    total: admitted.length,
    summary: {
      outstanding_balance: sum(usable, 'balance'),
      total_issued: sum(issued, 'initial_value'),
      unsold_count: unsold.length,
      unsold_value: sum(unsold, 'initial_value'),
    },
  }
}
