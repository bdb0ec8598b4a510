import { identityOf, type PrintLogItem, printTime } from '../../../../common/addresses/addressWire'
import { Refusal } from '../../../../common/refusal'
import { exchangeAddresses, inTurn, printAddressRequest, sendChanges, sendPrints } from './addressServer'
import type { DeviceBook } from './deviceBook'
import {
  capitals,
  inCapitals,
  isOnServer,
  listIn,
  makeLocalAddressId,
  mergeHistories,
  normalizePrintAddress,
  type PrintAddress,
  type PrintHistoryEntry,
  type Recipient,
  readHistoryEntry,
  toPrintAddressPayload,
} from './printAddress'

// Nothing here fails for want of a network. The writes give the sentence that tells how it went.

/** The server's list after it was told all that waits; while it cannot be reached, the device's copy. */
export async function listPrintAddresses(book: DeviceBook): Promise<PrintAddress[]> {
  await Promise.all([inTurn(() => exchangeAddresses(book)), sendPrints(book)])
  return book.readAddresses()
}

export function savePrintAddress(book: DeviceBook, recipient: Recipient): Promise<string> {
  return inTurn(async () => {
    const body = toPrintAddressPayload(recipient)
    // A deletion of the same address that came later would take this one with it.
    const answer = (await sendChanges(book)) ? await printAddressRequest(book, 'save', '', { body }) : null
    const address = normalizePrintAddress(answer?.address ?? { ...body, id: makeLocalAddressId() })
    const copy = book.readAddresses()
    const textsOf = (one: PrintAddress) => identityOf(toPrintAddressPayload(one))
    // A second press finds it there, as it would on the server.
    const isKnown = copy.some(one => one.id === address.id || textsOf(one) === textsOf(address))
    if (!isKnown) book.writeAddresses([...copy, address])
    return answer?.address ? 'Address saved successfully!' : 'Address saved locally.'
  })
}

const hasId = (id: PrintAddress['id']) => (address: PrintAddress) =>
  [address.id, address.localId].includes(String(id))

/**
 * Anybody can open the screen from the sign-in page. What he changes there must not go to the server later in the name
 * of the next member, so the addresses that a business shares are only read and printed.
 */
function requireSignIn({ businessId }: DeviceBook, address: PrintAddress | undefined): void {
  if (businessId === null && isOnServer(address?.id))
    throw new Refusal("Sign in to change or delete an address of the shop's address book.")
}

export function updatePrintAddress(book: DeviceBook, edited: PrintAddress): Promise<string> {
  return inTurn(async () => {
    const copy = book.readAddresses()
    const stored = copy.find(hasId(edited.id))
    if (!stored) throw new Refusal('Address not found')
    requireSignIn(book, stored)
    const isShared = isOnServer(stored.id)
    if (isShared)
      book.changeWaiting(({ changed }) => ({ changed: [...new Set([...changed, String(stored.id)])] }))
    book.writeAddresses(copy.map(one => (one === stored ? { ...one, ...inCapitals(edited) } : one)))
    return isShared && (await sendChanges(book)) ? 'Address updated successfully!' : 'Address updated.'
  })
}

export function deletePrintAddress(book: DeviceBook, id: PrintAddress['id']): Promise<string> {
  return inTurn(async () => {
    const copy = book.readAddresses()
    const stored = copy.find(hasId(id))
    requireSignIn(book, stored)
    if (stored && isOnServer(stored.id))
      book.changeWaiting(({ deleted }) => ({ deleted: [...deleted, String(stored.id)] }))
    book.writeAddresses(copy.filter(one => one !== stored))
    await sendChanges(book)
    return 'Address deleted successfully!'
  })
}

const serverIdIn = (book: DeviceBook) => {
  const copy = book.readAddresses()
  return (id: PrintAddress['id']) => {
    const known = copy.find(hasId(id))?.id
    return isOnServer(known) ? Number(known) : null
  }
}

/** What this device has printed for a recipient, also under an earlier name of his address. */
export function readLocalPrintHistory(
  book: DeviceBook,
  name: string,
  id: PrintAddress['id'],
): PrintHistoryEntry[] {
  const addressId = String(serverIdIn(book)(id))
  const entries = book.readHistory().map(readHistoryEntry)
  return mergeHistories(
    entries.filter(entry => entry.shopName === capitals(name) || entry.addressId === addressId),
  )
}

/** What all devices have printed for him, newest first. */
export async function getPrintAddressHistory(book: DeviceBook, name: string, id: PrintAddress['id']) {
  const answer = await printAddressRequest(
    book,
    'history',
    `/history?shop_name=${encodeURIComponent(capitals(name))}`,
  )
  return mergeHistories([
    ...listIn(answer?.history).map(readHistoryEntry),
    ...readLocalPrintHistory(book, name, id),
  ])
}

/** Stored on the device before it returns; the promise ends when the server was tried. */
export async function logAddressPrints(
  book: DeviceBook,
  printed: readonly (PrintAddress & { copies: number; startBox: number })[],
): Promise<void> {
  const [printed_at, serverIdOf] = [printTime(), serverIdIn(book)]
  const items: PrintLogItem[] = printed.map(({ id, shopName, phone, copies, startBox }) => ({
    address_id: serverIdOf(id),
    shop_name: shopName,
    phone,
    box_count: copies,
    start_box: startBox,
    end_box: startBox + copies - 1,
    printed_at,
  }))
  const entries = items.map(item => ({
    ...item,
    Timestamp: printed_at,
    'Box Count': item.box_count,
    'Shop Name': item.shop_name,
    'Phone Number': item.phone,
  }))
  book.writeHistory([...entries.reverse(), ...book.readHistory()])
  // A device that is never signed in must not fill its storage.
  book.changeWaiting(({ prints }) => ({ prints: [...prints, ...items].slice(-2000) }))
  return sendPrints(book)
}
