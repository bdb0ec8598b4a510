/*
 * Checks that the application starts, that a failed start is explained, and that the sign-in
 * screen stays small. The first test also proves the network tools of the test device, cutting and
 * losing answers, on which other tests rely.
 */
import { expect, test } from './support/test'

test('the application opens, and its device can lose the network and single answers', async ({
  newDevice,
}) => {
  const till = await newDevice()
  await till.page.goto('/')
  await expect(till.page).toHaveURL(/\/app\/$/)
  await expect(till.page).toHaveTitle(/Tavro/)

  // The application has requests of its own; this page has none.
  await till.page.goto('/api/v1/health')

  // The entry is handed over as an argument because the function runs inside the page and cannot
  // see variables out here.
  const log = (request_id: string) =>
    till.page.evaluate(
      async entry => {
        const headers = { 'content-type': 'application/json' }
        return (await fetch('/api/v1/logs/', { method: 'POST', headers, body: JSON.stringify(entry) })).status
      },
      { level: 'INFO', message: 'opened', request_id },
    )

  till.network.cut()
  await expect(log('cut')).rejects.toThrow('Failed to fetch')
  till.network.restore()
  expect(await log('restored')).toBe(200)
  // To the page this looks the same as a cut network, but it affects one request only: the next
  // one is answered with 200.
  till.network.loseNextAnswer()
  await expect(log('lost')).rejects.toThrow('Failed to fetch')
  expect(await log('heard')).toBe(200)
})

test('a start whose first file does not arrive says so, and the next one opens', async ({ newDevice }) => {
  const { page } = await newDevice('till', { isNew: true })
  // Only the first load fails, so Reload succeeds. The message cannot depend on the script that
  // did not arrive.
  await page.route(/assets\/index-.*\.js/, route => route.abort(), { times: 1 })
  await page.goto('/app/')
  await expect(page.getByRole('alert')).toContainText('Could not load the app.')
  await page.getByRole('button', { name: 'Reload' }).click()
  await expect(page.getByLabel('Username or Email')).toBeVisible()

  await page.goto('/app/store/')
  await expect(page.getByText('Store not found')).toBeVisible()
})

test('the sign-in screen needs at most 150 KB of JavaScript', async ({ newDevice }) => {
  const { page } = await newDevice('till', { isNew: true })
  await page.goto('/app/')
  await expect(page.getByLabel('Username or Email')).toBeVisible()
  // Waiting for the field comes first, so that the scripts it needs are counted. encodedBodySize
  // is the size before decompression, without headers.
  const sizes = await page.evaluate(() =>
    performance
      .getEntriesByType('resource')
      .filter((entry): entry is PerformanceResourceTiming => entry.name.endsWith('.js'))
      .map(entry => entry.encodedBodySize),
  )
  expect(sizes.reduce((sum, size) => sum + size, 0)).toBeLessThan(150_000)
})
