import { IDB_NAMES } from '../../foundation/slot'
import type { StoredChanges, StoredKind } from './changes'

interface Follower {
  kinds: readonly StoredKind[]
  listener: (changes: StoredChanges) => void
}

const followers = new Set<Follower>()
let channel: BroadcastChannel | undefined

/** Opened at first need: rules that only import storage run without a browser. */
function otherWindows(): BroadcastChannel | undefined {
  if (channel || typeof window === 'undefined') return channel
  channel = new BroadcastChannel(`${IDB_NAMES.offline}:stored`)
  channel.onmessage = ({ data }: MessageEvent<StoredChanges>) => tell(data)
  return channel
}

/**
 * Calls the listener after every commit that touched one of these kinds, whichever window or worker made it, until
 * the returned function is called. In the writer's window that is before the writer goes on, so a cache that forgets
 * here never gives out what was just replaced. A sale waits for it: to read something, use `followStored`.
 */
export function onStored<Of extends StoredKind>(
  kinds: readonly Of[],
  listener: (changes: StoredChanges<Of>) => void,
): () => void {
  const follower = { kinds, listener }
  followers.add(follower)
  otherWindows()
  return () => void followers.delete(follower)
}

/**
 * For storage alone, right before a commit: a window that is closed in that moment tells nobody afterwards, and the
 * others would go on without what it has stored. Whoever reads at once waits for the end of the commit.
 */
export function announceCommit(changes: StoredChanges): void {
  if (Object.keys(changes).length > 0) otherWindows()?.postMessage(changes)
}

/** For storage alone, after a commit. */
export function announceStored(changes: StoredChanges): void {
  announceCommit(changes)
  tell(changes)
}

function tell(changes: StoredChanges): void {
  for (const { kinds, listener } of [...followers]) {
    try {
      if (kinds.some(kind => changes[kind])) listener(changes)
    } catch (error) {
      // What is stored is stored: the writer must not take this for a failure of its own.
      console.error('A listener for stored changes failed:', error)
    }
  }
}
