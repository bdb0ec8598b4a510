import { expect, test } from 'vitest'
import { hire, newShop } from '../accounts/testing'
import { testServer } from '../testing'

const PATH = '/api/v1/receipt-settings'

test('a business has one receipt template, which its owner changes and all its staff print by', async () => {
  const public_url = 'https://pos.example.lk'
  const server = await testServer({ publicUrl: public_url })
  const { owner, businessId, branchId } = await newShop(server)
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const other = await newShop(server)
  expect((await cashier.call('GET', PATH)).body).toEqual({ settings: {}, public_url })

  const logo = `data:image/png;base64,${'A'.repeat(3_000_000)}`
  for (const footer_message of ['Come again', 'Thank you'])
    expect(await owner.call('PUT', PATH, { footer_message, logo_preview: logo })).toMatchObject({
      status: 200,
    })
  expect((await cashier.call('GET', PATH)).body.settings).toEqual({
    footer_message: 'Thank you',
    logo_preview: logo,
  })
  expect((await other.owner.call('GET', PATH)).body).toEqual({ settings: {}, public_url })

  expect((await cashier.call('PUT', PATH, { footer_message: 'Mine' })).status).toBe(403)
  const refused = await owner.call('PUT', PATH, { logo_preview: 'https://example.com/logo.png' })
  expect(refused).toMatchObject({ status: 422, body: { detail: 'Please choose a picture for the logo.' } })
})
