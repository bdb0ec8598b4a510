/*
 * Runs the store against a stubbed session and a stubbed fetch that keeps the last body sent as
 * the state of the server, so one offline change can be followed through the later syncs.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { authService } from '../../../../auth/authService'
import type { SessionUser } from '../../../../auth/types'
import { localDesign, savePrintDesign, syncDesign } from './designStore'

const LOGO = 'data:image/png;base64,AAAA'

afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
})

test('changes made offline on a new device are laid over the design of the business, once', async () => {
  let server: object = {
    by_amount: { '500.00': 'mint' },
    logo: LOGO,
    style: { margin: 8, cellSize: 2 },
    updated_at: 'now',
  }
  vi.spyOn(authService, 'getUser').mockResolvedValue({ business_id: 7 } as SessionUser)
  const network = vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('No network'))
  savePrintDesign(7, { style: { gap: 3 }, byAmount: { '900.00': 'sky' } }, 'Using Sky')
  // Syncs take turns, so awaiting this one also waits for the attempt that savePrintDesign has
  // already begun.
  await syncDesign(7)

  network.mockImplementation(async (_, request) => {
    if (request?.body) server = { ...JSON.parse(String(request.body)), updated_at: 'now' }
    return Response.json(server)
  })
  await syncDesign(7)
  expect(server).toMatchObject({
    by_amount: { '500.00': 'mint', '900.00': 'sky' },
    logo: LOGO,
    style: { margin: 8, gap: 3 },
  })

  // Nothing is unsent any more, so the newer values of the server win; a name left in the list
  // would lay gap 3 over 1 again.
  server = { ...server, logo: '', style: { gap: 1 } }
  await syncDesign(7)
  expect(localDesign(7).read()).toMatchObject({ logo: '', style: { gap: 1 }, unsent: [] })
})
