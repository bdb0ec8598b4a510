/*
 * Tests the shared receipt template against a fake server: where it is read from, when it is kept,
 * and how the public address that comes with it reaches the bill links. The first test walks one
 * device through saving, losing the network and switching business, so its steps build on each
 * other. The second keeps the sync running while the server's address changes.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { authService } from '../../../auth/authService'
import { fakeServer, newToken, person } from '../../../auth/testing'
import { setTokenSource } from '../../../foundation/api'
import { webSocketService } from '../../../sync/realtime/webSocketService'
import { getBillPublicShortUrl } from '../billQr'
import {
  getBusinessReceiptSettings,
  invalidateReceiptSettingsCache,
  setBusinessReceiptSettings,
  startReceiptTemplateOfflineSync,
} from './businessReceiptSettings'

afterEach(() => vi.restoreAllMocks())

test('the template is kept for prints without a network, changes only with the server, and stays in its business', async () => {
  const server = fakeServer()
  const user = vi.spyOn(authService, 'getUser').mockResolvedValue(person())
  const token = newToken()
  setTokenSource(() => token)
  let stored: object = { footer_message: 'Come again' }
  server.routes['receipt-settings'] = ({ body }) => {
    // A read sends no body and gets what is stored; a save replaces it.
    if (Object.keys(body).length > 0) stored = body
    return { body: { settings: stored, public_url: 'https://pos.example.lk' } }
  }
  // This page is at localhost, where no customer can follow.
  expect(getBillPublicShortUrl('#AB12CD')).toBe('')
  expect(await getBusinessReceiptSettings()).toEqual({ footer_message: 'Come again' })
  expect(getBillPublicShortUrl('#AB12CD')).toBe('https://pos.example.lk/b/AB12CD')

  await setBusinessReceiptSettings({ footer_message: 'Thank you' })
  server.isOnline = false
  // The refused save must leave no trace, which the read after the next line checks.
  await expect(setBusinessReceiptSettings({ footer_message: 'Lost' })).rejects.toThrow('You are offline.')
  // Without this the next read would come from memory, where a template stays fresh for 60
  // seconds, and wouldn't test the copy on the device.
  invalidateReceiptSettingsCache()
  expect(await getBusinessReceiptSettings()).toEqual({ footer_message: 'Thank you' })

  user.mockResolvedValue(person({ business_id: 2 }))
  // A receipt never waits for the server, also where the device has no copy.
  server.isOnline = true
  // The copies in memory and on the device belong to the first business, so the second one gets
  // null, not a stranger's template.
  expect(await getBusinessReceiptSettings({ preferCache: true })).toBeNull()

  user.mockResolvedValue(person())
  server.isOnline = true
  // An empty answer doesn't count as a template, so the device's copy is used and stays as it was.
  stored = {}
  invalidateReceiptSettingsCache()
  expect(await getBusinessReceiptSettings()).toEqual({ footer_message: 'Thank you' })
})

test('a till that stays open leads customers to the new address of a server that was restarted', async () => {
  const server = fakeServer()
  vi.spyOn(authService, 'getUser').mockResolvedValue(person())
  // The spy must be in place before the sync starts, because `restart` finds the listeners in its
  // recorded calls.
  const onStatusChange = vi.spyOn(webSocketService, 'onStatusChange')
  vi.spyOn(webSocketService, 'getStatus').mockReturnValue({ connected: true, connecting: false })
  const restart = (public_url: string) => {
    server.routes['receipt-settings'] = () => ({
      body: { settings: { footer_message: 'Hello' }, public_url },
    })
    // Plays the part of the reconnecting socket. The listener clears the memory first; otherwise
    // the second address wouldn't be fetched while the first answer is still fresh.
    for (const [listener] of onStatusChange.mock.calls) listener()
  }
  const stop = startReceiptTemplateOfflineSync()
  for (const address of ['https://old.example.lk', 'https://new.example.lk']) {
    restart(address)
    await vi.waitFor(() => expect(getBillPublicShortUrl('#AB12CD')).toBe(`${address}/b/AB12CD`))
  }
  stop()
})
