import { isServerAlive } from '../foundation/isServerAlive'
import { getOutboxCounts } from '../storage/outbox/outbox'

const PATIENCE_MS = 1_500

/** What somebody has to know before he signs out of this device; undefined when nothing speaks against it. */
export async function signOutNote(): Promise<string | undefined> {
  const [{ pending, error }, isReachable] = await Promise.all([getOutboxCounts(), isServerReachable()])
  const notes = [
    // The shop's data stay on the device, so that unsent work is only late and never lost.
    pending + error > 0 &&
      'Some sales or changes have not reached the server yet. They stay on this device and are sent after the next sign-in to this shop.',
    !isReachable &&
      'The server cannot be reached at the moment. Nobody can sign in here, or sell, until it can.',
  ]
  return notes.filter(Boolean).join(' ') || undefined
}

/** A device in the shop's own network counts as online, also while the shop has no internet. */
const isServerReachable = async () => navigator.onLine && isServerAlive({ timeoutInMs: PATIENCE_MS })
