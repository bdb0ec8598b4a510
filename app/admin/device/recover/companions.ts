import { KINDS } from '../../../../common/records/kinds'
import { toEpochMs } from '../../../../common/time/time'
import type { Row } from '../browse/viewerCells'
import type { RecoverCandidate } from './candidates'

// A sale that is booked anew brings its lines and takes its goods once more, and a product brings its opening stock.
// A drawer that the server has is open there again, or books its late takings again. Sent beside them, those rows would
// count twice.

const isSaleOutStockMovement = ({ movement_type, movement_id, notes }: Row) =>
  /^out$/i.test(String(movement_type)) &&
  (/^SALE-/i.test(String(movement_id)) || /^POS Sale/i.test(String(notes)))

export const isOpeningMovement = ({ notes }: Row) => String(notes).startsWith('Initial stock')

/** What a bill's deletion put back. The bill is lost with its goods, or stands again with them sold. */
const isOfDeletedBill = ({ notes }: Row) => /^(Cancelled online order|Deleted - Bill) #/.test(String(notes))

/** The number of the bill whose edit moved these goods. */
export const editedBillOf = ({ notes }: Row) => /^Edited - Bill #(.+?) - /.exec(String(notes))?.[1]

/**
 * What a close has booked that the server lost while it still has the drawer: that one is open again, and its next
 * close books the same takings. Those of late bills the server books by itself once more when the bills come back.
 */
export function closeBookedAnew(standingRegisters: readonly Row[]): (transaction: Row) => boolean {
  const registers = new Map(standingRegisters.map(register => [register.register_number, register]))
  return ({ closed_stretch, register_number, register_closed_at, local_id }) => {
    const register = registers.get(register_number)
    if (!closed_stretch || !register) return false
    const closedAt = toEpochMs(register_closed_at)
    const isKnown = toEpochMs(register.closed_at) === closedAt || toEpochMs(register.recalled_at) > closedAt
    return !isKnown || (!local_id && !register.is_recovered)
  }
}

/** Those that can be sent by themselves, each with what has to go before it. */
export function withoutCompanions(
  found: readonly RecoverCandidate[],
  /** Those of this device that the server is known to have. */
  { sales: standingSales, registers }: { sales: readonly Row[]; registers: readonly Row[] },
  linesOf: (sale: RecoverCandidate) => readonly Row[],
): RecoverCandidate[] {
  const saleIds = new Set(standingSales.map(sale => sale.id))
  // A recovered bill was booked as its last edit left it.
  const saleNumbers = new Set(standingSales.flatMap(sale => (sale.is_recovered ? [] : sale.sale_number)))
  const isBookedAnew = closeBookedAnew(registers)
  const isCompanion = ({ entityKey, reason, row }: RecoverCandidate) => {
    if (reason === 'data_mismatch') return false
    if (entityKey === 'transactions') return isBookedAnew(row)
    if (entityKey === 'sale_items') return !saleIds.has(row.sale_id)
    if (entityKey !== 'stock_movements') return false
    const bill = editedBillOf(row)
    const isOfBill = isSaleOutStockMovement(row) || isOfDeletedBill(row)
    return isOfBill || isOpeningMovement(row) || (!!bill && !saleNumbers.has(bill))
  }
  const kept = found.filter(candidate => !isCompanion(candidate))

  const lacking = kept.filter(({ reason }) => reason === 'missing_on_server')
  const lost = new Map(lacking.map(({ entityKey, server_id, pk }) => [`${entityKey}:${server_id}`, pk]))
  const needsOf = (kind: RecoverCandidate['entityKey'], row: Row) =>
    Object.entries(KINDS[kind].refersTo ?? {}).flatMap(([field, to]) => lost.get(`${to}:${row[field]}`) ?? [])
  return kept.map(candidate => {
    const lines = candidate.entityKey === 'sales' ? linesOf(candidate) : []
    const needs = [
      ...needsOf(candidate.entityKey, candidate.row),
      ...lines.flatMap(({ product_id }) => needsOf('sale_items', { product_id })),
    ]
    return { ...candidate, needs: [...new Set(needs)] }
  })
}
