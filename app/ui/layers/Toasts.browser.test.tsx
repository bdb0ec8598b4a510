/*
 * Follows toasts from `showToast` to the screen and away again, by time and by press.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { showToast } from '../../foundation/events'
import { show } from '../testing'
import { Toasts } from './Toasts'

test('toasts show what was said, once for the same words, and leave after their time or a press', async () => {
  show(<Toasts />)
  const toast = (text: string) => page.getByRole('status').getByText(text)
  showToast('Saved', { duration: 300 })
  showToast('Printer is out of paper', { type: 'warning' })
  // Without a topic the message serves as one, so this call replaces the toast before it.
  showToast('Printer is out of paper', { type: 'warning' })
  await expect.element(toast('Saved')).toBeVisible()
  expect(toast('Printer is out of paper').elements()).toHaveLength(1)
  await expect.element(toast('Saved')).not.toBeInTheDocument()
  // A warning would stay for 6000 ms; the press ends it sooner.
  await toast('Printer is out of paper').click()
  await expect.element(toast('Printer is out of paper')).not.toBeInTheDocument()
})
