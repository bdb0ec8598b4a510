import { callServer } from '../foundation/api'
import { getOrCreatePosDeviceId } from '../foundation/device'
import { authService } from './authService'

/** Offline nobody is blocked: the till must sell. Fails when the server cannot be asked. */
export async function isDeviceBlocked(): Promise<boolean> {
  if (!navigator.onLine) return false
  const token = await authService.getToken()
  if (!token) return false
  const device = encodeURIComponent(getOrCreatePosDeviceId())
  const answer = await callServer<{ blocked?: boolean }>(
    `/api/v1/sync/device-access?client_device_id=${device}`,
    { token, timeoutInMs: 8_000 },
  )
  if (!answer.ok) throw new Error('Could not check this device')
  return Boolean(answer.data?.blocked)
}
