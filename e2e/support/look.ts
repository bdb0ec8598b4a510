import { join } from 'node:path'
import { AxeBuilder } from '@axe-core/playwright'
import type { Page } from '@playwright/test'
import { expect } from './test'

const SIZES = { wide: { width: 1366, height: 768 }, phone: { width: 390, height: 844 } }
/** Off unless asked for: a control is called by the words it shows, and an element has a role that it may have. */
const FURTHER_RULES = ['label-content-name-mismatch', 'aria-allowed-role']

/**
 * Axe finds nothing serious on what the window shows. With `PICTURES=<folder>` it is also photographed there, wide and
 * as a phone, dark and light, for whoever wants to look at it.
 */
export async function looksRight(page: Page, name: string): Promise<void> {
  if (process.env.PICTURES) await photograph(page, join(process.env.PICTURES, name))
  const { violations } = await new AxeBuilder({ page })
    // Otherwise it opens a second page for each check, to put the results of all frames together.
    .setLegacyMode(page.frames().length === 1)
    .options({ rules: Object.fromEntries(FURTHER_RULES.map(rule => [rule, { enabled: true }])) })
    // Axe needs timers, and waits for ever in a frame that runs no scripts.
    .exclude('iframe[sandbox]:not([sandbox~="allow-scripts"])')
    .withTags(['wcag2a', 'wcag2aa', 'wcag21a'])
    .analyze()
  const faults = violations
    .filter(({ id, impact }) => FURTHER_RULES.includes(id) || impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 200)}`))
  expect(faults, `what axe finds on "${name}"`).toEqual([])
}

async function photograph(page: Page, path: string): Promise<void> {
  // The till fills the screen, and such a window takes no other size.
  await page.evaluate(() => document.fullscreenElement && document.exitFullscreen())
  const size = page.viewportSize()
  const theme = await page.evaluate(() => document.documentElement.dataset.theme ?? 'dark')
  const setTheme = (name: string) =>
    page.evaluate(name => document.documentElement.setAttribute('data-theme', name), name)
  for (const [sizeName, viewport] of Object.entries(SIZES)) {
    await page.setViewportSize(viewport)
    for (const name of ['dark', 'light']) {
      await setTheme(name)
      await page.screenshot({ path: `${path}-${sizeName}-${name}.png`, animations: 'disabled' })
    }
  }
  await setTheme(theme)
  if (size) await page.setViewportSize(size)
}
