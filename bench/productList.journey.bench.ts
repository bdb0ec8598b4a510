/*
 * Measures in a browser how a products page with 50,000 products behaves: the first visit after a
 * reload, typing into its search, coming back to it, and an open name group. A second signed-in
 * device pushes the catalogue, and nothing is timed until the page shows the last product pushed.
 * One page then goes through the steps in order, and each builds on the one before: the return
 * visits expect the words left by the typing and the scroll position set after it. The times are
 * printed and have no limits; the assertions only guard the state between steps.
 */
import { setTimeout } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import { test } from 'vitest'
import { OtherDevice } from '../e2e/support/otherDevice'
import { openShop } from '../e2e/support/shop'
import { expect } from '../e2e/support/test'
import { startDevice, useOwnServer } from './journeys/ownServer'

const PRODUCTS = 50_000
/**
 * Numbers 0 to 4,999 share the name School shirt, so grouping by name makes one group of 5,000
 * records, which the last step opens.
 */
const OF_ONE_NAME = 5_000
const CARD = '[data-product-id]'
const PATIENCE = { timeout: 400_000 }

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
/**
 * Sorts a copy and takes the upper middle: of four times the third. An empty list gives 0.
 */
const middle = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1] ?? 0
const inWords = (times: number[]) =>
  `${middle(times).toFixed(0)} ms, at most ${Math.max(...times).toFixed(0)} ms`

async function fillShop(office: OtherDevice): Promise<void> {
  const names = ['Samba rice', 'Coconut oil', 'USB cable', 'Ceylon tea', 'Soap']
  // A hundred pushes of 500. Number 12345 becomes Samba rice 12345 with the barcode 4790000012345,
  // which is typed as a search later. Only the last push, from 49,500 on, brings stock.
  for (let start = 0; start < PRODUCTS; start += 500) {
    const numbers = Array.from({ length: 500 }, (_, index) => start + index)
    await office.push(
      numbers.map(number => ({
        entity: 'product',
        action: 'create',
        local_id: crypto.randomUUID(),
        data: {
          product_name: number < OF_ONE_NAME ? 'School shirt' : `${names[number % names.length]} ${number}`,
          barcode: `479${String(number).padStart(10, '0')}`,
          selling_price: number < OF_ONE_NAME ? 900 : 150 + ((number * 37) % 1900),
          average_cost: 100,
          initial_stock: start + 500 < PRODUCTS ? 0 : 10,
        },
      })),
    )
  }
}

/** Presses the tile and gives the time until the first cards are drawn, in ms. */
function visit(page: Page): Promise<number> {
  return button(page, 'Open Products').evaluate(async (tile: HTMLElement, card) => {
    const start = performance.now()
    tile.click()
    do await new Promise(requestAnimationFrame)
    while (!document.querySelector(card))
    // It begins once the frame is drawn. An ordinary task would also wait for all work that goes on in slices.
    await scheduler.postTask(() => {}, { priority: 'user-blocking' })
    return performance.now() - start
  }, CARD)
}

/** Gives for each key the time until it was drawn. The pauses let searches begin, so that keys fall into their work. */
async function type(page: Page, slowness: number): Promise<number[]> {
  await page.evaluate(() => {
    const times: number[] = []
    Object.assign(window, { times })
    // Assigning the property replaces the handler of an earlier run, so a second call fills only
    // its own new list. The timeStamp is on the same clock as performance.now(), so the wait of a
    // key in the queue counts too.
    window.onkeydown = ({ timeStamp }) => {
      const note = () => times.push(performance.now() - timeStamp)
      requestAnimationFrame(() => scheduler.postTask(note, { priority: 'user-blocking' }))
    }
  })
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: slowness })
  for (const words of ['ceylon tea 12', '4790000012345', 'coconut oil']) {
    await page.locator('input').first().fill('')
    for (const [at, key] of [...words].entries()) {
      // Not awaited, so that a busy page cannot slow the typing down. The empty catch keeps a
      // failed send from becoming an unhandled rejection.
      session.send('Input.dispatchKeyEvent', { type: 'keyDown', key, text: key }).catch(() => {})
      // The pauses run 260, 120, 280, 120, 300 ms and so on.
      await setTimeout(at % 2 ? 120 : 260 + at * 10)
    }
    // Late keys are noted before the field is emptied or the times are read. A slowed processor
    // gets longer: 2 s at a slowness of 4.
    await setTimeout(500 * slowness)
  }
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  return page.evaluate((): number[] => Reflect.get(window, 'times'))
}

test('the list of a large catalogue', { timeout: 900_000 }, async () => {
  await useOwnServer()
  const device = await startDevice()
  const { page } = device
  await fillShop(await OtherDevice.signIn(await openShop(device)))
  await button(page, 'Open Products').click()
  await expect(page.locator(CARD).first()).toContainText(`Soap ${PRODUCTS - 1}`, PATIENCE)
  await page.reload()
  await setTimeout(5_000)
  const begun = performance.now()
  const first = await visit(page)
  await button(page, 'Load more products').waitFor(PATIENCE)
  const whole = performance.now() - begun
  console.log(
    `${PRODUCTS} products after a start: the first cards in ${first.toFixed(0)} ms, all in ${whole.toFixed(0)} ms`,
  )

  const bare = await page.context().newPage()
  await bare.setContent('<input>')
  for (const slowness of [1, 4]) {
    // A page in the background may get no animation frames, and without them no key would be
    // noted.
    await bare.bringToFront()
    const theirs = await type(bare, slowness)
    await page.bringToFront()
    const ours = await type(page, slowness)
    console.log(
      `A typed letter, processor slowed ${slowness} ×: ${inWords(ours)} (a bare field: ${inWords(theirs)})`,
    )
  }

  await button(page, 'Load more products').scrollIntoViewIfNeeded()
  await page.locator(CARD).nth(70).scrollIntoViewIfNeeded()
  await setTimeout(500)
  const asLeft = async () => [
    await page.getByRole('searchbox').inputValue(),
    await page.evaluate(() => scrollY),
  ]
  // The search still holds "coconut oil", the last words typed, and every return must bring back
  // both this and the scroll position.
  const left = await asLeft()
  const passed = await page.locator(CARD).count()
  const visits: number[] = []
  for (let round = 0; round < 5; round++) {
    await button(page, 'Back to dashboard').click()
    await setTimeout(1_000)
    visits.push(await visit(page))
    await setTimeout(500)
    expect(await asLeft()).toEqual(left)
  }
  console.log(`A further visit, to ${passed} cards, search and place kept: ${inWords(visits)}`)

  await page.getByRole('searchbox').fill('school shirt')
  await button(page, 'Group by item name').click()
  // The ungrouped cards must be gone first, or the wait for a card below could be met by one of
  // them instead of one from the opened group.
  await expect(page.locator(CARD)).toHaveCount(0)
  await page
    .getByRole('button', { name: /^School shirt/ })
    .first()
    .click()
  await page.locator(CARD).first().waitFor()
  console.log(
    `An open name group of ${OF_ONE_NAME} records: ${await page.locator('main *').count()} elements`,
  )
})
