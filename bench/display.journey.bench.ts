/*
 * Measures two things about a customer display paired with a till: how long a scan takes to show
 * in both windows, and how the display's memory stands after many bills. The scans run first on
 * the till alone and then with the display beside it, so the two till times can be compared. After
 * that the till sends bills straight through the cart sender, without scanning, and the display's
 * heap and DOM counts are read at two points.
 */
import { setTimeout } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import { test } from 'vitest'
import { addDisplayMedia, cartSender, pairDisplay } from '../e2e/support/display'
import { openShop } from '../e2e/support/shop'
import { expect } from '../e2e/support/test'
import { openTill, registerOf, stockProduct } from '../e2e/support/till'
import { startDevice, useOwnServer } from './journeys/ownServer'

const SCANS = 20
const BILLS = 2_000
const BARCODE = '4790000000017'

/** Notes when each new text of the element was drawn. Both windows read the clock of one machine. */
const noteChanges = (page: Page, selector: string) =>
  page.evaluateHandle(selector => {
    const times: number[] = []
    const read = () => document.querySelector(selector)?.textContent
    let text = read()
    // Changes anywhere under the body arrive here, so the text is compared first. The time is
    // taken in a timer set from the next animation frame, so that it covers drawing and not just
    // the change in the DOM.
    new MutationObserver(() => {
      if (read() === text) return
      text = read()
      requestAnimationFrame(() => window.setTimeout(() => times.push(Date.now())))
    }).observe(document.body, { subtree: true, childList: true, characterData: true })
    return times
  }, selector)

/** Gives the middle time from a scan's Enter until each of the elements had changed, in ms. */
async function scan(till: Page, watched: [Page, string][]): Promise<number[]> {
  const changes = await Promise.all(watched.map(([page, selector]) => noteChanges(page, selector)))
  // Listens in the capture phase, so the clock starts before handlers further down the page work
  // on the Enter.
  const entered = await till.evaluateHandle(() => {
    const times: number[] = []
    addEventListener('keydown', ({ key }) => key === 'Enter' && times.push(Date.now()), true)
    return times
  })
  for (let count = 0; count < SCANS; count++) {
    await till.keyboard.type(`${BARCODE}\n`)
    // Lets both windows settle. A change drawn late would otherwise be taken for the answer to the
    // next scan.
    await setTimeout(500)
  }
  // The arrays live in the pages and keep growing, so they are copied out only after the last
  // scan.
  const starts = await entered.jsonValue()
  return (await Promise.all(changes.map(times => times.jsonValue()))).map(times => {
    // Pairs a scan with the first change after it: starts 1000 and 1500 with changes 1040 and 1620
    // give 40 and 120. Without a later change the wait is NaN.
    const waits = starts.map(start => (times.find(time => time > start) ?? Number.NaN) - start)
    return waits.sort((a, b) => a - b)[SCANS / 2] ?? Number.NaN
  })
}

async function memoryOf(page: Page): Promise<string> {
  const session = await page.context().newCDPSession(page)
  // Garbage is dropped first, so the heap size counts what is still held.
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  const { nodes, jsEventListeners } = await session.send('Memory.getDOMCounters')
  return `${(usedSize / 1e6).toFixed(1)} MB, ${nodes} nodes, ${jsEventListeners} listeners`
}

test('the customer display, at a scan and after a long day', { timeout: 600_000 }, async () => {
  await useOwnServer()
  const [device, { page: display }] = [await startDevice(), await startDevice()]
  const till = device.page
  await openShop(device)
  await stockProduct(till, 'Soap', 500, { barcode: BARCODE })
  await registerOf(till).open(1000)
  await openTill(till)
  await setTimeout(2000)

  const [alone] = await scan(till, [[till, '.till-row']])
  await till.getByRole('button', { name: /^Cash/ }).click()
  await openTill(till)
  await pairDisplay(till, display)
  const [beside, shown] = await scan(till, [
    [till, '.till-row'],
    [display, '.display-totals'],
  ])
  console.log(
    `a scan is on the display after ${shown} ms, 100 of which wait for the next one; ` +
      `on the till after ${beside} ms (without a display: ${alone} ms)`,
  )

  for (const type of ['image', 'video', 'image'] as const) await addDisplayMedia(till, type)
  const send = await cartSender(till)
  async function serve(from: number, to: number) {
    for (let total = from; total < to; total++) {
      const items = [1, 2, 3].map(line => ({
        name: `Item ${total}.${line}`,
        unit_price: 10,
        discount_amount: 1,
      }))
      const bill = { items, total, bill_id: `bill ${total}`, customer_name: `Customer ${total}` }
      await send(bill)
      // The bill is completed only once its first item is on the display, so none is skipped
      // undrawn.
      await display.waitForFunction(name => document.body.textContent?.includes(name), `Item ${total}.1`)
      await send({ ...bill, completed: true }, { bill_id: bill.bill_id })
    }
    await expect(display.getByRole('dialog')).toBeVisible()
    await setTimeout(4000)
    return memoryOf(display)
  }
  // The end is exclusive: 1 to 301 is 300 bills. This first reading is the base for the one after
  // 2,000 more.
  const warm = await serve(1, 301)
  console.log(
    `the display with a slideshow: ${warm} after 300 bills; ${await serve(301, 301 + BILLS)} after ${BILLS} more`,
  )
})
