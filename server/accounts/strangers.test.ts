import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import type { FastifyInstance, InjectOptions, RouteOptions } from 'fastify'
import { expect, test } from 'vitest'
import { type TestServer, testServer } from '../testing'
import { newShop } from './testing'

/** Every route of the server, also one that was added today. */
async function serverWithRoutes(): Promise<{ server: TestServer; routes: RouteOptions[] }> {
  const routes: RouteOptions[] = []
  const collect = (message: unknown) => {
    const { fastify } = message as { fastify: FastifyInstance } // what Fastify publishes on this channel
    fastify.addHook('onRoute', route => {
      routes.push(route)
    })
  }
  subscribe('fastify.initialization', collect)
  const server = await testServer()
  unsubscribe('fastify.initialization', collect)
  return { server, routes }
}

test('no route shows or changes what belongs to another business', async () => {
  const { server, routes } = await serverWithRoutes()
  const { app, database } = server
  const victim = await newShop(server, 'victim')
  const stranger = await newShop(server, 'stranger')
  const { person } = victim.owner

  /**
   * The stranger names the victim's ids wherever he can. A route must get past the check of its form, or its check of
   * rights is never seen: give the fields that it asks for here.
   */
  const place = { business_id: victim.businessId, branch_id: victim.branchId }
  const data = { ...place, brand: 'Stolen' }
  const changes = [{ entity: 'product', action: 'update', entity_id: person.id, data }]
  const body = {
    changes,
    items: [{ entity: 'product', action: 'create', local_id: 'stolen', data }],
    batch_id: 'stolen',
    business_id: victim.businessId,
    branch_id: victim.branchId,
    user_id: person.id,
    user_ids: [stranger.owner.person.id],
    business_name: 'Stolen',
    branch_name: 'Stolen',
    full_name: 'Stolen',
    username: stranger.owner.person.username,
    email: 'thief@example.com',
    identifier: stranger.owner.person.username,
    query: stranger.owner.person.username,
    role: 'admin',
    phone: '0771234567',
    phone_otp_code: '000000',
    code: '000000',
    cash_count: 5000,
    employee_id: person.id,
    pin: '1234',
    password: 'stolen secret',
    new_password: 'stolen secret',
    id_token: 'x',
    country: 'Sri Lanka',
    timezone: 'Asia/Colombo',
    level: 'INFO',
    message: 'hello',
    table: 'products',
    ids: [person.id],
    local_digests: {},
    local_hashes: {},
  }
  const query = {
    business_id: String(victim.businessId),
    branch_id: String(victim.branchId),
    branch_id_param: String(victim.branchId),
    client_device_id: 'the-strangers-device',
    sale_ids: String(person.id),
    table: 'sales',
    ids: String(person.id),
    since: '2026-01-01T00:00:00',
  }
  const stored = () =>
    database.query(
      `select (select jsonb_agg(records order by id, kind) from records where business_id = $1) as records,
              (select to_jsonb(people) from people where id = $2) as person,
              (select jsonb_agg(sessions order by id) from sessions where person_id = $2) as sessions`,
      [victim.businessId, person.id],
    )
  const before = await stored()

  const calls = routes.flatMap(route =>
    [route.method].flat().flatMap(method =>
      ['HEAD', 'OPTIONS'].includes(method)
        ? []
        : [victim.businessId, victim.branchId, person.id].map(id => ({
            method: method as InjectOptions['method'], // routes know more methods than the tests can send
            url: route.url.replace(/:\w+|\*/g, String(id)),
            isPublic: route.config?.public === true,
          })),
    ),
  )
  expect(calls.length).toBeGreaterThan(50)
  for (const { method, url, isPublic } of calls)
    for (const token of [stranger.owner.token, 'not.a.token', null]) {
      const headers = token ? { authorization: `Bearer ${token}` } : {}
      const payload = method === 'GET' ? undefined : body
      const answer = await app.inject({
        method,
        url,
        query,
        headers,
        payload,
      })
      const call = `${method} ${url} ${token === stranger.owner.token ? 'by a stranger' : 'by nobody'}`
      if (token !== stranger.owner.token && !isPublic) expect(answer.statusCode, call).toBe(401)
      expect(answer.statusCode, `${call}: ${answer.body}`).not.toBe(422)
      expect(answer.statusCode, call).not.toBe(500)
      expect(answer.body, call).not.toContain('victim')
    }
  expect(await stored()).toEqual(before)
})
