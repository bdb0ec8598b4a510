import { compareClocks } from './deviceClock'
import { errorMessage } from './errors/errorMessage'

/** A worker knows the page's origin too; only code that runs outside any page needs the build's own address. */
const baseURL = () =>
  globalThis.location?.origin ?? import.meta.env.VITE_API_FALLBACK_BASE_URL ?? 'http://127.0.0.1:8080'

/** The server's paths never contain the folder that the application is served from. */
export function getAPIConfig() {
  return {
    baseURL: baseURL(),
    wsUrl: baseURL().replace(/^http/, 'ws'),
    timeout: 30_000,
    endpoints: {
      auth: { login: '/api/v1/auth/login', me: '/api/v1/auth/me' },
      logs: { create: '/api/v1/logs/' },
      sync: {
        ws: '/api/v1/sync/ws',
        wsV3: '/api/v3/sync/ws',
        cashRegisterPosConfirm: '/api/v1/sync/cash_registers/pos_confirm',
      },
    },
  }
}

/** The sentence that a failed answer carries for the user: text, or a list of texts and records. */
export function extractApiErrorMessage(answer: unknown, fallback = 'Request failed'): string {
  if (!isRecord(answer)) return fallback
  const said = answer.detail ?? answer.message
  if (typeof said === 'string') return said.trim() || fallback
  if (!Array.isArray(said)) return fallback
  const texts = said.map(item => (isRecord(item) ? item.msg || item.message : item))
  return texts.filter(text => typeof text === 'string' && text).join(' ') || fallback
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export type ServerFailure =
  /** The server answered with an error status; `message` is its own sentence where it sent one. */
  | 'refused'
  /** No connection, or no answer within the time limit. Whether the server acted is not known. */
  | 'unreachable'
  | 'timeout'
  /** The caller's own signal ended the call. */
  | 'aborted'
  /** A success that is not JSON, such as the sign-in page of a public Wi-Fi: never a success. */
  | 'unreadable'
  /** The session gave no token, for the reason in `message`; nothing was sent. */
  | 'session'

export type ServerAnswer<T> =
  | { ok: true; status: number; data: T; message: ''; failure?: undefined }
  | { ok: false; status: number; data: unknown; message: string; failure: ServerFailure }

export interface ServerCall {
  /** GET, or POST as soon as there is a body. */
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Sent as JSON; a form or a file is sent as it is. */
  body?: unknown
  /** Missing: the session's token. `null`: a call that needs no session. */
  token?: string | null
  headers?: Record<string, string>
  signal?: AbortSignal
  timeoutInMs?: number
  /** Shown when the server refuses without a sentence of its own. */
  fallback?: string
  /** Lets the request outlive the page, for what is sent while it closes. */
  keepalive?: boolean
  /** The answer is no JSON but a text of this type, such as "text/csv". */
  textType?: string
}

type TokenSource = () => string | null | Promise<string | null>
let sessionToken: TokenSource = () => null

/** The session lives on a higher floor; start-up hands its token over here. */
export function setTokenSource(source: TokenSource): void {
  sessionToken = source
}

/** For a call that is not worth sending without a session. */
export const readSessionToken = async () => sessionToken()

/** The one way to the server. Whatever happens on the way comes back as a value; it never throws. */
export async function callServer<T = unknown>(path: string, call: ServerCall = {}): Promise<ServerAnswer<T>> {
  const { body, signal, timeoutInMs = getAPIConfig().timeout } = call
  const failed = (failure: ServerFailure, message: string, status = 0, data: unknown = null) =>
    ({ ok: false, status, data, message, failure }) as const

  const abort = new AbortController()
  const cancel = () => abort.abort()
  signal?.addEventListener('abort', cancel)
  let timedOut = false
  const timer = setTimeout(() => {
    timedOut = true
    cancel()
  }, timeoutInMs)

  try {
    let token: string | null
    try {
      token = call.token === undefined ? await sessionToken() : call.token
    } catch (error) {
      return failed('session', errorMessage(error))
    }
    if (signal?.aborted) return failed('aborted', 'The request was cancelled.')

    const isRaw = body instanceof FormData || body instanceof Blob
    const response = await fetch(baseURL() + path, {
      method: call.method ?? (body === undefined ? 'GET' : 'POST'),
      headers: {
        Accept: 'application/json',
        ...(body !== undefined && !isRaw && { 'Content-Type': 'application/json' }),
        ...(token && { Authorization: `Bearer ${token}` }),
        ...call.headers,
      },
      body: body === undefined || isRaw ? body : JSON.stringify(body),
      credentials: 'omit',
      signal: abort.signal,
      keepalive: call.keepalive,
    })
    compareClocks(response.headers.get('date'))
    const text = await response.text()
    const isText = call.textType && response.headers.get('content-type')?.startsWith(call.textType)
    const data = isText ? text : parseJson(text)
    const { status } = response
    if (!response.ok) return failed('refused', extractApiErrorMessage(data, call.fallback), status, data)
    if (data === undefined) {
      return failed('unreadable', 'The server gave an unreadable answer. Please try again.', status)
    }
    // The server's answers are not checked field by field; the caller names the form that the route promises.
    return { ok: true, status, data: data as T, message: '' }
  } catch {
    if (timedOut) return failed('timeout', 'The server did not answer in time. Please try again.')
    if (abort.signal.aborted) return failed('aborted', 'The request was cancelled.')
    return failed('unreachable', 'The server cannot be reached. Check the connection and try again.')
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', cancel)
  }
}

/** An empty answer is `null`; anything that is no JSON is `undefined`. */
function parseJson(text: string): unknown {
  if (!text) return null
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
