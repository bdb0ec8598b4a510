/*
 * Checks in a browser how the settings panels react to server answers, refusals, changes of branch
 * or business, and roles. Before a test runs, local storage is emptied, a new fake server is made
 * and a default person signs in through `workAs`. A test answers requests by putting handlers into
 * `server.routes`, and may replace one midway to change what the next request gets. Calling
 * `workAs` again in the middle of a test moves the open panels to another person or place.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { authService } from '../auth/authService'
import { fakeServer, newToken, person } from '../auth/testing'
import type { SessionUser } from '../auth/types'
import { setTokenSource } from '../foundation/api'
import { emitAppEvent } from '../foundation/events'
import { invalidateReceiptSettingsCache } from '../printing/receipts/template/businessReceiptSettings'
import { fill, row } from '../storage/commits/testing'
import { withoutOfflineDB } from '../storage/testing'
import { show } from '../ui/testing'
import { AiSection } from './page/AiSection'
import { PosPageSection } from './page/PosPageSection'
import { ReceiptSettingsPanel } from './receipt/ReceiptSettingsPanel'

const button = (name: string) => page.getByRole('button', { name })
let server: ReturnType<typeof fakeServer>

/**
 * The spies are in place before the events go out, so a listener that asks `authService` at once
 * already gets the new person.
 */
function workAs(fields: Partial<SessionUser>) {
  const user = person(fields)
  vi.spyOn(authService, 'user', 'get').mockReturnValue(user)
  vi.spyOn(authService, 'getUser').mockResolvedValue(user)
  vi.spyOn(authService, 'getCurrentUser').mockResolvedValue(user)
  emitAppEvent('scopeChanged')
  emitAppEvent('userBranchChanged')
}

beforeEach(async () => {
  await withoutOfflineDB()
  localStorage.clear()
  invalidateReceiptSettingsCache()
  server = fakeServer()
  const token = newToken()
  // Requests and `authService` get the same token, so the two never disagree about the session.
  setTokenSource(() => token)
  vi.spyOn(authService, 'getToken').mockResolvedValue(token)
  vi.spyOn(authService, 'isAuthenticated').mockResolvedValue(true)
  workAs({})
})

test('a receipt template is saved only after it was read, and only for its own business', async () => {
  const name = page.getByLabelText('Business Name', { exact: true })
  show(<ReceiptSettingsPanel />)
  // No route for the receipt settings exists yet, so the first read fails. Save must stay disabled
  // then, or a form that was never filled from the server could overwrite what is stored.
  await expect.element(page.getByRole('alert')).toHaveTextContent('could not be read')
  await expect.element(button('Save Receipt Settings')).toBeDisabled()

  server.routes['receipt-settings'] = () => ({ body: { settings: { business_name: 'Perera' } } })
  await button('Try again').click()
  await expect.element(name).toHaveValue('Perera')
  await name.fill('Perera & Sons')

  let sent: object = {}
  // One handler serves both reads and saves: a body with `paper_width` is taken for a save and
  // refused with 500, anything else gets the settings of 'Silva'. `sent` holds the body of the
  // latest request.
  server.routes['receipt-settings'] = ({ body }) => {
    sent = body
    const logo = { show_logo: false, logo_data: { width: 1, height: 1, bytesPerRow: 1, data: [128] } }
    return body.paper_width
      ? { status: 500, body: { detail: 'Not now' } }
      : { body: { settings: { business_name: 'Silva', paper_width: '57', ...logo } } }
  }
  // 'Perera & Sons' is typed but not saved at this point; after the move to business 2 it must
  // give way to 'Silva'.
  workAs({ business_id: 2, branch_id: 20 })
  await expect.element(name).toHaveValue('Silva')
  await button('Save Receipt Settings').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Failed to save receipt settings: Not now')
  // The width was read as the text '57' and leaves as the number 58, while the logo data goes back
  // unchanged although `show_logo` is false.
  expect(sent).toMatchObject({ business_name: 'Silva', paper_width: 58, logo_data: { data: [128] } })
  // The server named four settings, yet the save carries 35: the form sends the full set, not just
  // what it has read.
  expect(Object.keys(sent)).toHaveLength(35)
})

