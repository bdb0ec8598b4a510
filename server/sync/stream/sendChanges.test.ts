/*
 * Checks that catching up takes turns by founder, so that a crowd of one founder's devices can't
 * hold up a device of another.
 */
import { expect, test, vi } from 'vitest'
import type { DeviceSocket } from '../../accounts/deviceSockets'
import { askFor } from '../../database/askers'
import type { Database } from '../../database/database'
import { StreamDevice } from './device'
import type { Feed } from './feed'
import { sendChanges } from './sendChanges'

test('however many devices of one founder have missed something, those of others come to the present', async () => {
  // Never settles: each read that starts keeps its turn for good, so no place comes free by
  // itself.
  const readMissed = vi.fn(() => new Promise(() => {}))
  const comeBack = (founder: string, businessId: number) => {
    const device = new StreamDevice({} as Database, {} as DeviceSocket, { businessId, branchId: null })
    const start = { no: 0, time: new Date(0) }
    void askFor([founder], () => sendChanges(device, { readMissed } as unknown as Feed, start, 0))
  }
  for (let device = 0; device < 20; device++) comeBack('founder 1', 1)
  comeBack('founder 2', 2)
  // Four for founder 1, whose other 16 devices still wait, and one for founder 2, who came last.
  await vi.waitFor(() => expect(readMissed).toHaveBeenCalledTimes(5))
  expect(readMissed).toHaveBeenLastCalledWith(
    { businessId: 2, branchId: null },
    expect.anything(),
    500,
    expect.anything(),
  )
})
