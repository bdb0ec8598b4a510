import { callServer } from '../foundation/api'
import { getOrCreatePosDeviceId } from '../foundation/device'
import { authService } from './authService'

/** Left in the window's session store; read once by the sign-in screen, which then explains why nobody is signed in. */
export const BLOCKED_NOTICE_KEY = 'tavro_device_blocked_notice'

export const BLOCKED = 'This device is blocked. Ask the shop owner to unblock it before signing in.'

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

interface LoginOnDevice {
  user_id: number
  client_device_id: string
  device: string
}

/** Signs a person out of a device, now or when it comes back, and keeps him off it until it is unblocked. */
export const revokeOnlineSession = (login: LoginOnDevice) =>
  changeAccess('revoke', login, 'Could not revoke this login')

export const unblockOnlineDevice = (login: LoginOnDevice) =>
  changeAccess('unblock', login, 'Could not unblock this device')

async function changeAccess(action: string, login: LoginOnDevice, fallback: string): Promise<void> {
  const { user_id, client_device_id, device } = login
  const body = { user_id, client_device_id, device }
  const answer = await callServer(`/api/v1/sync/online-sessions/${action}`, { body, fallback })
  if (!answer.ok) throw new Error(answer.message)
}
