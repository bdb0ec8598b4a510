import type { Page } from '@playwright/test'
import { PAINTED } from '../outside/aiProviders'
import { startMetaService } from '../outside/metaService'
import { looksRight } from './support/look'
import { startOwnServers } from './support/ownServers'
import { openShop } from './support/shop'
import { test as base, expect } from './support/test'
import { addProduct } from './support/till'

/**
 * port asks for meta, so Playwright starts the service first and closes it last. What follows use
 * in each fixture is its clean-up after the test.
 */
const test = base.extend<{ meta: Awaited<ReturnType<typeof startMetaService>>; port: number }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads from this pattern that nothing else is needed.
  meta: async ({}, use) => {
    const meta = await startMetaService()
    await use(meta)
    meta.close()
  },
  port: [
    async ({ meta }, use) => {
      // The start of the servers has a timeout of 120 seconds of its own, so a slow start does not
      // use up the test's time.
      const servers = await startOwnServers('own', meta.settings)
      await use(servers.ports[0] ?? 0)
      await servers.stop()
    },
    { timeout: 120_000 },
  ],
})

/**
 * button gives a locator to click or to assert on, while tab already performs the click and gives
 * its promise.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const tab = (page: Page, name: string) => page.getByRole('tab', { name }).click()

test('an owner links his accounts, sends a product, answers a customer and bills her cart', async ({
  meta,
  port,
  newDevice,
}) => {
  test.setTimeout(300_000)
  const office = await newDevice('till', { port })
  const { page } = office
  // This covers actions such as click and fill, but not expect, which is why the slow assertions
  // carry their own timeout.
  page.setDefaultTimeout(60_000)
  await openShop(office)
  await addProduct(page, 'Sandalwood soap', 10, { selling_price: 1250.5 })

  await button(page, 'Open Meta shop').click()
  await button(page, 'Sign in with Facebook').click()
  await expect(page.getByText('Facebook sign-in worked.')).toBeVisible({ timeout: 60_000 })
  await expect(page).not.toHaveURL(/assets/)
  await looksRight(page, 'meta-accounts')
  await button(page, 'Save this shop’s accounts').click()
  await button(page, 'Add').click()
  await expect(page.getByText('Add a product photo before sending it')).toBeVisible()

  await button(page, 'Back to dashboard').click()
  await button(page, 'Open Products').click()
  await button(page, 'Post to Facebook').click()
  const sheet = page.getByRole('dialog')
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, 'Add photos').click()])
  await chooser.setFiles({ name: 'soap.png', mimeType: 'image/png', buffer: Buffer.from(PAINTED, 'base64') })
  await expect(button(page, 'Photo 1')).toBeVisible()
  await sheet.getByLabel('Description').fill('Mild and fragrant')
  // The service refuses the photo with these words until fails is null again. The sheet has to
  // stay open with its text: the second attempt types nothing, yet its caption contains the
  // description.
  meta.behaviour.fails = { at: /photos/, words: 'The Page is not published' }
  await sheet.getByRole('button', { name: 'Post to Facebook' }).click()
  await expect(sheet.getByRole('alert')).toContainText('The Page is not published')
  await looksRight(page, 'meta-sheet')
  meta.behaviour.fails = null
  await sheet.getByRole('button', { name: 'Post to Facebook' }).click()
  await expect(page.getByTitle('Posted on Facebook.')).toBeVisible()
  // One post is expected although the button was used twice, and 1250.5 is written out as Rs.
  // 1,250.50.
  expect(meta.postedTo('photos')).toMatchObject([
    { caption: 'Sandalwood soap\n\nRs. 1,250.50\n\nMild and fragrant' },
  ])
  await expect(sheet).toBeHidden()
  await button(page, 'WhatsApp catalog').click()
  await button(page, 'Add to catalog').click()
  await expect(sheet).toBeHidden()
  await expect(page.getByTitle('In the WhatsApp catalog.')).toBeVisible()

  // The key is read from the service's catalog, so it exists only after the product was added
  // there.
  const product_items = [{ product_retailer_id: [...meta.items.keys()][0], quantity: 2 }]
  const question = meta.delivery('94771234567', 'Kumari', 'Do you deliver?')
  const cart = meta.delivery('94771234567', 'Kumari', { type: 'order', order: { product_items } })
  // The question is delivered twice, as a webhook may repeat itself, and must count once: four
  // deliveries give 3 unread messages. The last sender has no name and is therefore listed under
  // the number.
  for (const delivery of [question, question, cart, meta.delivery('94770000000', '', 'Hello')])
    await fetch(`http://127.0.0.1:${port}/api/v1/meta/webhook`, { method: 'POST', ...delivery })
  await expect(button(page, /^WhatsApp chats/)).toContainText('3', { timeout: 60_000 })
  await looksRight(page, 'meta-cards')
  await button(page, /^WhatsApp chats/).click()
  const reply = page.getByPlaceholder('Reply to the customer')
  await button(page, /^Kumari/).click()
  // A draft belongs to its chat. It must not show up in the other customer's reply field, and it
  // must still be there on return, because Send is pressed without typing again. The spaces around
  // it are dropped before sending.
  await reply.fill(' Yes, today. ')
  await button(page, 'Back').click()
  await button(page, /^94770000000/).click()
  await expect(reply).toHaveValue('')
  await button(page, 'Back').click()
  await button(page, /^Kumari/).click()
  await button(page, 'Send').click()
  await expect(page.getByRole('log').getByRole('paragraph')).toHaveText([
    /^Do you deliver/,
    /^Order #1/,
    /^Yes, today/,
  ])
  expect(meta.postedTo('messages')).toMatchObject([{ to: '94771234567', text: { body: 'Yes, today.' } }])
  await looksRight(page, 'meta-chat')
  await sheet.getByRole('button', { name: 'Close' }).click()

  await button(page, 'Back to dashboard').click()
  await button(page, 'Open Meta shop').click()
  await tab(page, 'Orders')
  // Two clicks in quick succession must still end in a confirmed order with a bill, ready for its
  // next step.
  await button(page, 'Confirm order').dblclick()
  await expect(page.getByText(/Order #1 confirmed\. Bill .+ was created/)).toBeVisible()
  await expect(button(page, 'Mark completed')).toBeVisible()
  await looksRight(page, 'meta-orders')

  // A linked shop can sign in anew, too.
  await tab(page, 'Settings')
  await button(page, 'Change Facebook login').click()
  await button(page, 'Save this shop’s accounts').click()
  // The product is still known as added after the new sign-in, so linking again does not lose what
  // was in the catalog.
  await expect(button(page, 'Added')).toBeVisible()
  await button(page, 'Send products to WhatsApp').click()
  await expect(page.getByText('Sent 1 products to WhatsApp. Catalog is attached')).toBeVisible()
})