test('a save of the receipt form takes nothing from another device, and adds nothing that nobody has written', async () => {
  const branch = { branch_name: 'Kandy', address: '5 Hill Street', phone: '081 222 3333' }
  await fill({
    tables: [row('businesses', 1, { business_name: 'Perera Stores' }), row('branches', 10, branch)],
  })
  // `settings` is what the server holds. The handler looks it up at each request, so assigning it
  // later changes the next answer.
  let [sent, settings]: object[] = [{}, { show_item_code: false }]
  server.routes['receipt-settings'] = ({ body }) => {
    sent = body
    return { body: { settings } }
  }
  show(<ReceiptSettingsPanel />)
  await page.getByLabelText('Item Code').click()
  // Name and address of the stored records appear as placeholders only. The fields stay empty, and
  // the save below must send '' rather than copies of those records.
  await expect.element(page.getByPlaceholder('Perera Stores')).toHaveValue('')
  await expect.element(page.getByPlaceholder('5 Hill Street')).toHaveValue('')
  // Plays a save from another device after the form was opened. The footer can reach `sent` only
  // through an answer given after this line, and it must survive next to the switch that was
  // turned on here.
  settings = { show_item_code: false, footer_message: 'Happy new year!' }
  await button('Save Receipt Settings').click()
  await expect
    .poll(() => sent)
    .toMatchObject({
      show_item_code: true,
      footer_message: 'Happy new year!',
      business_name: '',
      business_address: '',
      business_phone: '',
    })
})

test('a key that was typed for one branch is gone in the next', async () => {
  const key = page.getByLabelText('Gemini API Key')
  show(<AiSection />)
  await key.fill('AIza-of-the-first-branch')
  workAs({ branch_id: 11 })
  // Seeing the new id first proves that the panel has moved to branch 11 before the field is
  // checked.
  await expect.element(page.getByText('Current branch id: 11')).toBeVisible()
  await expect.element(key).toHaveValue('')
})

test('a refused switch springs back alone', async () => {
  const [skip, recheck] = [
    page.getByLabelText('Skip cash registry'),
    page.getByLabelText('Recheck completed'),
  ]
  // A promise runs its callback at once, so `refuse` is the real resolver before the first click.
  // The test thereby decides when the refusal arrives.
  let refuse = () => {}
  const refusal = new Promise<void>(resolve => {
    refuse = resolve
  })
  server.routes['general-settings/pos-page'] = async ({ body }) => {
    // A body that does not turn the skip on is echoed as accepted; one that does waits for
    // `refuse()` and then gets 403.
    if (!body.skip_cash_registry) return { body: { pos_page: body, business_id: 1, branch_id: 10 } }
    await refusal
    return { status: 403, body: { detail: 'Not in this branch' } }
  }
  show(<PosPageSection />)
  await skip.click()
  await recheck.click()
  // The answer is still held back here, so the switch shows the choice before the server has
  // agreed.
  await expect.element(skip).toBeChecked()
  refuse()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Not in this branch')
  await expect.element(skip).not.toBeChecked()
  await expect.element(recheck).toBeChecked()
})

test('a cashier sees the settings, and who may change them', async () => {
  server.routes['receipt-settings'] = () => ({ body: { settings: {} } })
  await fill({ tables: [row('business_users', 1, { user_id: 7, role: 'cashier' })] })
  workAs({ role: 'cashier', is_owner: false })
  show([PosPageSection, ReceiptSettingsPanel, AiSection].map(Section => <Section key={Section.name} />))
  for (const sentence of ['require an owner or admin', 'can change the receipt', 'can change the keys'])
    await expect.element(page.getByText(sentence)).toBeVisible()
  for (const label of ['Recheck completed bill', 'Show Address', 'Gemini API Key'])
    await expect.element(page.getByLabelText(label)).toBeDisabled()
  // Unlike the three controls above, the default receipt stays open to a cashier.
  await expect.element(page.getByLabelText('Default receipt after payment')).toBeEnabled()
})
