/*
 * Checks with a real dialog and the real history of the browser that a page asked for too early is
 * held back until the dialog closes.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { pushPage } from '../foundation/pageHistory'
import { Dialog } from '../ui/layers/Dialog'
import { show } from '../ui/testing'
import { openAfterDialogs } from './afterDialogs'

function Form() {
  const [isOpen, setOpen] = useState(true)
  return <Dialog open={isOpen} title="New customer" onClose={() => setOpen(false)} />
}

test('a page waits for the open dialog, and Back then leads to the page under it', async () => {
  // A known entry at depth 0, so that the last expectation can tell that Back returns to exactly
  // this one.
  history.replaceState({ page: 'customers', depth: 0 }, '')
  show(<Form />)
  openAfterDialogs('Reports', () => pushPage('reports'))
  expect(history.state.page).toBe('customers')
  await page.getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => history.state.page).toBe('reports')
  history.back()
  await expect.poll(() => history.state).toEqual({ page: 'customers', depth: 0 })
})
