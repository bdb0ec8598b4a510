/*
 * Checks in a real browser that a greeting with unsaved typing survives a press on "Edit" in
 * another row when the question is answered with "Stay".
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { show } from '../../ui/testing'
import { displayPrefs } from '../displayPrefs'
import { GreetingsEditor } from './GreetingsEditor'
import type { DisplayChrome } from './useCustomerDisplayChrome'

test('"Edit" of another greeting asks before it takes the one that is half edited', async () => {
  // The editor reads just these two fields, hence the cast. patchPrefs does nothing, so the typed
  // text lives in the editor alone.
  const chrome = { prefs: displayPrefs.read(), patchPrefs() {} } as Partial<DisplayChrome> as DisplayChrome
  show(<GreetingsEditor {...chrome} />)
  const edit = page.getByRole('button', { name: 'Edit greeting' })
  await edit.first().click()
  // The first box belongs to the row in edit; the form for a new greeting further down has one
  // with the same name.
  const line = page.getByRole('textbox', { name: 'Greeting' }).first()
  await line.click()
  await userEvent.keyboard('{End}!!')
  const typed = (line.element() as HTMLTextAreaElement).value
  // The locator looks again at each use. The row in edit has lost its "Edit" button, so the first
  // one now belongs to another greeting.
  await edit.first().click()
  await page.getByRole('alertdialog', { name: 'Leave without saving?' }).getByText('Stay').click()
  await expect.element(line).toHaveValue(typed)
})
