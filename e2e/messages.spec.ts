/*
 * Pairs a gateway phone with a shop and follows three messages to it: a bill sent by hand, a bill
 * that goes out after a sale by itself, and a campaign to typed numbers. `phone.texts` grows
 * through the whole test, so each part waits for one message more than the part before, and the
 * end compares all of them in order.
 */
import { pairGatewayPhone } from '../outside/gatewayPhone'
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { openTill, registerOf, stockProduct } from './support/till'

test('a bill, an automatic bill and a campaign each reach the customer once', async ({ newDevice }) => {
  test.setTimeout(240_000)
  const till = await newDevice()
  const { page } = till
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const said = (text: string | RegExp) =>
    expect(page.getByText(text).first()).toBeVisible({ timeout: 40_000 })
  async function openPanel() {
    await page.goto('/app/')
    await page.getByRole('main').getByRole('button', { name: 'Open Settings' }).click()
    await button('SMS Gateway').click()
  }
  async function sellSoap(action: string, name: string, mobile: string, save: string) {
    await openTill(page, page.getByText('Cart is empty'))
    const search = page.getByLabel('Search', { exact: true })
    await search.fill('4790003')
    await search.press('Enter')
    // The soap has to be in the cart before Enter is pressed again, as the second Enter leads on
    // to the payment.
    await expect(page.getByRole('row', { name: 'Soap' })).toBeVisible()
    await search.press('Enter')
    await button('Mobile Payment').click()
    await button(action).click()
    await page.getByLabel('Customer name').fill(name)
    await page.getByLabel('Mobile number').fill(mobile)
    await button(save).click()
  }
  await openShop(till)
  await stockProduct(page, 'Soap', 50, { barcode: '4790003' })
  await registerOf(page).open(1000)

  await openPanel()
  await button('Create pairing code').click()
  const code = await page.getByText(/^[A-Z2-9]{4} [A-Z2-9]{4}$/).innerText()
  await looksRight(page, 'sms-pairing')
  const phone = await pairGatewayPhone(`http://127.0.0.1:${process.env.E2E_SERVER_PORT}`, code)
  await button('Refresh').click()
  await said('Connected via WebSocket')
  await button('Sending limits').click()
  await page.getByLabel('Seconds between messages').fill('10')
  await button('Save limits').click()
  await said('Sending limits saved.')

  await sellSoap('Message', 'Nimal', '077 111 1111', 'Save & Message')
  // The first bill has to be out before automatic bills are switched on, so that it can only come
  // from the Message button.
  await expect.poll(() => phone.texts, { timeout: 40_000 }).toHaveLength(1)

  await openPanel()
  await page.getByText('Send full bills after new completed sales').click()
  await said('Automatic bill SMS setting saved.')
  await sellSoap('Add customer', 'Kamala', '077 222 2222', 'Save customer')
  // This computer has no WhatsApp, and its browser blocks windows that open by themselves.
  await page.context().route('https://web.whatsapp.com/**', route => route.fulfill({ body: 'WhatsApp Web' }))
  // Listens before the click, otherwise the window could open unnoticed.
  const opened = page.context().waitForEvent('page')
  await button('WhatsApp').click()
  const chat = await opened
  // 077 222 2222 has become 94772222222: the country code replaces the leading 0. The text carries
  // a link to the bill, with its slashes encoded as %2F.
  await chat.waitForURL(/web\.whatsapp\.com\/send\?phone=94772222222&text=.+pos\.example\.lk%2Fb%2F/)
  await chat.close()
  await expect.poll(() => phone.texts, { timeout: 60_000 }).toHaveLength(2)

  await openPanel()
  await button('Bulk SMS').click()
  // The same number written in two ways, which is why the preview counts one recipient.
  await page.getByLabel('Mobile numbers').fill('0773333333\n+94 77 333 3333')
  await page.getByLabel('Bulk message').fill('New rice has come.')
  await page.getByText('These recipients agreed').click()
  await button('Preview bulk SMS').click()
  await said('1 unique recipients.')
  // The server gets this request, but its answer is thrown away. The till sees a failure although
  // the campaign may already be queued.
  await page.route('**/campaigns', route => route.fetch().then(() => route.abort()), { times: 1 })
  await button('Queue bulk SMS').click()
  await said('The server cannot be reached.')
  // After the lost answer come two more clicks, and still only one message may reach the phone.
  await button('Queue bulk SMS').dblclick()
  await said('Bulk SMS queued.')

  await expect.poll(() => phone.texts, { timeout: 60_000 }).toHaveLength(3)
  await button('Refresh').click()
  await said('Queued 0 · Sent 0 · Delivered 3 · Needs review 0')
  // The `s` flag lets `.+` run across the line breaks of a bill.
  expect(phone.texts).toEqual([
    { phone: '+94771111111', message: expect.stringMatching(/Customer: Nimal.+- Soap.+\/b\//s) },
    { phone: '+94772222222', message: expect.stringContaining('Customer: Kamala') },
    { phone: '+94773333333', message: 'New rice has come.' },
  ])
  await looksRight(page, 'sms-gateway')
  phone.switchOff()
})
