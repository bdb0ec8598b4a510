/*
 * Measures how smoothly an element of a label follows the pointer, on a page with few labels and
 * on one with many. The moves are sent from inside the page, one a frame, so the traffic between
 * test and browser does not disturb the timing. The same loop runs once before a template is open,
 * to show what the frames are like without a drag.
 */
import type { Page } from '@playwright/test'
import { test } from 'vitest'
import { labelElement, middleOf, openLabelTemplates } from '../e2e/support/labelDesigner'
import { openShop } from '../e2e/support/shop'
import { startDevice, useOwnServer } from './journeys/ownServer'

const FRAMES = 180

/** Moves the pressed pointer once in every frame, and says how the frames came and in how many the element followed. */
function followDrag(page: Page, from: { x: number; y: number }): Promise<string> {
  return page.evaluate(
    async ({ x, y, frames }) => {
      // Is null in the run without a drag: nothing is moved then, and only the frames are timed.
      const dragged = document.querySelector<HTMLElement>('[data-el-type="barcode"]')
      const gaps: number[] = []
      let [last, followed] = [await new Promise(requestAnimationFrame), 0]
      for (let frame = 0; frame < frames; frame++) {
        const before = dragged?.style.top
        // The pointer goes from 5 to 24 pixels below the start and jumps back, so its place
        // differs in each frame and the element has something to follow.
        const move = { bubbles: true, pointerId: 1, clientX: x, clientY: y + 5 + (frame % 20) }
        dragged?.dispatchEvent(new PointerEvent('pointermove', move))
        const now = await new Promise(requestAnimationFrame)
        gaps.push(now - last)
        last = now
        if (dragged?.style.top !== before) followed++
      }
      const middle = gaps.toSorted((a, b) => a - b)[frames >> 1]?.toFixed(1)
      // At 60 frames a second one takes about 16.7 ms, so a gap above 25 ms means that one was
      // missed.
      const late = gaps.filter(gap => gap > 25).length
      return `a frame every ${middle} ms, ${late} of ${frames} late${dragged ? `, followed in ${followed}` : ''}`
    },
    { ...from, frames: FRAMES },
  )
}

test('dragging an element of a label', { timeout: 300_000 }, async () => {
  await useOwnServer()
  const device = await startDevice()
  const { page } = device
  await openShop(device)
  await openLabelTemplates(page)
  const bare = await followDrag(page, { x: 0, y: 0 })
  await page.getByRole('button', { name: 'New Template' }).click()
  await page.getByLabel('Auto', { exact: true }).uncheck()
  for (const name of ['QR Code', 'Text Box', 'Expiry Date'])
    await page.getByRole('button', { name, exact: true }).first().click()
  for (const rows of [1, 10]) {
    await page.getByLabel('Rows / Page').fill(`${rows}`)
    await labelElement(page, 'barcode').scrollIntoViewIfNeeded()
    const from = await middleOf(labelElement(page, 'barcode'))
    await page.mouse.move(from.x, from.y)
    await page.mouse.down()
    console.log(`A drag on a page of ${3 * rows} labels: ${await followDrag(page, from)} (no drag: ${bare})`)
    await page.mouse.up()
    // Takes the drag back before the next round.
    await page.keyboard.press('Control+z')
  }
})
