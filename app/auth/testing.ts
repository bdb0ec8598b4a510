import { vi } from 'vitest'
import { authService } from './authService'
import type { SessionUser } from './types'

/** A `page` is what somebody else answers in the server's place. */
export type Reply = { status?: number; body?: unknown; page?: string } | 'no network'
interface Request {
  token: string | null
  body: Record<string, unknown>
}

/** A server and a network for tests of the device: answers by path, remembers what was asked. */
export function fakeServer() {
  const server = {
    isOnline: true,
    /** By the end of the path, such as `auth/me`. */
    routes: {} as Record<string, (request: Request) => Reply | Promise<Reply>>,
    requests: [] as string[],
    count: (path: string) => server.requests.filter(asked => asked === path).length,
  }
  vi.spyOn(navigator, 'onLine', 'get').mockImplementation(() => server.isOnline)
  vi.spyOn(window, 'fetch').mockImplementation(async (address, init) => {
    const path = new URL(String(address)).pathname.replace(/^\/api\/v1\//, '')
    if (path === 'logs/') return new Response('{}')
    server.requests.push(path)
    const token = new Headers(init?.headers).get('Authorization')?.replace('Bearer ', '') ?? null
    const sent = init?.body
    const form = sent instanceof FormData ? Object.fromEntries(sent) : {}
    const body = typeof sent === 'string' ? JSON.parse(sent) : form
    const reply = server.isOnline ? await server.routes[path]?.({ token, body }) : 'no network'
    if (!reply || reply === 'no network') throw new TypeError('Failed to fetch')
    return new Response(reply.page ?? JSON.stringify(reply.body ?? {}), { status: reply.status ?? 200 })
  })
  return server
}

let made = 0

export function newToken(issued = Math.floor(Date.now() / 1000)): string {
  made += 1
  return `h.${btoa(JSON.stringify({ iat: issued, made }))}.s`
}

export const person = (fields: Partial<SessionUser> = {}): SessionUser => ({
  id: 7,
  username: 'nimali',
  email: 'nimali@example.com',
  role: 'owner',
  is_owner: true,
  business_id: 1,
  branch_id: 10,
  ...fields,
})

export const shop = { business_id: 1, branch_id: 2 }

/** In these tests somebody is signed in, without a server. */
export function signIn(place: object = shop): void {
  vi.spyOn(authService, 'getUser').mockResolvedValue(person({ ...shop, ...place }))
}
