/*
 * Plays the photo functions of the product form against an AI provider and servers started for
 * this test. The servers are given the provider's settings, so what the page asks goes through
 * them to it. The test steers the replies by changing ai.behaviour between presses, and each
 * change lasts until it is overwritten. It goes from the key through background, reading and
 * saving to an answer that comes too late, each part using what the one before left behind.
 */
import type { Page } from '@playwright/test'
import { PAINTED, startAiProviders } from '../outside/aiProviders'
import { looksRight } from './support/look'
import { startOwnServers } from './support/ownServers'
import { openShop } from './support/shop'
import { test as base, expect } from './support/test'

const KEY = 'AIza-of-the-branch-0123456789'

const test = base.extend<{
  ai: Awaited<ReturnType<typeof startAiProviders>>
  servers: Awaited<ReturnType<typeof startOwnServers>>
}>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads from this pattern that nothing else is needed.
  ai: async ({}, use) => {
    const ai = await startAiProviders([KEY])
    await use(ai)
    ai.close()
  },
  servers: [
    async ({ ai }, use) => {
      // Playwright takes fixtures down in reverse order, so the servers stop before the provider
      // they depend on is closed. Their start has a time limit of its own, apart from the test's.
      const servers = await startOwnServers('own', ai.settings)
      await use(servers)
      await servers.stop()
    },
    { timeout: 120_000 },
  ],
})

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

async function choose(page: Page, opener: string, files: Record<string, Buffer>) {
  // The wait for the chooser has to begin before the click, or its event could pass unheard. Every
  // file is declared a PNG whatever it holds, so a refusal must come from its content or its size.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, opener).click()])
  await chooser.setFiles(
    Object.entries(files).map(([name, buffer]) => ({ name, buffer, mimeType: 'image/png' })),
  )
}

test('an owner enters a key, has a package read into the form, and keeps its photo without background', async ({
  ai,
  servers,
  newDevice,
}) => {
  test.setTimeout(240_000)
  const office = await newDevice('till', {
    port: servers.ports[0],
    camera: [{ code: 'qrcode', text: 'tea' }],
  })
  const { page } = office
  const itemName = page.getByRole('combobox', { name: 'Item Name' })
  const extract = () => button(page, 'Extract Data from Photos').click()
  const photo = Buffer.from(PAINTED, 'base64')
  await openShop(office)
  await button(page, 'Open Products').click()
  await page.getByRole('button', { name: 'Add Product' }).first().click()

  await button(page, 'AI photo extraction').click()
  await choose(page, 'Select from Files (0/3)', { 'a.png': Buffer.from('<svg/>') })
  await expect(page.getByText('Please select image files only')).toBeVisible()
  // A low-end device waits to be asked.
  if (await button(page, 'Start Camera').isVisible()) await button(page, 'Start Camera').click()
  // The camera may not be ready yet, so the press is repeated until a preview shows. Once a photo
  // is taken the button no longer reads (0); the failed click is then swallowed and the preview
  // decides.
  await expect(async () => {
    await button(page, 'Capture (0)')
      .click({ timeout: 2000 })
      .catch(() => {})
    await expect(page.getByRole('img', { name: 'Preview 1' })).toBeVisible({ timeout: 3000 })
  }).toPass()
  await extract()
  await expect(page.getByText('Gemini API key is required. Set it in')).toBeVisible()
  await looksRight(page, 'ai-panel')

  await button(page, 'AI Bot Settings').click()
  await button(page, 'Save AI Settings').click()
  await expect(page.getByText('Gemini API key is required when using Gemini bot.')).toBeVisible()
  await page.getByLabel('Gemini API Key').fill(` ${KEY} `)
  await looksRight(page, 'ai-settings')
  await button(page, 'Save AI Settings').click()
  await expect(button(page, 'Save AI Settings')).toBeHidden()
  // The key was typed with a blank on either side. The bare key is sought, so a copy with or
  // without the blanks would be found.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(KEY)

  await button(page, 'Remove background (Gemini)').click()
  await expect(page.getByText('Tokens: 1500 · Cost: Rs. 3.28')).toBeVisible()
  await looksRight(page, 'ai-background')
  await button(page, 'Use this image').click()

  // A failed reading keeps its photos.
  ai.behaviour.fails = { status: 500, body: '' }
  await extract()
  await expect(page.getByText('AI Extraction Error: Gemini could not do this')).toBeVisible()
  ai.behaviour.fails = null
  ai.behaviour.says = '{"product_name":"Green Tea","selling_price":"Rs. 1,250.00","expiry_date":"2031-05-01"}'
  await button(page, 'AI photo extraction').click()
  // The photo from the background step is still there after the failure, so the second attempt
  // needs no new choice.
  await expect(page.getByText('product-no-bg.png')).toBeVisible()
  await extract()
  await expect(page.getByText('AI Extraction Complete')).toBeVisible()
  await expect(page.getByLabel('Stock quantity')).toBeFocused()
  await expect(itemName).toHaveValue('Green Tea')
  // The reply says "Rs. 1,250.00"; currency, comma and empty cents must go before it can stand in
  // the field as 1250.
  await expect(page.getByLabel('Sale Price', { exact: true }).first()).toHaveValue('1250')
  await looksRight(page, 'ai-filled')

  await office.goOffline()
  await button(page, 'Remove background').click()
  await expect(page.getByText('The server cannot be reached.')).toBeVisible()
  await office.goOnline()
  await button(page, 'Remove background').click()
  await expect(page.getByText('Product Images (1 image)')).toBeVisible()
  await choose(page, 'Gallery', { 'back.png': photo, 'page.png': Buffer.from('<html>') })
  await expect(page.getByText('This file is not a photo.')).toBeVisible()
  // Buffer.concat fills up with zeros to 6,000,000 bytes. The file still begins as the same photo
  // that was just accepted, so only its size can be the reason for the refusal.
  await choose(page, 'Gallery', { 'huge.png': Buffer.concat([photo], 6_000_000) })
  await expect(page.getByText('larger than 5 MB')).toBeVisible()
  await page.getByText('New Images (will upload when online)').scrollIntoViewIfNeeded()
  await looksRight(page, 'photos')
  await page.getByRole('combobox', { name: 'category' }).fill('Drinks')
  await page.getByLabel('Stock quantity').fill('3')
  await button(page, 'Save').click()
  const storedPhotos = () => servers.query(`select data->'product_images' as list from products`)
  const path = expect.stringMatching(/^\/pos\/upload\/products\//)
  // Two paths: the photo without background and back.png. The refused page.png and huge.png must
  // leave nothing behind.
  await expect.poll(storedPhotos, { timeout: 30_000 }).toMatchObject([{ list: [path, path] }])

  // What is read too late does not fill the next product.
  let answer = () => {}
  // The provider holds its reply until answer() is called, so the reset is sure to fall between
  // question and reply.
  ai.behaviour.waits = new Promise<void>(resolve => {
    answer = resolve
  })
  await button(page, 'AI photo extraction').click()
  await choose(page, 'Select from Files (0/3)', { 'front.png': photo })
  await extract()
  await button(page, 'Reset product form').click()
  // Listening starts before the reply is let go, and the typing waits until its body has come in.
  // The provider still says "Green Tea", so a late filling would show in the name.
  const answered = page.waitForResponse(/extract-product-data/)
  answer()
  await (await answered).finished()
  await itemName.pressSequentially('Soap')
  await expect(itemName).toHaveValue('Soap')
  await expect(page.getByRole('checkbox', { name: 'Product Image' })).not.toBeChecked()
})
