/*
 * Looks for another version at intervals and when the window comes back, writes what it learns to
 * updateState, and installs on request. Inside a capable shell the shell's check decides; on the
 * web, version.json is compared with the running version, and a difference starts the service
 * worker's download. The regular checks begin with init, while reloadApp works without it. Screens
 * read the outcome from updateState, not from the service.
 */
import { Refusal } from '../../../common/refusal'
import { callServer } from '../../foundation/api'
import { deviceSetting } from '../../foundation/deviceSetting'
import { onAppEvent } from '../../foundation/events'
import { lsColon, lsUnderscore } from '../../foundation/slot'
import { APP_VERSION } from '../../foundation/version'
import { getMeta } from '../../storage/database/meta'
import { freshMarker } from '../../storage/database/schema'
import { applyWebUpdate } from './applyWebUpdate'
import { applyNativeWebUiUpdate, checkNativeWebUiUpdate, isNativeWebUiUpdateSupported } from './nativeWebUi'
import { isFullUpdateDownloaded, requestUpdateWorker } from './nextAgent'
import { takeQuietPeriodMs } from './quietPeriod'
import { refuseDuringWork } from './refuseDuringWork'
import { updateState } from './updateState'

type Reason =
  'manual' | 'init' | 'interval' | 'visibility' | 'focus' | 'post-update-recheck' | 'worker-waiting'

interface VersionManifest {
  version?: string
  /**
   * Unknown because the JSON is unchecked: askServer takes nothing but a literal true as a yes.
   */
  forceUpdate?: unknown
  clearOfflineOnUpdate?: unknown
  buildTime?: string
}

const EVERY_MS = 60_000
const RETURN_GAP_MS = 120_000
const AFTER_FAILURE_MS = 30_000

/** The shell's own copy of the interface changes only with the shell. */
const isFixedCopy = () => window.__TAVRO_NATIVE_BUNDLE__ === true && !isNativeWebUiUpdateSupported()

/** Finds out whether there is a newer version, fetches it in the background, and changes over when it is asked to. */
export class UpdateService {
  private isStarted = false
  private isQuiet = false
  private lastCheckAt = 0
  private lastFailedAt = 0
  /**
   * These two promises are also locks: while one is set, a further call waits for it instead of
   * starting a second run.
   */
  private checking: Promise<void> | null = null
  private applying: Promise<boolean> | null = null

  init(): void {
    if (this.isStarted || isFixedCopy()) return
    this.isStarted = true
    const check = (reason: Reason) => () => void this.checkForUpdate(reason)
    if (isNativeWebUiUpdateSupported()) check('init')()
    else this.startOnWeb()
    setInterval(check('interval'), EVERY_MS)
    document.addEventListener('visibilitychange', check('visibility'))
    window.addEventListener('focus', check('focus'))
    onAppEvent('tavroNativeDeviceResume', check('focus'))
    window.addEventListener(lsColon('sw-waiting'), async () => {
      await noteDownload()
      // Another window may be changing over just now, and a request would keep the former agent at work.
      if (updateState.getState().isDownloaded) return
      // An agent can be waiting before version.json has been read. pendingUpdate is then still
      // false and so is isDownloaded, so the version is asked for first and the download judged
      // again after it.
      await this.checkForUpdate('worker-waiting')
      await noteDownload()
    })
  }

  private startOnWeb(): void {
    deviceSetting(lsUnderscore('app_version'), String).write(APP_VERSION)
    const address = new URL(location.href)
    address.searchParams.delete('_refresh')
    history.replaceState(history.state, '', address)

    const quietMs = takeQuietPeriodMs()
    // While this is set, isDue turns down every reason, even "manual".
    this.isQuiet = quietMs > 0
    setTimeout(() => {
      this.isQuiet = false
      void this.checkForUpdate(quietMs > 0 ? 'post-update-recheck' : 'init')
    }, quietMs)
  }

  /** Never fails. While one check runs, others wait for that one. */
  async checkForUpdate(reason: Reason = 'manual'): Promise<void> {
    if (!this.checking && this.isDue(reason)) {
      this.lastCheckAt = Date.now()
      this.checking = (isNativeWebUiUpdateSupported() ? askShell() : askServer())
        .catch(() => {
          this.lastFailedAt = Date.now()
        })
        .finally(() => {
          this.checking = null
        })
    }
    // With no check running and none due this is null, and the caller goes on with updateState as
    // it was.
    await this.checking
  }

