import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { IMPORT_MARKS, type TableRow } from '../database/schema'
import { type WriteTransaction, writeTogether } from '../database/writeTogether'
import { type OutboxChange, queueChange } from '../outbox/queueChange'
import { isSameShop } from './shop'

/** One step of an import of a supplier's load list. Its id makes the step safe to repeat. */
export interface ImportOperation {
  id: string
  quantity: number
  business_id: number
  branch_id: number
}

/** Stores a new product with its opening stock. A product that is there already is left as it is. */
export async function commitLocalProductCreate(
  product: TableRow,
  openingStock: TableRow | null,
  change: OutboxChange,
): Promise<void> {
  if (!product.pk || !product.local_id || !product.business_id || !product.branch_id) {
    throw new Refusal('Product scope and local ID are required')
  }
  const now = product.created_at || new Date().toISOString()
  await writeTogether(
    ['products', 'stock_movements', 'outbox', 'meta'],
    async tx => {
      if (await tx.get('products', product.pk)) return
      tx.put('products', product)
      if (openingStock) tx.put('stock_movements', openingStock)
      if (product.import_operation) {
        // Set by the import alone, which passes its operation as it is.
        markImported(tx, product.import_operation as ImportOperation, { product_local_id: product.local_id })
      }
      queueChange(tx, product, change, now)
    },
    { durability: 'strict', failure: 'Product save aborted' },
  )
}

/**
 * Stores goods that an import received, once for each operation. The new stock was worked out from `expectedStock`:
 * when something was sold in between, nothing is stored and the import works it out again.
 */
export async function commitLocalImportedStock(
  product: TableRow,
  movement: TableRow,
  change: OutboxChange,
  operation: ImportOperation,
  expectedStock: number,
  layers: readonly TableRow[] = [],
): Promise<void> {
  const isSound = operation.id && Number.isFinite(operation.quantity) && operation.quantity > 0
  if (!isSound || !isSameShop(product, operation) || !isSameShop(movement, operation)) {
    throw new Refusal('Import product, stock and destination must belong to the same business and branch.')
  }
  const now = movement.created_at || new Date().toISOString()
  await writeTogether(
    ['products', 'stock_movements', 'outbox', 'meta', 'stock_layers'],
    async tx => {
      if (await tx.get('stock_movements', movement.pk)) return
      const stored = await tx.get('products', product.pk)
      const isAsExpected =
        stored &&
        !stored.deleted_at &&
        isSameShop(stored, operation) &&
        Number(stored.stock ?? 0) === Number(expectedStock)
      if (!isAsExpected) throw new Error('Import stock save failed; retry the same operation.')
      tx.put('products', product)
      tx.put('stock_movements', movement)
      for (const layer of layers) tx.put('stock_layers', layer)
      queueChange(tx, product, change, now)
      const product_id = product.server_id || product.id
      markImported(tx, operation, { product_id, product_local_id: product.local_id })
    },
    { durability: 'strict', failure: 'Import stock save failed; retry the same operation.' },
  )
}

function markImported(
  tx: WriteTransaction,
  operation: ImportOperation,
  product: Record<string, unknown>,
): void {
  tx.put('meta', {
    key: IMPORT_MARKS + operation.id,
    value: { ...operation, ...product, status: 'local_saved' },
    updated_at: new Date().toISOString(),
  })
}

const EDITABLE = {
  products: [
    'category_id',
    'category_local_id',
    'category_name',
    'supplier_id',
    'supplier_local_id',
    'supplier_name',
    'brand',
    'product_name',
    'variant_name',
  ],
  stock_movements: ['supplier_id', 'supplier_local_id', 'bill_id', 'supplier_bill_local_id'],
} as const

export interface ProductBatchEdit {
  products?: readonly TableRow[]
  movements?: readonly TableRow[]
  changes?: readonly OutboxChange[]
}

/**
 * Edits many products at once. Only the edited fields are taken over: the rest of a record may have changed since the
 * list was read.
 */
export async function commitProductBatchEdit({
  products = [],
  movements = [],
  changes = [],
}: ProductBatchEdit): Promise<void> {
  const now = new Date().toISOString()
  const byRecord = new Map(changes.map(change => [`${change.entity}:${change.entity_id}`, change.data ?? {}]))
  await writeTogether(['products', 'stock_movements', 'outbox'], async tx => {
    const edit = async (store: keyof typeof EDITABLE, entity: string, given: TableRow) => {
      const stored = await tx.get(store, given.pk)
      if (!stored) throw new Refusal('Batch edit aborted')
      const data = byRecord.get(`${entity}:${[stored.server_id, stored.id].find(isServerId)}`) ?? {}
      const edited = EDITABLE[store].flatMap(field => (field in data ? [[field, data[field]]] : []))
      const { updated_at, _local_updated_at } = given
      const record = { ...stored, ...Object.fromEntries(edited), updated_at, _local_updated_at }
      if (store === 'stock_movements') {
        // Both are looked up again from the ids.
        delete record.supplier_name
        delete record.bill_number
      }
      tx.put(store, record)
    }
    await Promise.all([
      ...products.map(product => edit('products', 'product', product)),
      ...movements.map(movement => edit('stock_movements', 'stock_movement', movement)),
    ])
    const [origin = {}] = [...products, ...movements]
    for (const change of changes) queueChange(tx, origin, change, now)
  })
}
