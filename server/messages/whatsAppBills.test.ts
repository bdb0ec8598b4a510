import { expect, onTestFinished, test } from 'vitest'
import { WHATSAPP_BILLS_PATH } from '../../common/messages/gateway'
import { startSmsGateway } from '../../outside/smsGateway'
import { newShop } from '../accounts/testing'
import { pushingShop, sale } from '../sync/push/testing'

test('a bill goes out by the WhatsApp account of the server only where the branch has switched it on', async () => {
  const gateway = await startSmsGateway('right')
  onTestFinished(() => void gateway.close())
  // Kept in a variable because the token is changed further down, while the server is running.
  const openClaw = { url: gateway.url, token: 'right' }
  const { server, owner, place, push } = await pushingShop({ openClaw })
  const bill = sale(0, 2, { sale_number: 'A00017' })
  await push([bill])
  const asked = { ...place, sale_number: 'A00017', local_id: bill.local_id, phone: '077 123 4567' }
  const send = async (more = {}, by = owner) =>
    (await by.call('POST', WHATSAPP_BILLS_PATH, { ...asked, ...more })).status

  expect(await send()).toBe(403)
  await owner.call('PUT', '/api/v1/general-settings/pos-page', { openclaw_bill_server_relay: true })
  // The owner of another shop asks for this shop's branch and is refused although the switch is
  // now on.
  expect(await send({}, (await newShop(server)).owner)).toBe(403)
  expect(await send({ expected_total: 450 })).toBe(409)
  // None of the refusals so far may have reached the gateway.
  expect(gateway.texts).toEqual([])

  expect(await send({ expected_total: 300 })).toBe(200)
  const message = expect.stringContaining('Bill no: A00017')
  expect(gateway.texts).toEqual([
    { tool: 'message', args: { action: 'send', channel: 'whatsapp', target: '+94771234567', message } },
  ])
  // From here the gateway turns the server away, which the till sees as 502.
  openClaw.token = 'wrong'
  expect(await send()).toBe(502)
})