  private isDue(reason: Reason): boolean {
    if (isFixedCopy() || this.applying || this.isQuiet || !navigator.onLine) return false
    // The visibility event also fires when the window is hidden, and that call ends here.
    if (document.hidden && reason !== 'manual') return false
    const isReturn = reason === 'focus' || reason === 'visibility'
    // A focus 50 seconds after the last check asks nothing. Interval checks are not held back by
    // this gap.
    if (isReturn && Date.now() - this.lastCheckAt < RETURN_GAP_MS) return false
    // After a failure every reason waits 30 seconds, "manual" included. The initial 0 lets the
    // first check through.
    return Date.now() - this.lastFailedAt >= AFTER_FAILURE_MS
  }

  /** Starts the newest version; false when a shell has none. Fails with the sentence to show. A second call joins the first. */
  reloadApp({ refreshIfCurrent = false } = {}): Promise<boolean> {
    if (this.applying) return this.applying
    updateState.setState({ isApplying: true })
    this.applying = apply(refreshIfCurrent)
    // Runs after false or a failure. After a success applying stays set, so isDue keeps refusing
    // checks until the window is gone.
    const end = () => {
      this.applying = null
      updateState.setState({ isApplying: false })
    }
    // After a success the window is on its way out.
    this.applying.then(isUpdated => isUpdated || end(), end)
    return this.applying
  }
}

async function apply(refreshIfCurrent: boolean): Promise<boolean> {
  if (isFixedCopy()) throw new Refusal('Reopen the latest Tavro Windows app to enable interface updates.')
  if (!isNativeWebUiUpdateSupported()) return applyWebUpdate().then(() => true)

  // Offline with refreshIfCurrent the shell is not asked, and the window merely reloads the build
  // it has.
  if (navigator.onLine || !refreshIfCurrent) {
    if ((await applyNativeWebUiUpdate()).updated) return true
    updateState.setState({ latestVersion: APP_VERSION, pendingUpdate: false })
  }
  if (refreshIfCurrent) {
    // On the offline path this is the first question about open work; otherwise the earlier answer
    // may be out of date.
    await refuseDuringWork('updating')
    location.reload()
  }
  return false
}

async function askShell(): Promise<void> {
  const { version, available } = await checkNativeWebUiUpdate(APP_VERSION)
  // A version that is neither on offer nor running is not named: with 2.1.0 running and 2.2.0
  // unavailable, latestVersion becomes null.
  updateState.setState({
    pendingUpdate: available,
    latestVersion: available || version === APP_VERSION ? version : null,
  })
}

async function askServer(): Promise<void> {
  const answer = await callServer<VersionManifest>(
    `${import.meta.env.BASE_URL}version.json?t=${Date.now()}`,
    {
      token: null,
      headers: { 'Cache-Control': 'no-cache, no-store, must-revalidate', Pragma: 'no-cache' },
      timeoutInMs: 8_000,
    },
  )
  if (!answer.ok) throw new Error(`Failed to fetch version: ${answer.status}`)
  const { version, buildTime = null, forceUpdate, clearOfflineOnUpdate } = answer.data
  const clears = clearOfflineOnUpdate === true
  // Another one, not a higher one: a release may be taken back.
  const pendingUpdate = Boolean(version) && version !== APP_VERSION
  // The marker is read only when the running version is the one that asks for clearing.
  // resetForUpdate looks at the same marker and skips the emptying once it is true.
  const resetRequired =
    clears &&
    version === APP_VERSION &&
    (await getMeta<boolean>(freshMarker(version).key, false, { strict: true })) !== true
  // A finished download counts for its own version alone: when 2.1.0 gives way to 2.2.0,
  // isDownloaded falls to false until noteDownload has looked again.
  updateState.setState(known => ({
    latestVersion: version || null,
    isDownloaded: known.isDownloaded && version === known.latestVersion,
    ...{
      buildTime,
      pendingUpdate,
      resetRequired,
      forceUpdate: forceUpdate === true,
      clearOfflineOnUpdate: clears,
    },
  }))
  // Not awaited, so the check ends without the download. A failure is dropped here, and the next
  // check that finds the update pending asks again.
  if (pendingUpdate) void requestUpdateWorker().then(noteDownload, () => undefined)
}

async function noteDownload(): Promise<void> {
  updateState.setState({
    isDownloaded: updateState.getState().pendingUpdate && (await isFullUpdateDownloaded()),
  })
}

export const updateService = new UpdateService()
