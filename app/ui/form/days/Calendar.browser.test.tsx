/*
 * Checks that the calendar still shows its grid when its chosen days are not in YYYY-MM-DD form.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { show } from '../../testing'
import Calendar from './Calendar'

test.each(['Dec 2026', '31/12/2026'])('the calendar opens over %s, which is no day', async start => {
  show(<Calendar start={start} end={start} onPick={() => {}} />)
  await expect.element(page.getByRole('grid')).toBeVisible()
})
