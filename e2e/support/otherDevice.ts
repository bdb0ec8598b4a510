/*
 * Speaks to the server's HTTP API as a signed-in device without a browser, so that a test can
 * change a shop from elsewhere. Signing in yields a token and a place, which the instance keeps:
 * the token goes with later requests except a shopper's, and the place into the data of pushed
 * changes. Products and staff are created through `push`, while `sale` only builds a change, which
 * the caller has yet to push.
 */
import { newStaffGrants } from '../../common/staff/permissions'
import type { NewShop } from './shop'

/**
 * A create carries a `local_id`, under which the server's new id comes back; the update in `hire`
 * names an existing record by its `entity_id`.
 */
interface Change {
  entity: string
  action: 'create' | 'update' | 'delete'
  local_id?: string
  entity_id?: number
  data: Record<string, unknown>
}

/** Another device of a shop, reduced to what it sends. */
export class OtherDevice {
  private constructor(
    private readonly address: string,
    private readonly token: string,
    readonly place: { business_id: number; branch_id: number },
  ) {}

  static async signIn(
    { username, password }: NewShop,
    port = process.env.E2E_SERVER_PORT,
  ): Promise<OtherDevice> {
    const address = `http://127.0.0.1:${port}`
    const body = new FormData()
    body.set('username', username)
    body.set('password', password)
    // No content type is set here: `fetch` derives it from the form, together with the boundary
    // between the fields.
    const answer = await fetch(`${address}/api/v1/auth/login`, { method: 'POST', body })
    const { access_token, user } = await answer.json()
    const { business_id, branch_id } = user
    return new OtherDevice(address, access_token, { business_id, branch_id })
  }

  /** Gives the server's ids by the local ones. */
  async push(changes: Change[]): Promise<Record<string, number>> {
    // The place is spread first, so a change that names its own `branch_id` keeps it.
    const answer = await fetch(`${this.address}/api/v1/sync/push`, {
      method: 'POST',
      headers: { authorization: `Bearer ${this.token}`, 'content-type': 'application/json' },
      body: JSON.stringify({
        changes: changes.map(change => ({ ...change, data: { ...this.place, ...change.data } })),
        last_sync: null,
      }),
    })
    const { errors, new_ids } = await answer.json()
    // One refused change fails the whole call, and the message shows the first error only.
    if (errors.length > 0) throw new Error(JSON.stringify(errors[0]))
    return new_ids
  }

  /** What the owner's shop screen asks of the server; with a body it is a change. */
  async manageShop(path: string, body?: object) {
    // Without a body `JSON.stringify` gives undefined, so the GET goes out with none; `fetch`
    // would refuse a GET that has one.
    const answer = await fetch(`${this.address}/api/v1/shopfront-manage/${path}`, {
      method: body ? 'PATCH' : 'GET',
      headers: { authorization: `Bearer ${this.token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
    if (!answer.ok) throw new Error(await answer.text())
    return answer.json()
  }

  /** What a shopper's page asks; with a body it is a POST. */
  async askShop(path: string, body?: object) {
    // No token goes along, since a shopper is not signed in.
    const answer = await fetch(`${this.address}/api/v1/shopfront/${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
    if (!answer.ok) throw new Error(await answer.text())
    return answer.json()
  }

  /** What the gift voucher page asks; with a body it is a POST. */
  async askVouchers(path: string, body?: object) {
    const answer = await fetch(`${this.address}/api/v1/gift-vouchers/${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { authorization: `Bearer ${this.token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
    if (!answer.ok) throw new Error(await answer.text())
    return answer.json()
  }

  async addProducts(count: number, name = 'Soap'): Promise<number[]> {
    const ids: number[] = []
    // Sent in batches of at most 500: for 1200 products the starts are 0, 500 and 1000, the last
    // batch holds 200, and the names run on from "Soap 1" to "Soap 1200".
    for (let start = 0; start < count; start += 500) {
      const changes = Array.from({ length: Math.min(500, count - start) }, (_, index) => ({
        entity: 'product',
        action: 'create' as const,
        local_id: crypto.randomUUID(),
        data: { product_name: `${name} ${start + index + 1}`, selling_price: 150, cost_price: 100 },
      }))
      ids.push(...Object.values(await this.push(changes)))
    }
    return ids
  }

  /** A cashier from whom these rights are withheld, such as "products.edit". Gives what he signs in with. */
  async hire(shop: NewShop, withheld: string[]): Promise<NewShop> {
    const username = `cashier-${crypto.randomUUID().slice(0, 8)}`
    // Pushes one record at a time, because each next step needs the id that the server gave the
    // one before.
    const create = async (entity: string, data: Change['data']) =>
      Object.values(await this.push([{ entity, action: 'create', local_id: crypto.randomUUID(), data }]))[0]
    const user_id = await create('user', {
      username,
      email: `${username}@example.lk`,
      password: shop.password,
    })
    // The rights hang on this membership in the business, so its id and not the user's goes into
    // the update below.
    const entity_id = await create('business_user', { user_id, role: 'cashier' })
    // The whole list is sent, with the withheld rights marked as not granted. A name that matches
    // no grant changes nothing.
    const items = newStaffGrants().map(grant => ({
      ...grant,
      is_granted: !withheld.includes(`${grant.module}.${grant.action}`),
    }))
    await this.push([{ entity: 'user_permission', action: 'update', entity_id, data: { items } }])
    return { ...shop, username }
  }

  /**
   * The price is the 150 that `addProducts` sets. A quantity of 3 gives 450 as line total, sale
   * total and cash payment alike, so the sale is paid in full.
   */
  sale(product_id: number | undefined, quantity: number): Change {
    const local_id = crypto.randomUUID()
    const total = 150 * quantity
    const line = { product_id, product_name: 'Soap', quantity, unit_price: 150, line_total: total }
    return {
      entity: 'sale',
      action: 'create',
      local_id,
      data: {
        sale_number: local_id.slice(0, 6),
        total_amount: total,
        payments: [{ method: 'cash', amount: total }],
        items: [{ ...line, local_id: `${local_id}-item-0` }],
      },
    }
  }
}
