/*
 * Sends requests to the import routes over XMLHttpRequest and settles a promise with the decoded
 * answer or an error. `sendImportRequest` builds the address, watches for silence and decodes the
 * body; an error status becomes an `ImportRequestError`, whose number callers read through
 * `statusOf`. `requestProductImports` uses it for plain reads, after fetching the session token
 * itself.
 */
import { IMPORTS_PATH } from '../../../../common/imports/catalog'
import { Refusal } from '../../../../common/refusal'
import { extractApiErrorMessage, getAPIConfig, readSessionToken } from '../../../foundation/api'

/** Not for the whole request: a large workbook on a slow line takes many minutes. */
const MOST_SILENCE_MS = 60_000

/** The server answered with an error status. */
export class ImportRequestError extends Refusal {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}

/**
 * Gives 0 for a failure without an HTTP status, such as a broken line, a timeout or a cancelled
 * request, so a test for 404 or for the 4xx range is false then.
 */
export const statusOf = (error: unknown) => (error instanceof ImportRequestError ? error.status : 0)

type Query = Record<string, string | number | boolean | null | undefined>

export interface ImportRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  query?: Query
  body?: object
  signal?: AbortSignal
  asBytes?: boolean
}

/** Unlike `callServer`, this carries bytes and sees an upload advance. */
export function sendImportRequest<Answer>(
  path: string,
  token: string,
  failure: string,
  { method = 'GET', query = {}, body, signal, asBytes }: ImportRequest,
): Promise<Answer> {
  // Null, undefined and empty values are left out, while 0 and false are sent: `{ a: 0, b: '' }`
  // gives `a=0`.
  const filled = Object.entries(query).flatMap(([name, value]) =>
    (value ?? '') === '' ? [] : [[name, String(value)]],
  )
  const request = new XMLHttpRequest()
  const cancel = () => request.abort()
  let timer: ReturnType<typeof setTimeout>
  return new Promise<Answer>((resolve, reject) => {
    // A signal that is already aborted fires no event, so it is checked before listening; the
    // throw rejects the promise with the signal's reason.
    signal?.throwIfAborted()
    signal?.addEventListener('abort', cancel)
    const waitAgain = () => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        // Rejects before cancelling, because `abort()` calls `onabort` at once and its AbortError
        // would settle the promise first.
        reject(new Error('The server did not answer in time. Please try again.'))
        cancel()
      }, MOST_SILENCE_MS)
    }
    // Bytes moving in either direction start the wait anew.
    request.onprogress = request.upload.onprogress = waitAgain
    request.onabort = () => reject(new DOMException('The request was cancelled.', 'AbortError'))
    request.onerror = () =>
      reject(new Error('The server cannot be reached. Check the connection and try again.'))
    request.onload = () => {
      const { status, response } = request
      const isPage = request.getResponseHeader('content-type')?.startsWith('text/html')
      // An error or an HTML page goes through `readJson` even when bytes were asked for, so that
      // the server's message can be extracted and a page sent with status 200 is not taken for a
      // workbook.
      const data = asBytes && status < 300 && !isPage ? new Uint8Array(response) : readJson(response)
      if (status >= 300)
        reject(new ImportRequestError(extractApiErrorMessage(data, `${failure} (${status}).`), status))
      else if (data)
        resolve(data as Answer) // the caller names the form that the route promises
      else reject(new Error('The server gave an unreadable answer. Please try again.'))
    }
    request.open(method, `${getAPIConfig().baseURL}${IMPORTS_PATH}${path}?${new URLSearchParams(filled)}`)
    request.responseType = 'arraybuffer'
    request.setRequestHeader('Authorization', `Bearer ${token}`)
    if (body && !(body instanceof FormData)) request.setRequestHeader('Content-Type', 'application/json')
    request.send(body instanceof FormData ? body : body && JSON.stringify(body))
    waitAgain()
  }).finally(() => {
    clearTimeout(timer)
    signal?.removeEventListener('abort', cancel)
  })
}

function readJson(bytes: ArrayBuffer): unknown {
  try {
    return JSON.parse(new TextDecoder().decode(bytes))
  } catch {
    return undefined
  }
}

/** What the import page reads: catalogue, rows, worksheets, photos and workbooks. */
export async function requestProductImports<Answer>(
  path: string,
  query: Query = {},
  signal?: AbortSignal,
  asBytes = false,
): Promise<Answer> {
  const token = await readSessionToken()
  if (!token) throw new Refusal('Sign in to load shared imports.')
  return sendImportRequest(path, token, 'Import request failed', { query, signal, asBytes })
}
