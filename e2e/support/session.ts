import type { Device } from './device'
import { codeSentTo } from './test'

export interface NewShop {
  username: string
  password: string
  business: string
  branch: string
}

/** What a device asks of the server; with a body it is a POST. */
export async function askServer(port: number, path: string, body?: object, token = '') {
  const answer = await fetch(`http://127.0.0.1:${port}/api/v1/${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { ...(body && { 'content-type': 'application/json' }), authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  })
  if (!answer.ok) throw new Error(`${path}: ${await answer.text()}`)
  return answer.json()
}

/** A new owner with his first business and branch, by the requests that the screens send. */
export async function foundShop(port: number, shop: NewShop, phone: string): Promise<void> {
  const { username, password } = shop
  const email = `${username}@example.lk`
  await askServer(port, 'auth/register/otp/request', { phone: `+94${phone}` })
  const phone_otp_code = await codeSentTo(`+94${phone}`)
  await askServer(port, 'auth/register', { username, email, password, phone: `+94${phone}`, phone_otp_code })
  const { access_token } = await askServer(port, 'auth/login', { username, password })
  const business = {
    business_name: shop.business,
    email,
    phone: `0${phone}`,
    country: 'Sri Lanka',
    timezone: 'Asia/Colombo',
    onboarding: true,
  }
  const { data } = await askServer(port, 'branches/businesses', business, access_token)
  const branch = { business_id: data.id, branch_name: shop.branch, email }
  await askServer(port, 'branches/branches', branch, access_token)
}

/** The device was signed in earlier, and starts with the session that it has kept. */
export async function beginSignedIn({ page, port }: Device, { username, password }: NewShop): Promise<void> {
  const { access_token, user } = await askServer(port, 'auth/login', { username, password })
  // Of the same origin, and without the application.
  await page.goto('/api/v1/health')
  await page.evaluate(
    ([token, user]) => {
      localStorage.setItem('tavro_app_token', token)
      localStorage.setItem('tavro_app_user', user)
    },
    [access_token, JSON.stringify(user)] as const,
  )
  await page.goto('/app/')
}
