/*
 * Runs the branch settings page and the share dialog in a browser against a fake server whose
 * routes each test fills in. The server is made anew and the `tables` store emptied before each
 * test, which then signs a person in before it shows a component.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { clearStore } from '../../storage/testing'
import { show } from '../../ui/testing'
import { authService } from '../authService'
import { fakeServer, newToken, person } from '../testing'
import type { Branch } from '../types'
import { BranchSettingsPage } from './BranchSettingsPage'
import { BranchShareDialog } from './BranchShareDialog'

const kandy = { id: 10, business_id: 1, branch_name: 'Kandy', is_main_branch: true }
const galle = { id: 11, business_id: 1, branch_name: 'Galle' }
const button = (name: string) => page.getByRole('button', { name, exact: true })

let server: ReturnType<typeof fakeServer>

beforeEach(async () => {
  server = fakeServer()
  await clearStore('tables')
})
afterEach(() => vi.restoreAllMocks())

test('whoever deletes the branch he works in goes on in the main branch', async () => {
  const user = person({ branch_id: galle.id })
  await authService.signIn({ token: newToken(), user })
  // Shared state of the routes below: the delete route shrinks it, and the other two read it anew
  // at each request.
  let branches: object[] = [kandy, galle]
  server.routes['branches/businesses-and-branches'] = () => ({
    body: { success: true, businesses: [{ id: 1, business_name: 'Perera Stores' }], branches },
  })
  server.routes['branches/branches/11'] = () => {
    branches = [kandy]
    return { body: { success: true } }
  }
  // With two branches the person still belongs to Galle; once one is left, the server answers that
  // he belongs to Kandy.
  server.routes['auth/me'] = () => ({
    body: person({ branch_id: branches.length > 1 ? galle.id : kandy.id }),
  })

  show(<BranchSettingsPage user={user} />)
  await button('Delete').click()
  // Looked up inside the dialog, since the page has a Delete button of its own.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  // The work goes on after the click, so this is retried until the session names the main branch.
  await vi.waitFor(() => expect(authService.user?.branch_id).toBe(kandy.id))
  await expect.element(page.getByRole('heading', { name: 'Galle' })).not.toBeInTheDocument()
})

test('sharing cannot be saved while nobody knows who has the branch', async () => {
  await authService.signIn({ token: newToken(), user: person() })
  const access = 'branches/branches/10/access'
  server.routes[access] = () => ({ status: 503, body: { detail: 'Please try again in a minute.' } })
  show(<BranchShareDialog branch={kandy as Branch} onClose={() => {}} />)
  await expect.element(page.getByRole('alert')).toHaveTextContent('Please try again in a minute.')
  // Saving sends the whole set of users, so a save without the loaded list could take the branch
  // from people who have it.
  await expect.element(button('Save sharing')).toBeDisabled()
})
