import { disablePwaServiceWorkerInNativeApp, usesBundledNativeUi } from '../foundation/shells/pageBridge'
import { lsColon } from '../foundation/slot'
import { APP_VERSION } from '../foundation/version'
import { askVersion, registerAgent } from './agents'
import { isInUse } from './isInUse'
import { recordUpdateProgress } from './progress'
import { activate } from './update/nextAgent'
import { updateState } from './update/updateState'

const BASE = import.meta.env.BASE_URL
const RELOADED = 'pwa_sw_ctrl_reload'
const GUARD_MS = 10_000

let isSetUp = false

/** Gives this device its copy of the application. Without one it works all the same, but only online. */
export function registerServiceWorker(): void {
  // While developing there is no build to copy.
  if (!globalThis.navigator?.serviceWorker || import.meta.env.DEV) return
  if (usesBundledNativeUi()) {
    disablePwaServiceWorkerInNativeApp()
    return
  }
  if (isSetUp) return
  isSetUp = true
  try {
    reloadUnderNewAgent()
    relayProgress()
    // The copy must not compete with the page for a slow line.
    if (document.readyState === 'complete') register()
    else window.addEventListener('load', register, { once: true })
    window.addEventListener('online', register)
  } catch (error) {
    console.error('[PWA] Service worker setup failed:', error)
  }
}

let isRegistering = false

async function register(): Promise<void> {
  if (isRegistering) return
  isRegistering = true
  try {
    await removeAgentsOfSiteRoot()
    const known = await navigator.serviceWorker.getRegistration(BASE)
    const registration = known && (await isCurrent(known)) ? known : await registerAgent()
    followInstallation(registration)
    registration.onupdatefound = () => followInstallation(registration)
    registration.update().catch(() => undefined)
    welcomeWaiting(registration)
    // An agent at work keeps its successor waiting, which brings a whole copy.
    if (!registration.waiting) requestPrecacheFill(registration)
  } catch (error) {
    console.error('[PWA] Service worker registration failed:', error)
  } finally {
    isRegistering = false
  }
}

/**
 * Under another address the browser would install the same agent once more, right after each update, and throw away a
 * next one that is here.
 */
const isCurrent = async ({ installing, waiting, active }: ServiceWorkerRegistration) =>
  Boolean(installing || waiting || (active && (await askVersion(active)) === APP_VERSION))

/** An agent of the whole site would also answer for this folder, with files of its own. */
async function removeAgentsOfSiteRoot(): Promise<void> {
  if (BASE === '/') return
  const registrations = await navigator.serviceWorker.getRegistrations()
  const ofRoot = registrations.filter(({ scope }) => new URL(scope).pathname === '/')
  await Promise.allSettled(ofRoot.map(registration => registration.unregister()))
}

function followInstallation(registration: ServiceWorkerRegistration): void {
  const { installing } = registration
  installing?.addEventListener('statechange', () => {
    if (installing.state === 'activated') requestPrecacheFill(registration)
    if (installing.state === 'installed' && navigator.serviceWorker.controller) welcomeWaiting(registration)
  })
}

let isWelcoming = false

/** The agent of the version that runs here already, after a reload, takes over; any other one is an update. */
async function welcomeWaiting(registration: ServiceWorkerRegistration): Promise<void> {
  if (isWelcoming) return
  isWelcoming = true
  try {
    // The browser may have found the same version by itself, and brings it a second time.
    for (let next = registration.waiting; next; next = registration.waiting) {
      if ((await askVersion(next)) !== APP_VERSION) {
        window.dispatchEvent(new Event(lsColon('sw-waiting')))
        return
      }
      await activate(next)
    }
  } catch (error) {
    console.warn('[PWA] The agent of this version takes over after the next start:', error)
  } finally {
    isWelcoming = false
  }
}

/** Has the agent mend its copy. */
export function requestPrecacheFill(registration: ServiceWorkerRegistration): void {
  if (!navigator.onLine) return
  const agent = registration.active ?? navigator.serviceWorker.controller
  agent?.postMessage({ type: 'FILL_PRECACHE' })
}

function relayProgress(): void {
  navigator.serviceWorker.addEventListener('message', ({ data, source }) => {
    if (data?.type !== 'PRECACHE_PROGRESS') return
    const address = source instanceof ServiceWorker ? source.scriptURL : ''
    const version = data.version || (address && new URL(address).searchParams.get('v'))
    const detail = recordUpdateProgress({ ...data, version })
    if (detail) window.dispatchEvent(new CustomEvent(lsColon('precache-progress'), { detail }))
  })
}

/** After an update the page follows its new agent, but never in the middle of somebody's work. */
function reloadUnderNewAgent(): void {
  const { serviceWorker } = navigator
  let former = serviceWorker.controller
  serviceWorker.addEventListener('controllerchange', async () => {
    const isFirst = !former
    former = serviceWorker.controller
    // The very first agent brings the version that is running already; so does the one after a user's reload.
    if (isFirst || !former || (await askVersion(former)) === APP_VERSION) return
    // An update that runs here reloads the window itself.
    while (isInUse() || updateState.getState().isApplying)
      await new Promise(resolve => setTimeout(resolve, 2_000))
    if (sessionStorage.getItem(RELOADED) === '1') return
    sessionStorage.setItem(RELOADED, '1')
    location.reload()
  })
  const allowReload = () => setTimeout(() => sessionStorage.removeItem(RELOADED), GUARD_MS)
  if (document.readyState === 'complete') allowReload()
  else window.addEventListener('load', allowReload, { once: true })
}
