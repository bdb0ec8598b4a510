/*
 * Plays the address book through against a fake server and the browser's real localStorage: work
 * without a network, signing out and a change of business. Each test begins with empty storage and
 * a new server, and sets the routes whose answers matter to it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { authService } from '../../../auth/authService'
import { fakeServer, signIn } from '../../../auth/testing'
import {
  deletePrintAddress,
  getPrintAddressHistory,
  listPrintAddresses,
  logAddressPrints,
  savePrintAddress,
  updatePrintAddress,
} from './addressBook'
import { openDeviceBook } from './deviceBook'
import { NO_RECIPIENT, STANDALONE_ADDRESSES } from './printAddress'

let server: ReturnType<typeof fakeServer>
const named = (shopName: string) => ({ ...NO_RECIPIENT, shopName })

/**
 * Signs in and opens the book for the same business, because a request is sent only when the two
 * agree.
 */
function bookOf(business_id: number) {
  signIn({ business_id })
  return openDeviceBook(business_id)
}

beforeEach(() => {
  localStorage.clear()
  server = fakeServer()
  // Without a token no request would go out, and the device's copy would answer for the server.
  vi.spyOn(authService, 'getToken').mockResolvedValue('token')
})

test('what was done without a network is sent before the list replaces the copy', async () => {
  const book = bookOf(1)
  server.routes['print-addresses'] = () => ({
    body: {
      addresses: [
        { id: 1, shop_name: 'A' },
        { id: 2, shop_name: 'B' },
      ],
    },
  })
  await listPrintAddresses(book)
  server.isOnline = false
  // The short sentence tells that the edit still waits; a sent one ends in 'successfully!'.
  expect(await updatePrintAddress(book, { ...named('aa'), id: 1 })).toBe('Address updated.')
  await deletePrintAddress(book, 2)
  // Both texts become 'C' in capitals, so the second press must not add a second address.
  for (const pressed of ['c', 'C '])
    expect(await savePrintAddress(book, named(pressed))).toBe('Address saved locally.')
  // Three copies from box 5 fill boxes 5, 6 and 7, which is the end box expected below.
  await logAddressPrints(book, [{ ...named('AA'), id: 1, copies: 3, startBox: 5 }])
  const copy = await listPrintAddresses(book)
  expect(copy).toMatchObject([named('AA'), named('C')])

  server.isOnline = true
  // The deletion fails, so the exchange stops before it fetches a list and the copy stays as it
  // was.
  server.routes['print-addresses/2'] = () => ({ status: 500 })
  expect(await listPrintAddresses(book)).toEqual(copy)

  let history: unknown
  server.routes['print-addresses/2'] = () => ({})
  // Another device has deleted it meanwhile.
  server.routes['print-addresses/1'] = () => ({ status: 404 })
  // 'C' has only a local id, so it is imported, and the answer to the import serves as the new
  // list. 'A' is not in it and disappears from the device.
  server.routes['print-addresses/import'] = () => ({ body: { addresses: [{ id: 3, shop_name: 'C' }] } })
  server.routes['print-addresses/print-log'] = ({ body }) => {
    history = body.items
    return {}
  }
  server.routes['print-addresses/history'] = () => ({ body: { success: true, history } })
  expect(await listPrintAddresses(book)).toEqual([{ ...named('C'), id: '3', localId: copy[1]?.id }])
  expect(book.readWaiting()).toEqual({ changed: [], deleted: [], prints: [] })
  expect(history).toMatchObject([{ address_id: 1, end_box: 7 }])
  // The server and the device both hold this print, yet it comes back once. The name is found
  // despite its blanks and small letters.
  expect(await getPrintAddressHistory(book, ' aa ', 1)).toMatchObject([{ startBox: 5, endBox: 7 }])
})

test('signed out, nobody changes or deletes what the business shares', async () => {
  server.routes['print-addresses'] = () => ({ body: { addresses: [{ id: 1, shop_name: 'A' }] } })
  const shared = await listPrintAddresses(bookOf(1))
  // Signed out, the book opens for the business that used the device last, so the guest sees the
  // addresses of business 1.
  const guest = openDeviceBook(null)
  await expect(updatePrintAddress(guest, { ...named('B'), id: 1 })).rejects.toThrow('Sign in')
  await expect(deletePrintAddress(guest, 1)).rejects.toThrow('Sign in')
  expect(guest.readAddresses()).toEqual(shared)
  expect(guest.readWaiting()).toEqual({ changed: [], deleted: [], prints: [] })
})

test('the old list goes to the first business only, and signed out nothing is sent', async () => {
  localStorage.setItem(STANDALONE_ADDRESSES, JSON.stringify([{ 'Shop Name': 'OLD' }]))
  expect(await listPrintAddresses(bookOf(1))).toMatchObject([named('OLD')])
  expect(await listPrintAddresses(bookOf(2))).toEqual([])
  // Business 2 inherited nothing, so it had nothing to import.
  expect(server.count('print-addresses/import')).toBe(1)
  expect(await listPrintAddresses(bookOf(1))).toMatchObject([named('OLD')])

  server.requests.length = 0
  const guest = openDeviceBook(null)
  const [old] = await listPrintAddresses(guest)
  await deletePrintAddress(guest, old?.id ?? '')
  // The old list is still in storage, but it does not come back after its last address is deleted.
  expect([await listPrintAddresses(guest), server.requests]).toEqual([[], []])
})
