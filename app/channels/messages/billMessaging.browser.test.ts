/*
 * Checks in a real browser which way a bill takes to WhatsApp: through the server, through the
 * native bridge, or through a browser tab. The server is faked at `fetch` and the bridge is a
 * mock, so the tests count calls on both to see which way was taken.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { fakeServer, newToken } from '../../auth/testing'
import { setTokenSource } from '../../foundation/api'
import { setGeneralSettings } from '../../foundation/generalSettings'
import { openBillOnWhatsApp } from './billMessaging'

const bill = { sale_number: '#A00017', business_id: 1, branch_id: 2, customer_phone: '0771234567', items: [] }
const openWhatsApp = vi.fn(async () => ({ ok: true }))

// The bridge is set anew each time because the second test removes it.
beforeEach(() => {
  localStorage.clear()
  openWhatsApp.mockClear()
  window.TavroNativeBridge = { postMessage() {}, openWhatsApp }
  const token = newToken()
  setTokenSource(() => token)
})

test('the server sends the bill where the branch wishes it, also one that is still on its way; else WhatsApp opens', async () => {
  const server = fakeServer()
  const network = vi.mocked(window.fetch)
  const answer = network.getMockImplementation() ?? fetch
  // Races the fake answer against the abort signal, so that a request given up on fails here too
  // instead of waiting for the fake to finish.
  network.mockImplementation((address, init) => {
    const givenUp = new Promise<never>((_, reject) => init?.signal?.addEventListener('abort', reject))
    return Promise.race([answer(address, init), givenUp])
  })
  // As slow as the server may be once the bill has reached it: given up on, it would send it all the same.
  server.routes['whatsapp-bills'] = async () => {
    if (server.count('whatsapp-bills') < 3) return { status: 409 }
    // 2200 ms is longer than the 1800 ms within which a 409 is asked again, yet shorter than the
    // 3000 ms one request may take. A limit on the whole exchange instead of on each request would
    // fail here.
    await new Promise(resolve => setTimeout(resolve, 2200))
    return {}
  }
  await openBillOnWhatsApp(bill)
  // The relay is not switched on yet: the server is not asked, and the bridge opens WhatsApp once.
  expect([server.count('whatsapp-bills'), openWhatsApp.mock.calls.length]).toEqual([0, 1])

  setGeneralSettings({ openclawBillServerRelay: true })
  expect(await openBillOnWhatsApp(bill)).toBe('The bill was sent on WhatsApp.')
  // Still one, from the first bill: the server sent the second, so WhatsApp must not open for it.
  expect(openWhatsApp).toHaveBeenCalledTimes(1)

  // Only a 409 is asked again, so a 503 leads straight to WhatsApp and the count rises to two.
  server.routes['whatsapp-bills'] = () => ({ status: 503, body: {} })
  await openBillOnWhatsApp(bill)
  expect(openWhatsApp).toHaveBeenCalledTimes(2)
})

test('where the browser opens no tab by itself, a button opens WhatsApp Web', async () => {
  window.TavroNativeBridge = undefined
  // A window that keeps the focus stands for an app that did not open, and `open` giving null for
  // a tab the browser held back.
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  await openBillOnWhatsApp(bill)
  const button = page.getByRole('button', { name: 'Open WhatsApp Web' })
  await expect.element(button).toBeVisible()
  expect(open).toHaveBeenCalledTimes(1)
  await button.click()
  await expect.poll(() => open.mock.calls.length).toBe(2)
})
