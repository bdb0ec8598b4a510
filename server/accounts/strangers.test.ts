/*
 * Calls the listed routes with the ids of one business, as the owner of another, with a broken
 * token and with none. The word "victim" stands in the names and records of the first business, so
 * that a search through each answer finds a leak. Its stored records, person and sessions are read
 * before and after the calls and must be equal.
 */
import { expect, test } from 'vitest'
import { NO_PICTURE } from '../../common/pictures/pictureType'
import { sale } from '../sync/push/testing'
import { fieldsAbout, serverWithRoutes, withId } from '../testingRoutes'
import { newShop } from './testing'

test('no route shows or changes what belongs to another business', async () => {
  const { server, routes } = await serverWithRoutes()
  const { app, database } = server
  const victim = await newShop(server, 'victim')
  const stranger = await newShop(server, 'stranger')
  const { person } = victim.owner
  const goods = {
    entity: 'product',
    action: 'create',
    local_id: 'soap',
    data: { product_name: 'victim soap' },
  }
  const bill = sale(0, 1, { cashier_name: 'victim' })
  const pushed = await victim.owner.call('POST', '/api/v1/sync/push', { changes: [goods, bill] })
  const recordIds = Object.values<number>(pushed.body.new_ids)
  // Without stored records the calls below would have nothing to leak and would prove little.
  expect(recordIds).toHaveLength(2)

  const fields = fieldsAbout(victim, stranger.owner)
  const records = recordIds.flatMap(id => ['products', 'sales'].map(kind => ({ kind, id, local_id: null })))
  // The body has to pass the forms of the routes: a 422 would end a call before anybody asks whose
  // record it is.
  const body = { ...fields.body, ids: recordIds, records }
  const query = { ...fields.query, ids: recordIds.join(), sale_ids: recordIds.join() }
  const stored = () =>
    database.query(
      `select (select jsonb_agg(records order by id, kind) from records where business_id = $1) as records,
              (select to_jsonb(people) from people where id = $2) as person,
              (select jsonb_agg(sessions order by id) from sessions where person_id = $2) as sessions`,
      [victim.businessId, person.id],
    )
  const before = await stored()

  const ids = [victim.businessId, victim.branchId, person.id, ...recordIds]
  // Urls that come out the same for several ids are called once.
  const calls = routes.flatMap(route =>
    [...new Set(ids.map(id => withId(route.url, id)))].map(url => ({ ...route, url })),
  )
  // An empty list would let the loop pass without a single check.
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
      // Uploads take a form, which they read only after the right was asked for.
      if (!answer.body.includes(NO_PICTURE))
        expect(answer.statusCode, `${call}: ${answer.body}`).not.toBe(422)
      expect(answer.statusCode, call).not.toBe(500)
      expect(answer.body, call).not.toContain('victim')
    }
  expect(await stored()).toEqual(before)
})
