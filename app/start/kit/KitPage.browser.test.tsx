/*
 * Runs the accessibility checker over the whole kit and over an open form in a real browser, with
 * the real styles loaded because contrast depends on them.
 */
import '../../ui/ui.css'
import axe from 'axe-core'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { show } from '../../ui/testing'
import { KitPage } from './KitPage'

async function seriousFaults(within: string): Promise<string[]> {
  const { violations } = await axe.run(within, {
    runOnly: ['wcag2a', 'wcag2aa', 'wcag21a'],
    resultTypes: ['violations'],
  })
  // Each faulty element becomes one line with its rule, so a failed comparison with the empty list
  // shows what to mend.
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 200)}`))
}

test('axe finds nothing serious in the kit, nor in a form with its calendar open', async () => {
  // Colours are judged as they stand, not halfway through fading in.
  document.body.classList.add('pos-reduce-motion')
  await page.viewport(1366, 768)
  show(<KitPage />)
  expect(await seriousFaults('main')).toEqual([])
  // The kit is drawn once for each theme, so the button exists twice.
  await page.getByText('Open a form').first().click()
  await page.getByRole('dialog').getByRole('button', { name: 'Open calendar' }).click()
  await expect.element(page.getByRole('grid')).toBeVisible()
  expect(await seriousFaults('[role="dialog"]')).toEqual([])
})
