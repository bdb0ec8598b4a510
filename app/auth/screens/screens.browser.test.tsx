/*
 * Drives the sign-in, registration and set-up screens in a browser, with real key presses and
 * clicks, against a fake server. A test sets the answers in server.routes, mounts a screen with
 * show, and then checks what is visible, what has the focus and which requests went out. The
 * server and the React root are shared variables: the server is made anew before each test and the
 * root is unmounted after it.
 */
import type { ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { authService } from '../authService'
import { fakeServer, newToken, person } from '../testing'
import { FirstRunSetup } from './FirstRunSetup'
import { Register } from './Register'
import { SignIn } from './SignIn'

let server: ReturnType<typeof fakeServer>
let root: Root

function show(screen: ReactNode) {
  // A test may show a second screen; the first is unmounted before its place leaves the page, so
  // that its effects are cleaned up. At the very first call there is no root yet.
  root?.unmount()
  const place = document.createElement('div')
  document.body.replaceChildren(place)
  root = createRoot(place)
  // React may draw after this returns, so the tests wait for what they expect instead of reading
  // the page at once.
  root.render(screen)
}

/**
 * Without exact, 'Password' would also match 'Confirm Password'.
 */
const field = (label: string) => page.getByLabelText(label, { exact: true })
const button = (name: string) => page.getByRole('button', { name, exact: true })
const signedIn = (user = person()) => ({ body: { access_token: newToken(), user } })

beforeEach(async () => {
  await authService.logout()
  server = fakeServer()
})
afterEach(() => {
  root.unmount()
  vi.restoreAllMocks()
})

test('signing in by keyboard: faults stand where they can be mended, the server speaks for itself', async () => {
  // Set before the screen opens, as for a person who has just been signed out. The second opening
  // at the end of this test checks that the flag was used up.
  sessionStorage.setItem('tavro_device_blocked_notice', '1')
  const entered = vi.fn()
  server.routes['auth/login'] = () => ({ status: 401, body: { detail: 'Wrong password.' } })
  show(<SignIn onLoginSuccess={entered} />)
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^This device is blocked/)
  await expect.element(field('Username or Email')).toHaveFocus()

  // The first Enter moves on to the password and the second submits. With two characters the name
  // fails, and the focus returns to it without a request.
  await userEvent.keyboard('ni{Enter}secret1{Enter}')
  await expect.element(page.getByText('Username must be at least 3 characters')).toBeVisible()
  await expect.element(field('Username or Email')).toHaveFocus()
  await expect.element(button('Sign in')).toBeDisabled()
  expect(server.requests).toEqual([])

  // End puts the cursor behind 'ni', so 'mali' completes it to 'nimali'. 'secret1' is still in the
  // other field, and the two Enters move on and submit.
  await userEvent.keyboard('{End}mali{Enter}{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Wrong password.')
  await expect.element(field('Password')).toHaveFocus()

  // Typed at once, it takes the place of the wrong one, and shows nowhere.
  server.routes['auth/login'] = ({ body }) =>
    body.username === 'nimali' && body.password === 'secret2' ? signedIn() : { status: 401 }
  // Were the text added to the old password, the server would receive 'secret1secret2' and answer
  // 401, and entered would not be called.
  await userEvent.keyboard('secret2{Enter}')
  await vi.waitFor(() => expect(entered).toHaveBeenCalledOnce())

  show(<SignIn onLoginSuccess={() => undefined} />)
  await expect.element(field('Password')).toBeVisible()
  expect(page.getByRole('alert').query()).toBeNull()
})

test('settings of the app that do not open say so', async () => {
  show(<SignIn onLoginSuccess={() => undefined} onOpenAppSettings={() => Promise.reject(new Error('No'))} />)
  await button('App Settings').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Could not open App Settings.')
})

test('a till whose server cannot be reached goes on with its session instead of signing out', async () => {
  await authService.signIn({ token: newToken(), user: person() })
  // The server answers but cannot confirm the session, so the screen has to rely on the user that
  // the service still holds.
  server.routes['auth/me'] = () => ({ status: 503 })
  const entered = vi.fn()
  show(<SignIn onLoginSuccess={entered} />)
  await vi.waitFor(() => expect(entered).toHaveBeenCalledOnce())
  expect(await authService.isAuthenticated()).toBe(true)
})

