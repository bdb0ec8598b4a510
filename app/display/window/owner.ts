import { fieldsOf } from '../../../common/display/cart'
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsColon } from '../../foundation/slot'

const HEARTBEAT_MS = 5_000
const OWNER_STALE_MS = 15_000
/** Browsers slow the timers of a till in the background to one a minute. A lock goes only with its page. */
const OWNER_LOCK = lsColon('cd_owner')

/** When each till that has opened a display was last heard of. */
const owners = deviceSetting(lsColon('cd_owners'), fieldsOf)

const liveOwners = () =>
  Object.entries(owners.read()).filter(([, at]) => Date.now() - Number(at) < OWNER_STALE_MS)

/** Tells the display that its till is there, until the window is closed or the returned function is called. */
export function startOwnerHeartbeat(customerWindow: Window): () => void {
  const tabId = Math.random().toString(36).slice(2)
  const others = () => Object.fromEntries(liveOwners().filter(([id]) => id !== tabId))
  const beat = () => (customerWindow.closed ? stop() : owners.write({ ...others(), [tabId]: Date.now() }))
  const timer = setInterval(beat, HEARTBEAT_MS)
  let release = () => {}
  const held = new Promise<void>(resolve => {
    release = resolve
  })
  function stop(): void {
    clearInterval(timer)
    release()
    owners.write(others())
  }
  navigator.locks?.request(OWNER_LOCK, { mode: 'shared' }, () => held).catch(() => {})
  beat()
  return stop
}

async function hasLiveCustomerDisplayOwner(): Promise<boolean> {
  if (liveOwners().length > 0) return true
  const locks = await navigator.locks?.query().catch(() => undefined)
  return locks?.held?.some(({ name }) => name === OWNER_LOCK) ?? false
}

/** A display does not outlive the till that opened it. One that never had such a till stays. */
export function watchOwner(onGone: () => void): () => void {
  let missed: number | undefined
  async function check(): Promise<void> {
    if (await hasLiveCustomerDisplayOwner()) missed = 0
    else if (missed !== undefined && ++missed === 2) onGone()
  }
  void check()
  const timer = setInterval(check, HEARTBEAT_MS)
  return () => clearInterval(timer)
}
