import { authService } from '../../auth/authService'
import { showToast } from '../../foundation/events'
import { IDB_NAMES } from '../../foundation/slot'
import { reloadUnasked } from '../../ui/layers/unsavedWork'
import { pullClient } from '../pull/pullClient'
import { syncV3Client } from '../stream/client'

// The sync knows its position and the numbers of what it is sending. Written over other data, the first would skip
// changes for good, and the second would mark unsent changes as sent.

type News = 'replacing' | 'replaced' | 'unchanged'

const NAME = `${IDB_NAMES.offline}:replaced`
let channel: BroadcastChannel | undefined

/** One for both directions, since a channel does not hear itself. */
function otherWindows(): BroadcastChannel {
  channel ??= new BroadcastChannel(NAME)
  return channel
}

const TELL_AFTER_MS = 2_000
const LONGEST_MS = 60 * 60_000
const BEING_REPLACED =
  'The data on this device are being replaced. You can sell again as soon as that is done.'
let telling: ReturnType<typeof setTimeout> | undefined
let isTold = false

/** A large backup takes minutes, in which every sale waits: whoever makes one reads why. */
function holdWindow(isOn: boolean): void {
  syncV3Client.hold(isOn)
  pullClient.hold(isOn)
  clearTimeout(telling)
  const tell = (message: string, duration?: number) => showToast(message, { topic: NAME, duration })
  if (isTold && !isOn) tell('You can sell again.')
  isTold = false
  if (!isOn) return
  telling = setTimeout(() => {
    isTold = true
    tell(BEING_REPLACED, LONGEST_MS)
  }, TELL_AFTER_MS)
}

/** Gives the function that frees it. Plain http has no locks. */
function takeLock(name: string): Promise<() => void> {
  if (!navigator.locks) return Promise.resolve(() => {})
  return new Promise(taken => {
    void navigator.locks.request(name, () => new Promise<void>(free => taken(free)))
  })
}

/**
 * Runs `work`, which replaces the whole local database, while no window sends or receives. After a success the sync
 * stays still until the caller reloads the page, and the other windows reload by themselves.
 */
export async function replaceLocalData<T>(work: () => Promise<T>): Promise<T> {
  const tell = (news: News) => otherWindows().postMessage(news)
  // In the order in which a pass of the sync takes them.
  const locks = [
    await takeLock(`pos-sync:${IDB_NAMES.offline}:${authService.user?.id}`),
    await takeLock(`outbox:${IDB_NAMES.offline}`),
    await takeLock(NAME),
  ]
  holdWindow(true)
  tell('replacing')
  try {
    const result = await work()
    tell('replaced')
    return result
  } catch (error) {
    tell('unchanged')
    holdWindow(false)
    for (const free of locks) free()
    throw error
  }
}

/** This window's part when another one replaces the data. Gives the function that ends it. */
export function followReplacements(): () => void {
  let isWaiting = false
  otherWindows().onmessage = ({ data }: MessageEvent<News>) => {
    isWaiting = data === 'replacing'
    if (data === 'replaced') return reloadUnasked()
    holdWindow(isWaiting)
    // That window may be closed before it says how it has ended.
    if (isWaiting) void navigator.locks?.request(NAME, () => isWaiting && reloadUnasked())
  }
  return () => {
    otherWindows().onmessage = null
  }
}
