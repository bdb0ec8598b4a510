import { Refusal } from '../../../common/refusal'
import { askVersion, registerAgent } from '../agents'
import { updateState } from './updateState'

const DOWNLOAD_WITHIN_MS = 90_000
const TAKE_OVER_WITHIN_MS = 8_000
const MORE_TRIES = 2
const DOWNLOAD_ENDS: ServiceWorkerState[] = ['installed', 'activating', 'activated', 'redundant']

const findRegistration = async () => navigator.serviceWorker?.getRegistration(import.meta.env.BASE_URL)

const isLatest = async (agent: ServiceWorker | null | undefined) =>
  !!agent && (await askVersion(agent)) === updateState.getState().latestVersion

/** Another window may have put it into use already. */
export async function isFullUpdateDownloaded(): Promise<boolean> {
  const registration = await findRegistration().catch(() => undefined)
  return !registration?.installing && isLatest(registration?.waiting ?? registration?.active)
}

/** Starts the download of the newest version, unless it is here or on its way. */
export async function requestUpdateWorker(): Promise<void> {
  const registration = await findRegistration()
  const { pendingUpdate } = updateState.getState()
  if (!registration || !navigator.onLine || registration.installing) return
  if (pendingUpdate && (await isFullUpdateDownloaded())) return
  // Whoever asks for it, the browser joins these into one download. A new address would begin a second one behind it,
  // which takes the place of the first in the moment when that takes over.
  await registration.update()
  if (pendingUpdate && !registration.installing && !(await isFullUpdateDownloaded())) await registerAgent()
}

/** Resolves with the first of these states that the agent reaches, or with the one that it has when time is up. */
function reach(
  agent: ServiceWorker,
  states: ServiceWorkerState[],
  withinMs: number,
): Promise<ServiceWorkerState> {
  return new Promise(resolve => {
    const look = () => states.includes(agent.state) && resolve(agent.state)
    agent.addEventListener('statechange', look)
    setTimeout(() => resolve(agent.state), withinMs)
    look()
  })
}

/** Waits until all of the newest version is on this device. Gives its agent, if that has yet to take over. */
export async function downloadUpdate(): Promise<ServiceWorker | null> {
  const registration = await findRegistration()
  if (!registration) return null
  await requestUpdateWorker().catch(cause => {
    // What is here already needs no server, and neither does a fresh start of the same version.
    if (updateState.getState().pendingUpdate && !registration.waiting)
      throw new Refusal('Could not download the update. Check your connection and try again.', { cause })
  })
  if (registration.installing) {
    const state = await reach(registration.installing, DOWNLOAD_ENDS, DOWNLOAD_WITHIN_MS)
    if (state === 'redundant') throw new Refusal('The update download failed. Try again.')
    if (!DOWNLOAD_ENDS.includes(state))
      throw new Refusal('The update is still downloading. Try again shortly.')
  }
  const { waiting, active } = registration
  if (!updateState.getState().pendingUpdate || (await isLatest(waiting ?? active))) return waiting
  throw new Refusal(
    waiting
      ? 'The latest update is still downloading. Try again shortly.'
      : 'The new version is not ready yet. Try again shortly.',
  )
}

async function takesOver(agent: ServiceWorker): Promise<boolean> {
  await reach(agent, DOWNLOAD_ENDS, DOWNLOAD_WITHIN_MS)
  agent.postMessage({ type: 'SKIP_WAITING' })
  const state = await reach(agent, ['activated', 'redundant'], TAKE_OVER_WITHIN_MS)
  // While it activates, the browser holds pages back for it.
  return state === 'activated' || state === 'activating'
}

/**
 * The browser stops the former agent once for each successor. A request of any window in that very moment wakes it
 * again, and the successor then waits for minutes. A new one, which finds its files here, gets a new turn.
 */
export async function activate(agent: ServiceWorker): Promise<void> {
  if (await takesOver(agent)) return
  for (let tries = 0; tries < MORE_TRIES; tries++) {
    const registration = await registerAgent(`&try=${Date.now()}`).catch(() => null)
    const another = registration?.installing ?? registration?.waiting
    if (another && (await takesOver(another))) return
  }
  throw new Refusal('The update could not activate. Try again.')
}
