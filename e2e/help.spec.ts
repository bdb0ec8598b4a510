/*
 * Opens the help while online, then searches it and opens a guide with the network off, and at
 * last follows the guide to the page it describes.
 */
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, test } from './support/test'

test('help is searched without a network, and a guide leads to its page', async ({ newDevice }) => {
  const office = await newDevice()
  const { page } = office
  const search = page.getByLabel('Search topics')
  // Locators look afresh at each use, so this one gives whatever sections the current search
  // leaves.
  const sections = page.getByRole('main').getByRole('heading', { level: 3 }).getByRole('button')
  await openShop(office)
  await page.getByRole('button', { name: 'Open Help' }).click()
  await expect(page.getByRole('heading', { name: 'Add / edit product' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Upload video' })).toHaveCount(0)
  await looksRight(page, 'help')

  await office.goOffline()
  await search.fill('spaceship')
  await expect(page.getByText('No topics match “spaceship”.')).toBeVisible()
  await search.fill('fragile')
  // A list of one pattern demands exactly one section, which also lets the click below find a
  // single button.
  await expect(sections).toHaveText([/Address Printing/])
  await sections.click()
  await page.getByRole('button', { name: 'Open Interactive Guide' }).click()
  await page.getByRole('tab', { name: /Layouts|Cells/ }).click()
  // The network returns before the guide leads away, so only the search and the guide itself are
  // shown to work offline.
  await office.goOnline()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /Open Address Printing/ })
    .click()
  await expect(page.getByRole('heading', { name: 'Address Printing', level: 1 })).toBeVisible()
})
