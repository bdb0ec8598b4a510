/*
 * Runs the receipt settings route against a test server with a database, for who may read and
 * write a template and what is refused. The second test puts settings through the same route, runs
 * a migration's SQL over them by hand and reads back what it left.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { hire, newShop } from '../accounts/testing'
import { testServer } from '../testing'

const TAKE_OUT = join(import.meta.dirname, '../database/migrations/360-receipt-texts.sql')
const PATH = '/api/v1/receipt-settings'

test('a business has one receipt template, which its owner changes and all its staff print by', async () => {
  const about = { public_url: 'https://pos.example.lk', network_printers: null }
  const server = await testServer({ publicUrl: about.public_url })
  const { owner, businessId, branchId } = await newShop(server)
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const other = await newShop(server)
  expect((await cashier.call('GET', PATH)).body).toEqual({ settings: {}, ...about })

  // Longer than the 200,000 letters allowed for the rest of a template, which logos don't count
  // towards, but below their own limit of 4,000,000.
  const logo = `data:image/png;base64,${'A'.repeat(3_000_000)}`
  // The first call creates the record and the second updates it, so both paths are taken.
  for (const footer_message of ['Come again', 'Thank you'])
    expect(await owner.call('PUT', PATH, { footer_message, logo_preview: logo })).toMatchObject({
      status: 200,
    })
  expect((await cashier.call('GET', PATH)).body.settings).toEqual({
    footer_message: 'Thank you',
    logo_preview: logo,
  })
  expect((await other.owner.call('GET', PATH)).body).toEqual({ settings: {}, ...about })

  expect((await cashier.call('PUT', PATH, { footer_message: 'Mine' })).status).toBe(403)
  // With its name and brackets this makes 200,011 letters of JSON, just over the limit.
  expect((await owner.call('PUT', PATH, { junk: 'x'.repeat(200_000) })).status).toBe(422)
  // The start is that of a picture, but & is no base64 letter.
  const page = { logo_preview: `data:image/png;base64,${'&'.repeat(100)}` }
  expect((await owner.call('PUT', PATH, page)).status).toBe(422)
  const refused = await owner.call('PUT', PATH, { logo_preview: 'https://example.com/logo.png' })
  expect(refused).toMatchObject({ status: 422, body: { detail: 'Please choose a picture for the logo.' } })
})

test('a shop whose receipts had taken the name of a branch gets its own back, and a written one stays', async () => {
  const server = await testServer()
  const { owner, businessId, branchId } = await newShop(server)
  await server.database.query(
    `update branches set data = data || '{"branch_name": "Kandy", "address": "Hill St", "phone": "081 222"}' where id = $1`,
    [branchId],
  )
  // Each call replaces the settings whole, so nothing is left from the call before.
  const takenOut = async (texts: object) => {
    await owner.call('PUT', PATH, texts)
    await server.database.query(readFileSync(TAKE_OUT, 'utf8'))
    return (await owner.call('GET', PATH)).body.settings
  }
  const filledIn = { business_name: 'Kandy', business_address: 'Hill St', business_phone: '081 222' }
  expect(await takenOut({ ...filledIn, show_item_code: true })).toEqual({
    business_name: '',
    business_address: '',
    business_phone: '',
    show_item_code: true,
  })
  // One text that differs from the branch's is enough to keep it.
  expect(await takenOut({ ...filledIn, business_phone: '077 1' })).toMatchObject({ business_phone: '077 1' })
  const written = { ...filledIn, business_name: 'Perera & Sons' }
  expect(await takenOut(written)).toEqual(written)
  // The SQL writes past the server's own code, so the business's counter must still equal the
  // highest change number among its records.
  const [counter] = await server.database.query(
    `select last_no = (select max(change_no) from records where business_id = $1) as "isNewest"
       from change_counters where business_id = $1`,
    [businessId],
  )
  expect(counter).toEqual({ isNewest: true })
})
