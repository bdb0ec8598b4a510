/*
 * Runs the print settings routes against a test server with freshly made shops. It follows one
 * design from saving to reading, then checks a refused picture, a second business that has saved
 * nothing, and a cashier whose rights are taken away.
 */
import { expect, test } from 'vitest'
import { hire, newShop } from '../accounts/testing'
import { testServer } from '../testing'

const PATH = '/api/v1/gift-vouchers/print-settings'

test('a design is kept for its own business, with real pictures only, for those who may see vouchers', async () => {
  const server = await testServer()
  const { owner, businessId, branchId } = await newShop(server)
  // Three million characters are more than Fastify's default body limit of 1 MiB and fit the 4 MiB
  // that the route allows.
  const background = `data:image/jpeg;base64,${'A'.repeat(3_000_000)}`
  await owner.call('PUT', PATH, { by_amount: { 5000: 'mint', 0: 'sky' }, background, footer: ' Thank  you ' })
  const { body } = await owner.call('GET', PATH)
  expect(body).toMatchObject({ footer: 'Thank you', logo: '', updated_at: expect.any(String) })
  // The amount 5000 comes back as the key 5000.00, and the entry for 0 is dropped. Comparing the
  // background to a boolean keeps its text out of a failure report.
  expect([body.by_amount, body.background === background]).toEqual([{ '5000.00': 'mint' }, true])

  // The beginning is that of a real PNG, so a check of the prefix alone would let this through.
  expect(await owner.call('PUT', PATH, { logo: "data:image/png;base64,A')}</style><script>" })).toMatchObject(
    {
      status: 422,
      body: { detail: 'Please choose a PNG, JPEG, WebP or GIF picture.' },
    },
  )
  const other = await newShop(server)
  expect((await other.owner.call('GET', PATH)).body).toMatchObject({ background: '', updated_at: null })

  const cashier = await hire(server, businessId, branchId, 'cashier')
  // Empties the permissions of the whole business, so it has to come after the calls that should
  // succeed.
  const withoutRights = `update user_permissions set data = jsonb_set(data, '{items}', '[]') where business_id = $1`
  await server.database.query(withoutRights, [businessId])
  expect((await cashier.call('GET', PATH)).status).toBe(403)
  // An empty body is a valid design, so the refusal comes from the missing right and not from the
  // form.
  expect((await cashier.call('PUT', PATH, {})).status).toBe(403)
})
