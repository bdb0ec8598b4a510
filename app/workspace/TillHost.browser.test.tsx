/*
 * Checks on a strong and on a weak device whether the till's content outlives a visit to another
 * page. The bill is a plain input without state, so its text lasts exactly as long as its element
 * does.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { lsUnderscore } from '../foundation/slot'
import { show } from '../ui/testing'
import { TillHost } from './TillHost'
import type { Page, Workspace } from './workspace'

const till: Page = { id: 'pos', title: 'Till', icon: 'pos', draw: () => <input aria-label="Scan" /> }
const workspace = {} as Workspace // This till asks nothing of it.

test.each([
  ['high', '479001'],
  ['low', ''],
])('after a look at another page the bill of a %s-end device reads "%s"', async (mode, bill) => {
  // Has to be stored before the first draw, because the host asks about the device while drawing.
  localStorage.setItem(lsUnderscore('device_perf_mode'), mode)
  const host = (isActive: boolean) => <TillHost till={till} isActive={isActive} workspace={workspace} />
  const draw = show(host(true))
  await userEvent.type(page.getByLabelText('Scan'), '479001')
  draw(host(false))
  draw(host(true))
  await expect.element(page.getByLabelText('Scan')).toHaveValue(bill)
})
