/*
 * Drives an outside AI app from consent to a saved product photo, with the shop opened on one
 * device and the owner's browser on another. The app supplies the address where consent starts,
 * and the address the browser ends on goes back to it through `finish`. Its tool calls then create
 * the product and the upload link, which the browser opens to send the photo.
 */
import { CALLBACK, startAiApp } from '../outside/aiApp'
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, test } from './support/test'

test('an owner signs in, allows an AI app, and uploads the photo that it asks for', async ({ newDevice }) => {
  test.setTimeout(180_000)
  const shop = await openShop(await newDevice())
  const { page } = await newDevice()
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const app = await startAiApp(`http://localhost:${process.env.E2E_SERVER_PORT}`)
  // The test answers the callback address itself, so nothing has to listen there; the route must
  // be in place before consent redirects to it.
  await page.route(`${CALLBACK}*`, route => route.fulfill({ body: 'Connected' }))

  await page.goto(app.kept.sendsTo)
  await expect(page.getByText('Sign in to connect an AI app')).toBeVisible()
  await page.getByLabel('Username or Email').fill(shop.username)
  await page.getByLabel('Password', { exact: true }).fill(shop.password)
  await button('Sign in').click()
  await expect(page.getByText('Shop Assistant is requesting access to the catalog')).toBeVisible()
  await expect(button('Allow catalog changes')).toBeVisible()
  await page.getByText('Allow data analysis').click()
  await looksRight(page, 'ai-consent')
  await button('Allow and connect').click()
  await page.waitForURL(`${CALLBACK}*`)
  await app.finish(page.url())

  const tea = await app.use('add_product', {
    product_name: 'Tea',
    selling_price: 90,
    request_key: 'first-tea',
  })
  expect(await app.use('read_records', { kind: 'products' })).toMatchObject([{ product_name: 'Tea' }])
  await page.goto((await app.use('create_photo_upload_link', { product_id: tea.id })).upload_url)
  await expect(page.getByText('Tea (1)')).toBeVisible()
  const choose = (buffer: Buffer) =>
    page.getByLabel('Choose a JPEG').setInputFiles({ name: 'tea.png', mimeType: 'image/png', buffer })
  // One byte over 6,000,000, so the size check refuses it. The refusal does not use up the link,
  // as the next photo goes through the same page.
  await choose(Buffer.alloc(6_000_001))
  await button('Save photo').click()
  await expect(page.getByText('Choose a photo under 6 MB.')).toBeVisible()
  await looksRight(page, 'ai-photo')
  await choose(await page.screenshot())
  await button('Save photo').click()
  const saved = await page.getByRole('link', { name: 'View saved photo' }).getAttribute('href')
  expect(await app.use('search_products')).toMatchObject([{ product_images: [saved] }])

  // Once a photo is saved, the link that worked a moment ago is refused.
  await page.reload()
  await expect(page.getByText('This upload link is invalid.')).toBeVisible()
})
