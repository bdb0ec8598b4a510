/*
 * Sets up a shop on a test server and builds the changes that its devices push, so that tests can
 * compare the answer with what is stored. The functions that pushingShop returns share one server
 * and one business: push sends over the API, while stored and stockOf read the records table
 * itself. sale and bringing send nothing; what they build takes effect once it is given to push.
 */
import type { Kind, ShopRecord } from '../../../common/records/kinds'
import { type Caller, newShop } from '../../accounts/testing'
import type { Config } from '../../config'
import type { Ground } from '../../http/ground'
import { type RecordRow, toRecord } from '../../records/read'
import { testServer, unique } from '../../testing'
import type { PushAnswer } from './outcome'

export interface Sent {
  entity: string
  action: 'create' | 'update' | 'delete'
  local_id?: string | null
  entity_id?: number | string | null
  data?: Record<string, unknown>
  client_timestamp?: string
  clock_ahead_ms?: number
  ledger_batch_id?: string
}

/** A shop whose devices push, and a look at what is stored of it. */
export async function pushingShop(settings: Partial<Config> = {}, outside: Partial<Ground> = {}) {
  const server = await testServer(settings, outside)
  const shop = await newShop(server)
  const { businessId: business_id, branchId: branch_id } = shop
  const place = { business_id, branch_id }

  /** Changes belong to the main branch unless they say otherwise. */
  const push = async (
    changes: Sent[],
    { by = shop.owner, device = 'till-1', sent_at }: { by?: Caller; device?: string; sent_at?: string } = {},
  ) => {
    // Spreading `place` first lets a branch_id in the change's own data win. A change without data
    // still gets both ids, since spreading undefined adds nothing.
    const answer = await by.call('POST', '/api/v1/sync/push', {
      changes: changes.map(change => ({ ...change, data: { ...place, ...change.data } })),
      last_sync: null,
      origin_device_id: device,
      sent_at,
    })
    return answer.body as PushAnswer
  }
  const storedWithFirst = async (kind: Kind): Promise<ShopRecord[]> => {
    // Deleted records are left out, and the order by id lets tests compare whole lists.
    const rows = await server.database.query<RecordRow>(
      'select * from records where kind = $1 and business_id = $2 and deleted_at is null order by id',
      [kind, business_id],
    )
    return rows.map(row => toRecord<'sales'>(row))
  }
  /** Without the account and the payment methods that every branch starts with. */
  const stored = async (kind: Kind) =>
    (await storedWithFirst(kind)).filter(
      ({ local_id }) => !/^(account|payment-method)-\d+-[a-z_]+$/.test(local_id ?? ''),
    )
  // The stock starts at 10 unless `fields` says otherwise, and the sums in the tests count from
  // there. The answer names the server id under the local id that was sent.
  const addProduct = async (fields: Record<string, unknown> = {}) => {
    const local_id = unique('product')
    const data = { product_name: 'Soap', selling_price: 150, cost_price: 100, initial_stock: 10, ...fields }
    const answer = await push([{ entity: 'product', action: 'create', local_id, data }])
    return answer.new_ids[local_id] as number
  }
  // A deleted or unknown product gives undefined, not 0.
  const stockOf = async (id: number) => (await stored('products')).find(product => product.id === id)?.stock
  return { ...shop, server, place, push, stored, storedWithFirst, addProduct, stockOf }
}

/** A bill as a till sends it. */
export function sale(productId: number, quantity: number, fields: Record<string, unknown> = {}): Sent {
  const local_id = unique('sale')
  const line = {
    product_id: productId,
    product_name: 'Soap',
    quantity,
    unit_price: 150,
    line_total: 150 * quantity,
  }
  // Paid in full in cash: a quantity of 3 gives a total and a payment of 450. `fields` replaces
  // whole entries, so another total_amount leaves the payment as it was.
  return {
    entity: 'sales',
    action: 'create',
    local_id,
    data: {
      sale_number: local_id.slice(-6),
      total_amount: 150 * quantity,
      payments: [{ method: 'cash', amount: 150 * quantity }],
      items: [{ ...line, local_id: `${local_id}-item-0` }],
      ...fields,
    },
  }
}

/** A bill that the goods of this exchange token pay for. */
export const bringing = (exchange_token_id: string, sale_number: string): Sent =>
  sale(0, 1, {
    ...{ sale_number, total_amount: 0, payments: [] },
    items: [{ exchange_token_id, is_exchange_return: true, quantity: 1, line_total: -500 }],
  })
