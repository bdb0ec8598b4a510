/*
 * Runs the till settings endpoint against a test server, with an owner and a cashier of the same
 * branch and then a second shop. It covers the defaults, changes sent at the same moment, the two
 * refusals and the separation of one business from another.
 */
import { expect, test } from 'vitest'
import { hire, newShop } from '../accounts/testing'
import { testServer } from '../testing'

const PATH = '/api/v1/general-settings/pos-page'

test('a branch has its switches, each person there his receipt method, and two devices keep both their changes', async () => {
  const server = await testServer()
  const { owner, businessId, branchId } = await newShop(server)
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const scope = { business_id: businessId, branch_id: branchId }
  const defaults = {
    recheck_completed_bill: false,
    skip_cash_registry: false,
    save_discount_locally: false,
    openclaw_bill_server_relay: false,
    send_bill_on_sale_complete: false,
    sale_receipt_method: 'print',
  }
  expect((await cashier.call('GET', PATH)).body).toEqual({ pos_page: defaults, ...scope })

  // The owner's two requests go to the same branch record, so this fails if a save writes back
  // switches that it read earlier. The cashier's goes to a record of his own.
  await Promise.all([
    owner.call('PUT', PATH, { skip_cash_registry: true }),
    owner.call('PUT', PATH, { save_discount_locally: true }),
    cashier.call('PUT', PATH, { sale_receipt_method: 'whatsapp' }),
  ])
  const switches = { ...defaults, skip_cash_registry: true, save_discount_locally: true }
  expect((await owner.call('GET', PATH)).body.pos_page).toEqual(switches)
  expect((await cashier.call('GET', PATH)).body.pos_page).toEqual({
    ...switches,
    sale_receipt_method: 'whatsapp',
  })

  // Even a switch sent with its default value needs the full role, while his receipt method above
  // did not.
  expect(await cashier.call('PUT', PATH, { skip_cash_registry: false })).toMatchObject({
    status: 403,
    body: { detail: expect.any(String) },
  })
  expect(await owner.call('PUT', PATH, { sale_receipt_method: 'sms' })).toMatchObject({
    status: 422,
    body: { detail: 'Please choose one of the offered receipt methods.' },
  })
  const other = await newShop(server)
  expect((await other.owner.call('GET', PATH)).body.pos_page).toEqual(defaults)
})
