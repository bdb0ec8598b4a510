import {
  isLocalOnlyProduct,
  productIdentity,
  productServerIdText,
} from '../../../common/products/productTwins'
import { plainText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import type { TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { startingWith } from '../../storage/reads/queries'
import { productIds } from './product'
import { readMovements } from './productDeletion'

// A product made here lies under a local key until the server has answered. When the server's record arrives on
// another road first, it takes the local one's place and its stock movements.

/** A product under a local key, and whether the server may still have to learn of it. */
export interface LocalProduct {
  row: TableRow
  isUnsent: boolean
}

/** Read once per transaction: mostly there is none, and then nothing has to be compared. */
export async function readLocalProducts(tx: WriteTransaction): Promise<LocalProduct[]> {
  const rows = (await tx.getAll('products', startingWith('product:local:'))).filter(isLocalOnlyProduct)
  return Promise.all(
    rows.map(async row => {
      const key = ['product', 'create', row.local_id ?? '']
      const creates = await tx.getAllByIndex<{ status: string }>('outbox', 'entity_action_local', key)
      return { row, isUnsent: creates.some(create => create.status !== 'applied') }
    }),
  )
}

/**
 * The server returns the local id of whatever a device sent it, and by it alone a product that still has to be sent is
 * recognised: two products may well share a name or a barcode. Only left-overs are recognised by what they are.
 */
export function isCopyOf({ row: local, isUnsent }: LocalProduct, synced: TableRow): boolean {
  if (String(local.business_id) !== String(synced.business_id)) return false
  if (synced.local_id || isUnsent) return !!synced.local_id && synced.local_id === local.local_id
  if (String(local.branch_id) !== String(synced.branch_id)) return false
  if (plainText(local.barcode) && plainText(local.barcode) === plainText(synced.barcode)) return true
  const price = readNumber(local.selling_price)
  const isSamePrice = price !== null && price === readNumber(synced.selling_price)
  return isSamePrice && productIdentity(local) !== '' && productIdentity(local) === productIdentity(synced)
}

export interface CollapsedProduct {
  /** What the caller stores, in the same transaction. */
  row: TableRow
  collapsed: boolean
  localIds: string[]
}

/** Lets the server's record take the place of the local ones that stand for the same product. */
export async function collapseProductLocalTwins(
  tx: WriteTransaction,
  incoming: TableRow,
  locals: readonly LocalProduct[],
): Promise<CollapsedProduct> {
  const twins = locals.filter(local => isCopyOf(local, incoming)).map(local => local.row)
  if (twins.length === 0) return { row: incoming, collapsed: false, localIds: [] }
  const { pk, local_id } = incoming
  const row = {
    ...Object.assign({}, ...twins),
    ...incoming,
    pk,
    local_id: local_id ?? twins[0]?.local_id ?? null,
  }
  const localIds = [...new Set(twins.flatMap(twin => twin.local_id ?? []))]
  for (const twin of twins) tx.delete('products', twin.pk)
  await remapStockMovementsForProduct(tx, Number(productServerIdText(incoming)), localIds)
  return { row, collapsed: true, localIds }
}

export function isOpeningStock({ movement_type, notes, _initial_from_product_create }: TableRow): boolean {
  if (movement_type === 'out') return false
  return _initial_from_product_create === true || /initial stock/i.test(String(notes ?? ''))
}

const isSynced = (movement: TableRow) => Number(movement.server_id || movement.id) > 0

/**
 * Gives the movements that name a product by its local id the server's id. The opening stock was booked here and by
 * the server: once the server's movement is there (stored, or `arriving`), the local one goes.
 */
export async function remapStockMovementsForProduct(
  tx: WriteTransaction,
  serverId: number,
  localIds: readonly string[],
  arriving?: TableRow,
): Promise<void> {
  const movements = await readMovements(tx, [String(serverId), ...localIds])
  const known = [...movements, ...(arriving ? [arriving] : [])].filter(isSynced).filter(isOpeningStock)
  for (const movement of movements) {
    const isReplaced =
      !isSynced(movement) &&
      isOpeningStock(movement) &&
      known.some(other => Number(other.quantity) === Number(movement.quantity))
    if (isReplaced) tx.delete('stock_movements', movement.pk)
    else if (movement.product_id !== serverId) {
      tx.put('stock_movements', {
        ...movement,
        product_id: serverId,
        _local_updated_at: new Date().toISOString(),
      })
    }
  }
}

/** Removes local products whose server record is stored already. Gives their number. */
export function sweepProductLocalOrphans(): Promise<number> {
  return writeTogether(['products', 'stock_movements', 'outbox'], async tx => {
    let removed = 0
    for (const local of await readLocalProducts(tx)) {
      const { row } = local
      const twin = (await readCandidates(tx, row)).find(candidate => isCopyOf(local, candidate))
      if (!twin) continue
      tx.delete('products', row.pk)
      await remapStockMovementsForProduct(tx, Number(productServerIdText(twin)), productIds(row))
      removed++
    }
    return removed
  })
}

async function readCandidates(tx: WriteTransaction, local: TableRow): Promise<TableRow[]> {
  const fields = ['local_id', 'barcode', 'product_name'] as const
  const found = await Promise.all(
    fields.map(field =>
      local[field] ? tx.getAllByIndex('products', field, String(local[field])) : Promise.resolve([]),
    ),
  )
  return found.flat().filter(row => !isLocalOnlyProduct(row))
}

/** A history shows one opening stock of each quantity, the server's before a local one, and then the rest. */
export function dedupeInitialStockMovementsForDisplay(movements: readonly TableRow[]): readonly TableRow[] {
  const openings = movements.filter(isOpeningStock)
  if (openings.length < 2) return movements
  const bestFirst = openings.sort(
    (a, b) =>
      Number(isSynced(b)) - Number(isSynced(a)) ||
      String(b.created_at ?? '').localeCompare(String(a.created_at ?? '')),
  )
  const byQuantity = new Map<number, TableRow>()
  for (const movement of bestFirst) {
    const quantity = Number(movement.quantity)
    if (!byQuantity.has(quantity)) byQuantity.set(quantity, movement)
  }
  return [...byQuantity.values(), ...movements.filter(movement => !isOpeningStock(movement))]
}
