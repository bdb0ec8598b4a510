import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import type { FastifyInstance, InjectOptions } from 'fastify'
import type { Caller, newShop } from './accounts/testing'
import { type TestServer, testServer } from './testing'

export interface Route {
  method: NonNullable<InjectOptions['method']>
  /** With its `:id` or `*`. */
  url: string
  isPublic: boolean
}

/** Every route of the server, also one that was added today. `prepare` adds hooks before the routes come. */
export async function serverWithRoutes(
  prepare?: (app: FastifyInstance) => void,
): Promise<{ server: TestServer; routes: Route[] }> {
  const routes: Route[] = []
  const collect = (message: unknown) => {
    const { fastify } = message as { fastify: FastifyInstance } // what Fastify publishes on this channel
    prepare?.(fastify)
    fastify.addHook('onRoute', route => {
      for (const method of [route.method].flat())
        if (method !== 'HEAD' && method !== 'OPTIONS')
          routes.push({
            method: method as Route['method'], // routes know more methods than the tests can send
            url: route.url,
            // Later hooks may still open it.
            get isPublic() {
              return route.config?.public === true
            },
          })
    })
  }
  subscribe('fastify.initialization', collect)
  const server = await testServer()
  unsubscribe('fastify.initialization', collect)
  return { server, routes }
}

export const withId = (url: string, id: unknown) => url.replace(/:\w+|\*/g, () => String(id))

/**
 * A body and a query that name this shop wherever they can. A route must get past the check of its form, or what comes
 * after it is never seen: give the fields that it asks for here.
 */
export function fieldsAbout(shop: Awaited<ReturnType<typeof newShop>>, asker: Caller) {
  const { person } = shop.owner
  const place = { business_id: shop.businessId, branch_id: shop.branchId }
  const data = { ...place, brand: 'Stolen' }
  const changes = [{ entity: 'product', action: 'update', entity_id: person.id, data }]
  const body = {
    changes,
    items: [{ entity: 'product', action: 'create', local_id: 'stolen', data }],
    batch_id: 'stolen',
    business_id: shop.businessId,
    branch_id: shop.branchId,
    user_id: person.id,
    user_ids: [asker.person.id],
    business_name: 'Stolen',
    branch_name: 'Stolen',
    full_name: 'Stolen',
    username: asker.person.username,
    email: 'thief@example.com',
    identifier: asker.person.username,
    query: asker.person.username,
    role: 'admin',
    phone: '0771234567',
    phone_otp_code: '000000',
    code: '000000',
    endpoint: 'https://push.invalid/stolen',
    keys: { p256dh: 'A'.repeat(87), auth: 'A'.repeat(22) },
    title: 'Stolen',
    body: 'Stolen',
    event_type: 'charge',
    name: 'Stolen',
    amount: 5,
    cash_count: 5000,
    cheque_settings: {},
    design: { version: 2 },
    expected_revision: 0,
    action: 'publish',
    employee_id: person.id,
    employee_ids: [person.id],
    period: 'all',
    preview_token: 'stolen',
    pin: '1234',
    value: 500,
    quantity: 2,
    voucher_ids: [person.id],
    password: 'stolen secret',
    new_password: 'stolen secret',
    id_token: 'x',
    country: 'Sri Lanka',
    timezone: 'Asia/Colombo',
    level: 'INFO',
    message: 'hello',
    table: 'products',
    ids: [person.id],
    settings: { botType: 'claude' },
    printer_id: person.id,
    printer_name: 'Stolen',
    device_id: 'USB-0000-0000',
    device_name: 'Stolen',
    connection_string: '127.0.0.1:9100',
    command: 'G0A=',
    provider: 'gemini',
    image: { data: '/9j/' },
    images: [{ data: '/9j/' }],
    shop_name: 'Stolen',
    addresses: [],
    pairing_id: 'stolen',
    looking_id: 'stolen',
    prefs: {},
    accept: true,
    theme: 'space',
    direction: 'up',
    local_digests: {},
    local_hashes: {},
  }
  const query = {
    business_id: String(shop.businessId),
    branch_id: String(shop.branchId),
    branch_id_param: String(shop.branchId),
    endpoint: 'https://push.invalid/other',
    client_device_id: 'the-strangers-device',
    device_id: 'the-strangers-device',
    sale_ids: String(person.id),
    table: 'sales',
    ids: String(person.id),
    since: '2026-01-01T00:00:00',
    published: 'true',
  }
  return { body, query }
}
