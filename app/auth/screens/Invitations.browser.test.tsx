/*
 * Plays an accepted invitation in a real browser against a replaced `fetch`, from the shown
 * sentence to the posted answer and the fetch of the branch list that follows.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { show } from '../../ui/testing'
import { Invitations } from './Invitations'

test('an invitation is accepted with one press, is gone then, and its branch can be chosen at once', async () => {
  // The text has 17 characters, so nine of them make 153; the card cuts it to 40 and adds an
  // ellipsis, the 41 that the pattern below expects.
  const names = {
    branch_name: 'Call 0771234567. '.repeat(9),
    business_name: 'Lanka Soap',
    invited_by: 'Nimal',
  }
  const open = [{ branch_id: 7, role: 'staff', ...names }]
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async (_, init) => {
    // The answer empties the list, so the next read no longer has the invitation.
    if (init?.method === 'POST') open.pop()
    return Response.json({ invitations: [...open] })
  })
  show(<Invitations />)
  await expect
    .element(page.getByText(/^“Nimal” of “Lanka Soap” asks you to help in the branch “.{41}”\. Accept/))
    .toBeVisible()
  await userEvent.click(page.getByRole('button', { name: 'Accept' }))
  await expect.element(page.getByText('Lanka Soap')).not.toBeInTheDocument()
  const posted = fetch.mock.calls.find(([, init]) => init?.method === 'POST')
  await vi.waitFor(() =>
    expect(fetch.mock.calls.map(([address]) => String(address))).toContainEqual(
      expect.stringContaining('/businesses-and-branches'),
    ),
  )
  expect([String(posted?.[0]).split('/').at(-1), posted?.[1]?.body]).toEqual(['7', '{"accept":true}'])
})
