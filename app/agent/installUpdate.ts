import { Refusal } from '../../common/refusal'
import { isUiBusy } from '../storage/database/busy'

/** Whether the next version lies complete on this device. */
export async function isUpdateDownloaded(): Promise<boolean> {
  const registration = await navigator.serviceWorker?.getRegistration()
  return Boolean(registration?.waiting)
}

/** Fetches the newest version, waits until all of it is here, and starts it. */
export async function installUpdate(): Promise<void> {
  if (isUiBusy()) throw new Refusal('Finish the current sale before updating.')
  const registration = await navigator.serviceWorker?.getRegistration()
  if (navigator.onLine) {
    await registration?.update().catch(cause => {
      // What is here already needs no server.
      if (!registration.waiting) throw new Error('The server cannot be reached. Please try again.', { cause })
    })
  }
  if (registration?.installing) await installed(registration.installing)
  registration?.waiting?.postMessage({ type: 'SKIP_WAITING' })
  location.reload()
}

function installed(agent: ServiceWorker): Promise<void> {
  return new Promise((resolve, reject) => {
    agent.addEventListener('statechange', () => {
      if (agent.state === 'redundant') reject(new Error('The download was interrupted. Please try again.'))
      else resolve()
    })
  })
}
