/*
 * Checks in a real browser which scrolling moves the footer bar: that of the page's own list does,
 * that of a region beside it or beneath an open layer doesn't.
 */
import '../ui/ui.css'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { openLayer } from '../ui/layers/layers'
import { show } from '../ui/testing'
import { FooterNav } from './FooterNav'

/**
 * The bar reads the position in an animation frame after the scroll event, so an expectation
 * straight after scrolling would come too early.
 */
const nextFrames = () => new Promise(resolve => setTimeout(resolve, 100))

test('the bar at the foot goes with the page, not with the menu or a dialog', async () => {
  const long = (label: string) => (
    <section aria-label={label} className="h-20 overflow-auto">
      <div className="h-[2000px]" />
    </section>
  )
  show(
    <>
      <main className="dashboard-main">{long('List')}</main>
      {long('Menu')}
      <FooterNav page="employees" onOpenPage={() => {}} />
    </>,
  )
  const bar = page.getByRole('navigation', { name: 'Main pages' })
  async function scroll(name: string) {
    const area = page.getByRole('region', { name }).element()
    area.scrollTop += 100
    await nextFrames()
  }
  await scroll('Menu')
  const close = openLayer({ element: document.body })
  await scroll('List')
  close()
  await expect.element(bar).toHaveAttribute('data-hidden', 'false')
  // The list's first 100 px were passed over without being remembered, so this scroll counts as a
  // move from 0 to 200, far above the least of 8.
  await scroll('List')
  await expect.element(bar).toHaveAttribute('data-hidden', 'true')
})
