/*
 * Sends every route that serverWithRoutes lists broken bodies, ids, queries and field values, and
 * collects the answers that count as faults. A first, well-formed request to each route shows
 * which fields it reads; the later ones put hostile values into just those. Faults are gathered
 * and compared at the end, so one run names them all.
 */
import type { FastifyInstance, InjectOptions } from 'fastify'
import { expect, test } from 'vitest'
import { newShop } from './accounts/testing'
import { HOSTILE_VALUES, withHostile } from './testingHostile'
import { fieldsAbout, type Route, serverWithRoutes, withId } from './testingRoutes'

const JSON_TYPE = 'application/json'
const FORM_TYPE = 'multipart/form-data; boundary=X'
const field = (name: string, value: string) =>
  `--X\r\ncontent-disposition: form-data; name="${name}"\r\n\r\n${value}`

/**
 * Cut off or without a boundary, these cannot be parsed, so 400 is wanted for them.
 */
const UNREADABLE_BODIES: [type: string, payload: string][] = [
  [JSON_TYPE, '{"name":"\\u0000'],
  [FORM_TYPE, field('username', 'cut')],
  [FORM_TYPE, '--X\r\ncontent-disposition: form-data; name="file"; filename="a.png"\r\n\r\ncut'],
  ['multipart/form-data', 'no boundary'],
]
/**
 * Readable or merely unusual, so any answer but a 500 will do.
 */
const ODD_BODIES: typeof UNREADABLE_BODIES = [
  [JSON_TYPE, ''],
  [JSON_TYPE, 'null'],
  [JSON_TYPE, '[]'],
  ['text/plain', '\0'],
  [
    FORM_TYPE,
    `${['username', 'password', 'message'].map(name => field(name, 'a\0b')).join('\r\n')}\r\n--X--\r\n`,
  ],
]
/** As they stand in an address. */
const HOSTILE_TEXTS = [
  '',
  '-1',
  '0.5',
  '1e999',
  '9'.repeat(19),
  '0000-00-00',
  'constructor',
  '%ff',
  '..%2f%27',
]

/** Notes which fields each route looks at, so that a new field is tried as soon as it is read. */
function watchFields(app: FastifyInstance, read: Set<string>): void {
  app.addHook('preHandler', async request => {
    if (!request.headers['x-watch']) return
    // Only reads through the proxy are noted, by method, route, part and name. A missing body or
    // query is left as it is.
    for (const part of ['body', 'query'] as const)
      request[part] &&= new Proxy(Object(request[part]), {
        get(fields, name) {
          read.add(`${request.method} ${request.routeOptions.url} ${part} ${String(name)}`)
          return fields[name]
        },
      })
  })
}

test('no route fails on a hostile body, id or query', { timeout: 240_000 }, async () => {
  const read = new Set<string>()
  const { server, routes } = await serverWithRoutes(app => watchFields(app, read))
  const faults: string[] = []

  async function attack(route: Route): Promise<void> {
    const { method, url } = route
    // A shop of its own: the route may well close it.
    const shop = await newShop(server)
    const { body, query } = fieldsAbout(shop, shop.owner)
    const hasBody = method !== 'GET'
    const id = url.includes('businesses') ? shop.businessId : shop.branchId
    const address = (ownId: unknown = id, fields: Record<string, string> = query) =>
      `${withId(url, ownId)}?${Object.entries(fields)
        .map(pair => pair.join('='))
        .join('&')}`
    // Headers are merged with the defaults, while a url or payload given by the caller replaces
    // the default one.
    const send = async (what: string, { headers, ...request }: InjectOptions, wanted?: number) => {
      // The index of the route is spread over two bytes: route 300 calls from 10.0.1.44.
      const { statusCode } = await server.app.inject({
        method,
        url: address(),
        // Of an address of its own, since addresses are counted.
        remoteAddress: `10.0.${routes.indexOf(route) >> 8}.${routes.indexOf(route) & 255}`,
        payload: hasBody ? JSON.stringify(body) : undefined,
        headers: { authorization: `Bearer ${shop.owner.token}`, 'content-type': JSON_TYPE, ...headers },
        ...request,
      })
      // A route may ask for its right or its settings before it reads a body, and one that is open to all takes no file.
      const refusals = [wanted, 403, 503, route.isPublic && 413]
      // With a wanted status, only that one and the listed refusals pass. Without one, only a 500
      // is a fault.
      if (wanted ? !refusals.includes(statusCode) : statusCode === 500)
        faults.push(`${method} ${url}, ${what.slice(0, 80)}: ${statusCode}`)
    }
    // Splitting at the prefix leaves the field name behind it; lines of other routes do not split
    // and yield nothing.
    const namesIn = (part: string) =>
      [...read].flatMap(line => line.split(`${method} ${url} ${part} `).slice(1))

    // Has to come first, since it fills the names that the loops below go through.
    await send('as it should be', { headers: { 'x-watch': 'yes' } })
    await send('NUL', { url: address('%00', { ...query, table: '%00' }) }, 400)
    for (const text of HOSTILE_TEXTS) {
      // Without an id in its address, a route would get the same request each time.
      if (withId(url, '') !== url) await send(`id ${text}`, { url: address(text) })
      for (const name of namesIn('query'))
        await send(`${name}=${text}`, { url: address(id, { ...query, [name]: text }) })
    }
    // A name given twice may reach the route as a list instead of a text.
    for (const name of namesIn('query'))
      await send(`${name} twice`, { url: `${address()}&${name}=1&${name}=2` })
    if (!hasBody) return
    for (const [type, payload] of UNREADABLE_BODIES)
      await send(payload, { payload, headers: { 'content-type': type } }, 400)
    for (const [type, payload] of ODD_BODIES)
      await send(payload, { payload, headers: { 'content-type': type } })
    for (const name of namesIn('body'))
      for (const value of HOSTILE_VALUES)
        await send(`${name}: ${value}`, { payload: withHostile(mark => ({ ...body, [name]: mark }), value) })
  }

  const waiting = [...routes]
  // Three of these run side by side on one list. Nothing is awaited between taking a route and
  // starting on it, so no route is taken twice.
  const attackNext = async () => {
    for (let route = waiting.pop(); route; route = waiting.pop()) await attack(route)
  }
  await Promise.all([attackNext(), attackNext(), attackNext()])
  // Without noted fields the loops over them would be empty and the test would pass without trying
  // any.
  expect(read.size).toBeGreaterThan(50)
  expect(faults).toEqual([])
})
