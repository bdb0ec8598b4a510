/*
 * Opens the label designer by keyboard and moves things in it with real pointer input, so that the
 * page's own handlers respond. `drag` starts at the point that `middleOf` measures, in pixels of
 * the viewport, and goes on by mouse or by finger.
 */
import type { Locator, Page } from '@playwright/test'

/** From the home page to the list of label templates. */
export async function openLabelTemplates(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Open Barcode Printing', exact: true }).press('Enter')
  await page.getByRole('button', { name: 'Open barcode label designer' }).press('Enter')
}

export const labelElement = (page: Page, type: string) => page.locator(`[data-el-type="${type}"]`)

export async function middleOf(target: Locator): Promise<{ x: number; y: number }> {
  await target.waitFor()
  return target.evaluate(element => {
    const { x, y, width, height } = element.getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2 }
  })
}

/** Drags from the middle of something by so many pixels. */
export async function drag(target: Locator, by: 'mouse' | 'finger', dx: number, dy: number): Promise<void> {
  const page = target.page()
  const { x, y } = await middleOf(target)
  if (by === 'mouse') {
    await page.mouse.move(x, y)
    await page.mouse.down()
    await page.mouse.move(x + dx, y + dy, { steps: 4 })
    return page.mouse.up()
  }
  // Playwright's touchscreen only taps, so a finger's drag goes through Chromium's DevTools
  // protocol.
  const screen = await page.context().newCDPSession(page)
  // Part 0 puts the finger down and the others move it: from x = 100 with dx = 40 it touches 100,
  // 120 and 140.
  for (const part of [0, 0.5, 1]) {
    const touchPoints = [{ x: x + dx * part, y: y + dy * part }]
    await screen.send('Input.dispatchTouchEvent', { type: part ? 'touchMove' : 'touchStart', touchPoints })
  }
  // The end of a touch must list no points.
  await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await screen.detach()
}