test('an account needs a code for the number that is finally registered', async () => {
  const registered = vi.fn()
  server.routes['auth/register/otp/request'] = () => ({ body: { message: 'Code sent.' } })
  server.routes['auth/register'] = ({ body }) => {
    // Just the second number with the right code is accepted: '077 123 4568' has to arrive as
    // '+94771234568', and '12 34 56' as '123456'.
    if (body.phone !== '+94771234568' || body.phone_otp_code !== '123456') return { status: 400 }
    return body.username === 'nimali'
      ? { body: {} }
      : { status: 409, body: { detail: 'This username is already used.' } }
  }
  server.routes['auth/login'] = () => signedIn()
  show(<Register onRegisterSuccess={registered} onShowLogin={() => undefined} />)
  // dispatchEvent gives false once a listener has called preventDefault, which is how a page asks
  // before it is left. Negated, true means that the person would be asked.
  const isAskedOnReload = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  expect(isAskedOnReload()).toBe(false)
  await field('Username').fill('nimal')
  expect(isAskedOnReload()).toBe(true)
  await field('Email').fill('nimali@example.com')
  await field('Mobile number (verification required)').fill('077 123 4567')
  await field('Password').fill('secret')
  await field('Confirm Password').fill('secre')
  // 'secre' is not 'secret', so no code can be requested until the confirmation matches.
  await expect.element(button('Send verification code')).toBeDisabled()
  await field('Confirm Password').fill('secret')
  await button('Send verification code').click()
  await field('SMS verification code').fill('111111')

  // Changing the number makes the code typed for the first one worthless. A second one has to be
  // requested, which explains the count of 2 at the end.
  await field('Mobile number (verification required)').fill('077 123 4568')
  await button('Send verification code').click()
  await field('SMS verification code').click()
  // All of it happens at the foot of the form, which is longer than a phone.
  await expect.element(page.getByText('Code sent.')).toBeInViewport()
  // Two digits are swapped, so the server refuses with 400. The focus stays in the code field for
  // the next attempt.
  await userEvent.keyboard('123465{Enter}')
  await expect.element(page.getByRole('alert')).toBeInViewport()
  await expect.element(field('SMS verification code')).toHaveFocus()
  // Typed with the eyes on the phone.
  await userEvent.keyboard('12 34 56{Enter}')
  // The code is right now, but 'nimal' gets a 409. The new name has to replace it: added on, it
  // would read 'nimalnimali' and be refused again.
  await expect.element(page.getByText('This username is already used.')).toBeInViewport()
  await userEvent.keyboard('nimali{Enter}')
  await vi.waitFor(() => expect(registered).toHaveBeenCalledOnce())
  expect(server.count('auth/register/otp/request')).toBe(2)
})

test('the set-up makes one business and one branch, whatever is pressed twice or goes back', async () => {
  const user = person({ business_id: null, branch_id: null })
  await authService.signIn({ token: newToken(), user })
  const completed = vi.fn()
  // The server does not give the user back, so the business 1 and the branch 10 checked at the end
  // have to come from the answers to the set-up itself.
  server.routes['auth/me'] = () => ({ status: 503 })
  server.routes['branches/businesses'] = ({ body }) => ({
    body: { success: true, data: { ...body, id: 1 } },
  })
  // A business is created at the path without an id and changed at the one with it. Both answer
  // with what was sent, under the id 1.
  server.routes['branches/businesses/1'] = server.routes['branches/businesses']
  server.routes['branches/branches'] = ({ body }) => ({ body: { success: true, data: { ...body, id: 10 } } })
  show(<FirstRunSetup user={user} onComplete={completed} />)
  await field('Business Name *').fill('Perera Stores')
  await field('Phone *').fill('0771234567')
  await field('Address').fill('24 Peradeniya Road')
  // Two presses in a row, of which one may create a business.
  await userEvent.keyboard('{Enter}{Enter}')
  await expect.element(field('Branch Name *')).toBeVisible()
  await expect.element(field('Address')).toHaveValue('24 Peradeniya Road')
  // The second half of a slow double press comes when the next step is there already.
  await userEvent.keyboard('{Enter}')
  // Going back and on again has to change business 1 instead of creating another; this is the
  // second request in the list below.
  await button('Back').click()
  await button('Continue to Branch Setup').click()
  await field('Branch Name *').click()
  await userEvent.keyboard('Galle')
  await expect.element(field('Branch Name *')).toHaveValue('Galle')
  await button('Finish Setup').click()
  await vi.waitFor(() => expect(completed).toHaveBeenCalledOnce())
  // Other paths are filtered out. The list checks number and order together: one business created,
  // the same one changed, one branch created.
  expect(server.requests.filter(path => /^branches\/(businesses|branches)(\/|$)/.test(path))).toEqual([
    'branches/businesses',
    'branches/businesses/1',
    'branches/branches',
  ])
  expect(authService.user).toMatchObject({ business_id: 1, branch_id: 10 })
})
