/*
 * Carries the device's changes to the server and brings the server's list back. Requests go
 * through `printAddressRequest`, and its null means that what waits must go on waiting.
 * `exchangeAddresses` first has `sendChanges` empty the deletions and edits, then replaces the
 * copy. Both rewrite what is stored, so callers run them inside `inTurn`; prints have their own
 * list and go out by themselves.
 */
import { identityOf } from '../../../../common/addresses/addressWire'
import { authService } from '../../../auth/authService'
import { callServer, type ServerCall } from '../../../foundation/api'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { inOneWindow } from '../../../foundation/inOneWindow'
import { lsColon } from '../../../foundation/slot'
import type { DeviceBook } from './deviceBook'
import { isOnServer, listIn, normalizePrintAddress, toPrintAddressPayload } from './printAddress'

const PATIENCE_MS = 8_000
const WARNINGS = {
  list: '[addressPrinting] list failed, using local cache:',
  import: '[addressPrinting] local→DB import skipped:',
  save: '[addressPrinting] save API failed, storing locally:',
  update: '[addressPrinting] update API failed, storing locally:',
  delete: '[addressPrinting] delete API failed, removing locally:',
  history: '[addressPrinting] history API failed, using local:',
  log: '[addressPrinting] print-log API failed, storing locally:',
}

interface Answer {
  address?: unknown
  addresses?: unknown
  history?: unknown
}

/** Null: the device's copy has to do. What the server does not have (any more) is an empty answer. */
export async function printAddressRequest(
  { businessId }: DeviceBook,
  what: keyof typeof WARNINGS,
  suffix = '',
  call: ServerCall = {},
): Promise<Answer | null> {
  if (businessId === null || !navigator.onLine) return null
  try {
    const token = await authService.getToken()
    // The token decides whose book is meant, and somebody may have changed the business meanwhile.
    if (!token || (await authService.getUser())?.business_id !== businessId) return null
    const answer = await callServer<Answer>(`/api/v1/print-addresses${suffix}`, {
      ...call,
      token,
      timeoutInMs: PATIENCE_MS,
    })
    if (answer.ok) return answer.data
    // The empty object counts as success, so an edit of an address that is gone from the server
    // stops waiting instead of blocking those after it.
    if (answer.status === 404 && what === 'update') return {}
    // A 401 gives null like other failures, but without a warning.
    if (answer.status !== 401) console.warn(WARNINGS[what], answer.message)
  } catch (error) {
    console.warn(WARNINGS[what], errorMessage(error))
  }
  return null
}

/** Each writes the whole copy back. */
export const inTurn = <Result>(work: () => Promise<Result>): Promise<Result> =>
  inOneWindow(lsColon('addressPrinter'), work)

/** Deletions and edits. False when one of them still waits. */
export async function sendChanges(book: DeviceBook): Promise<boolean> {
  // An id is struck off only after the server took it. With '2' and '5' waiting, a failure at '2'
  // leaves both for the next attempt, and no edit is sent before them.
  for (const id of book.readWaiting().deleted) {
    if (!(await printAddressRequest(book, 'delete', `/${id}`, { method: 'DELETE' }))) return false
    book.changeWaiting(({ deleted }) => ({ deleted: deleted.filter(other => other !== id) }))
  }
  for (const id of book.readWaiting().changed) {
    const address = book.readAddresses().find(one => one.id === id)
    const body = address && toPrintAddressPayload(address)
    // An address that was edited and then deleted is no longer in the copy. It has no body, so
    // nothing is sent and its id is just struck off.
    if (body && !(await printAddressRequest(book, 'update', `/${id}`, { method: 'PUT', body }))) return false
    book.changeWaiting(({ changed }) => ({ changed: changed.filter(other => other !== id) }))
  }
  return true
}

export async function sendPrints(book: DeviceBook): Promise<void> {
  const items = book.readWaiting().prints
  if (items.length === 0 || !(await printAddressRequest(book, 'log', '/print-log', { body: { items } })))
    return
  // Storage gives new objects at each read, so prints are compared by their JSON text. Those
  // logged while the request was under way are not in the set and stay.
  const sent = new Set(items.map(item => JSON.stringify(item)))
  book.changeWaiting(({ prints }) => ({ prints: prints.filter(item => !sent.has(JSON.stringify(item))) }))
}

/** Hands over what only this device has, and only then takes the server's list in place of the copy. */
export async function exchangeAddresses(book: DeviceBook): Promise<void> {
  // The server's list would overwrite an edit that it has not heard of, and bring back a deleted
  // address.
  if (!(await sendChanges(book))) return
  const copy = book.readAddresses()
  const addresses = copy.filter(({ id }) => !isOnServer(id)).map(toPrintAddressPayload)
  const answer = await (addresses.length > 0
    ? printAddressRequest(book, 'import', '/import', { body: { addresses } })
    : printAddressRequest(book, 'list'))
  // Without a list in the answer the copy stays untouched.
  if (!Array.isArray(answer?.addresses)) return
  // An address known to the server is found again by its id, a new one by its texts. 'C' with a
  // local id comes back as '3', and its former id is kept as `localId`.
  const localIds = new Map(
    copy.map(one =>
      isOnServer(one.id) ? [one.id, one.localId] : [identityOf(toPrintAddressPayload(one)), String(one.id)],
    ),
  )
  book.writeAddresses(
    listIn(answer.addresses)
      .map(normalizePrintAddress)
      .map(one => ({
        ...one,
        localId: localIds.get(one.id) ?? localIds.get(identityOf(toPrintAddressPayload(one))),
      })),
  )
}
