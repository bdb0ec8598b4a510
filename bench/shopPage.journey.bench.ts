/*
 * Measures the first page of an online shop on a phone: the gzipped size of its scripts and how
 * far its layout shifts. A shop with 100 products is visited with its plain home and then with a
 * published design, on a newly started device each time, and the figures are printed.
 */
import { gzipSync } from 'node:zlib'
import { test } from 'vitest'
import { buildTemplateDesign } from '../common/shop/design/templates'
import { openOnlineShop, servePictures } from '../e2e/support/onlineShop'
import { OtherDevice } from '../e2e/support/otherDevice'
import { openShop } from '../e2e/support/shop'
import { startDevice, useOwnServer } from './journeys/ownServer'

/** How far things have moved on the page since it was opened, as browsers reckon it: 0 is not at all. */
const layoutShift = () =>
  new Promise<number>(resolve => {
    // The callback stays empty because takeRecords hands over the buffered entries at once. Shifts
    // of 0.02 and 0.01 add up to 0.03.
    const observer = new PerformanceObserver(() => {})
    observer.observe({ type: 'layout-shift', buffered: true })
    resolve(observer.takeRecords().reduce((sum, entry) => sum + Reflect.get(entry, 'value'), 0))
  })

test("the online shop's first page on a phone", { timeout: 300_000 }, async () => {
  await useOwnServer()
  const office = await OtherDevice.signIn(await openShop(await startDevice()))
  const products = Array.from({ length: 100 }, (_, index) => ({ product_name: `Ceylon tea ${index}` }))
  const { path } = await openOnlineShop(office, products)

  for (const home of ['plain', 'designed']) {
    // The plain home has to be measured first, since nothing here takes the published design back.
    if (home === 'designed') {
      const design = buildTemplateDesign('studio')
      await office.manageShop('design', { design, action: 'publish', expected_revision: 0 })
    }
    const { page } = await startDevice('phone')
    const scripts: Promise<Buffer>[] = []
    // Listening starts before the page is opened, so that its first scripts are counted too.
    page.on('response', answer => answer.url().endsWith('.js') && scripts.push(answer.body()))
    await servePictures(page, 400)
    await page.goto(path, { waitUntil: 'networkidle' })
    await page.getByText('Ceylon tea').first().scrollIntoViewIfNeeded()
    // A natural width above 0 means that a picture has loaded, so the shift is read after at least
    // one has arrived.
    await page.waitForFunction(() => [...document.images].some(image => image.naturalWidth > 0))
    const bytes = (await Promise.all(scripts)).reduce((sum, script) => sum + gzipSync(script).length, 0)
    const shift = await page.evaluate(layoutShift)
    console.log(
      `An online shop's ${home} home: ${(bytes / 1000).toFixed(1)} KB of gzipped script in ${scripts.length} files, layout shift ${shift.toFixed(4)}`,
    )
  }
})
