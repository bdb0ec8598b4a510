import { DISPLAY_PATH } from '../../../common/display/media'
import { Refusal } from '../../../common/refusal'
import type { SessionUser } from '../../auth/types'
import { callServer, readSessionToken } from '../../foundation/api'
import { findTillKey } from '../../foundation/device'

const ANNOUNCE_EVERY_MS = 90_000

/** A new token for a display of this till. */
export async function fetchCustomerDisplayToken(): Promise<string> {
  if (!(await readSessionToken())) throw new Refusal('Please log in to open the customer display.')
  const answer = await callServer<{ token?: string } | null>(`${DISPLAY_PATH}/token`, {
    body: { till_key: findTillKey() },
  })
  if (!answer.ok)
    throw new Refusal('Could not open the customer display. Check that you are online and logged in.')
  if (!answer.data?.token) throw new Refusal('The server did not return a customer display link.')
  return answer.data.token
}

export const announcedName = (user: SessionUser) =>
  (user.full_name || user.username || user.email || 'POS').trim()

/** Only without `auto`, when somebody has asked for it, does the server list the till. */
export const announceTill = (user: SessionUser, { auto = false } = {}) =>
  callServer(`${DISPLAY_PATH}/register-looking`, {
    body: { device_name: announcedName(user), auto, till_key: findTillKey() },
  })

/** Ends the pairing of every display of this till. */
export const disconnectDisplays = () =>
  callServer(`${DISPLAY_PATH}/disconnect`, { body: { till_key: findTillKey() } })

export function keepTillAnnounced(user: SessionUser): () => void {
  const announce = () => void announceTill(user, { auto: true })
  announce()
  const timer = setInterval(announce, ANNOUNCE_EVERY_MS)
  return () => clearInterval(timer)
}
