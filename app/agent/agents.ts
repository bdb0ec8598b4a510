import { APP_VERSION } from '../foundation/version'
import { updateState } from './update/updateState'

/** The agent's address names the version that it is to fetch. With another `mark` the browser makes a new agent of it. */
export function registerAgent(mark = ''): Promise<ServiceWorkerRegistration> {
  const { pendingUpdate, latestVersion } = updateState.getState()
  const version = (pendingUpdate && latestVersion) || APP_VERSION
  const base = import.meta.env.BASE_URL
  return navigator.serviceWorker.register(`${base}agent.js?v=${encodeURIComponent(version)}${mark}`, {
    scope: base,
    updateViaCache: 'none',
  })
}

/** An agent that does not answer counts as another version: a busy device gets its time. */
const ANSWER_WITHIN_MS = 20_000

/** The agent itself knows best: the server answers every address with the script that it has now. */
export function askVersion(agent: ServiceWorker): Promise<string | null> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }) => resolve(data.version)
    setTimeout(() => resolve(null), ANSWER_WITHIN_MS)
    agent.postMessage({ type: 'GET_PRECACHE_PROGRESS' }, [port2])
  })
}
