import { authService } from '../../auth/authService'
import { readMemberships } from '../../auth/openBranches'
import { posScopeKey } from '../../data/tillScope'
import { isServerAlive } from '../../foundation/isServerAlive'
import { syncV3Client } from '../../sync/stream/client'

const LOOK_EVERY_MS = 200
const ASK_EVERY_MS = 2_000
/** Longer than it takes to notice that no WebSocket gets through. */
const LONGEST_MS = 40_000

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/** Where it was waited in vain: whoever is there sells with what this device knows, and does not wait again. */
let givenUp: string | null = null

/**
 * A new device does not know yet who has a PIN, nor which drawers are open: both come right before the membership of
 * whoever has signed in. It says that it waits, and does so only while a server answers.
 */
export async function untilCashiersAreHere(onWait: () => void): Promise<void> {
  const scope = posScopeKey(authService.user)
  const isComing = async () =>
    syncV3Client.isInitialInProgress() && givenUp !== scope && !(await isMemberHere())
  if (!(await isComing())) return
  onWait()
  const end = new AbortController()
  const giveUp = () => {
    if (!end.signal.aborted) givenUp = scope
  }
  const timer = setTimeout(giveUp, LONGEST_MS)
  void untilServerIsSilent(end.signal).then(giveUp)
  while (await isComing()) await pause(LOOK_EVERY_MS)
  clearTimeout(timer)
  end.abort()
}

/** A busy device is slow to hear an answer, so a single lost one says nothing, nor do several while the stream is open. */
async function untilServerIsSilent(signal: AbortSignal): Promise<void> {
  const isThere = async () =>
    (navigator.onLine && syncV3Client.isConnected()) || (await isServerAlive({ signal }))
  while ((await isThere()) || (await isThere())) await pause(ASK_EVERY_MS)
}

async function isMemberHere(): Promise<boolean> {
  const user = await authService.getUser()
  if (!user?.business_id || user.is_platform_owner) return true
  const isOwn = (row: { user_id?: unknown; business_id?: unknown }) =>
    Number(row.user_id) === user.id && Number(row.business_id) === Number(user.business_id)
  return (await readMemberships()).some(isOwn)
}
