/*
 * Starts the till as a sequence of side effects when the module is loaded. The page is prepared
 * first, then the lower modules are told where to ask for the signed-in person, then logging and
 * error capture begin, and only after that is the App rendered inside its error boundary. That
 * order lets the logger and the first screens find their sources already set. Slower upkeep is
 * left to timers and idle time, so it does not compete with the first drawing.
 */
import { createRoot } from 'react-dom/client'
import { registerServiceWorker } from '../agent/registerServiceWorker'
import { updateService } from '../agent/update/updateService'
import { authService } from '../auth/authService'
import { signedInGoogleAccount } from '../auth/google'
import { getCurrentUserContext } from '../auth/scope'
import { installApiFetchLogger, isApiDebugEnabled } from '../foundation/apiDebug'
import { installDebugErrorLogger } from '../foundation/errors/debugLog'
import { ErrorBoundary } from '../foundation/errors/ErrorBoundary'
import { installErrorCapture } from '../foundation/errors/report'
import { clearStaleChunkBurst } from '../foundation/errors/staleFiles'
import { showToast } from '../foundation/events'
import { setCloudAccountSource } from '../foundation/logger/cloud/account'
import { logger } from '../foundation/logger/logger'
import { installHorizontalWheelScroll, installScrollbarActivity } from '../foundation/pageScroll'
import { isRuntimePerfDebugEnabled } from '../foundation/perfDebug'
import { applyDevicePerfClasses } from '../foundation/performance'
import { readSetting } from '../foundation/settingsStore'
import { setAlertSessionSource } from '../foundation/shells/businessAlerts'
import { lsUnderscore } from '../foundation/slot'
import { startStorageMonitor } from '../foundation/storageMonitor'
import { APP_VERSION } from '../foundation/version'
import { whenIdle } from '../foundation/whenIdle'
import { setAuthorSource, setScopeSource } from '../storage/database/scope'
import { startOfflineDBUpkeep } from '../storage/upkeep/maintenance'
import { guardFigures } from '../ui/form/guardFigures'
import { guardTexts } from '../ui/form/scannedText'
import { installContextMenuGuard } from '../ui/page/contextMenuGuard'
import { App } from './App'
import { blockZoom } from './blockZoom'
import { reportUnhandledErrors } from './unhandledErrors'

/**
 * Counted from the start of the page. A page that is closed or reloaded sooner never records its
 * version as good.
 */
const RUNS_WELL_AFTER_MS = 15_000
const HAS_STARTED_AFTER_MS = 10_000

function preparePage(): void {
  applyDevicePerfClasses()
  // The system setting can change while the till is open, so the classes are worked out again
  // without a reload.
  matchMedia('(prefers-reduced-motion: reduce)').addEventListener('change', applyDevicePerfClasses)
  installContextMenuGuard()
  installHorizontalWheelScroll()
  installScrollbarActivity()
  blockZoom()
  guardTexts()
  guardFigures(() =>
    showToast('That looks like a barcode, and this field takes a figure. Nothing was entered.', {
      type: 'error',
    }),
  )
}

/** Lower floors cannot import who is signed in, so they are told here where to ask. */
function connectFloors(): void {
  // Functions are handed over, not values: nobody may be signed in yet, and a later change of
  // person is seen at the next call.
  setScopeSource(getCurrentUserContext)
  setAuthorSource(() => authService.user?.id)
  setCloudAccountSource(signedInGoogleAccount)
  // Without a user the empty result is passed on as it is. The token is given as a function, so it
  // is fetched when it is needed and not kept from the time of this call.
  setAlertSessionSource(async () => {
    const user = await authService.getUser()
    return user && { userId: user.id, businessId: user.business_id, getToken: () => authService.getToken() }
  })
}

function watchHealth(): void {
  silenceConsole()
  installApiFetchLogger()
  logger.start()
  installDebugErrorLogger()
  installErrorCapture()
  reportUnhandledErrors()
  // A page that does not live for ten seconds never gets here, so what was noted about its failed
  // start is still there for the next one.
  setTimeout(clearStaleChunkBurst, HAS_STARTED_AFTER_MS)
  setTimeout(() => {
    try {
      localStorage.setItem(lsUnderscore('last_good_version'), APP_VERSION)
    } catch {
      // Nobody depends on it.
    }
  }, RUNS_WELL_AFTER_MS)
  startOfflineDBUpkeep()
  whenIdle(startStorageMonitor, { atLatestMs: 8_000, otherwiseMs: 3_000 })
  // The first figure that a browser writes takes it long: not when the shop is drawn.
  whenIdle(() => void new Intl.NumberFormat(), { atLatestMs: 8_000, otherwiseMs: 3_000 })
}

/** Errors are always printed. The rest costs a weak till time, and is there for whoever asks for it. */
function silenceConsole(): void {
  // Any one of the three is enough. They are read once at the start, so switching one on later
  // takes effect after a reload.
  const isWanted =
    readSetting(lsUnderscore('enable_console')) === '1' || isRuntimePerfDebugEnabled() || isApiDebugEnabled()
  if (import.meta.env.DEV || isWanted) return
  const nothing = () => {}
  // The methods are replaced on the shared console object, which silences calls from every module
  // of the page.
  Object.assign(console, { log: nothing, info: nothing, debug: nothing, warn: nothing })
}

preparePage()
connectFloors()
watchHealth()

const root = document.getElementById('root')
if (!root) throw new Error('Root element not found')
registerServiceWorker()
updateService.init()
createRoot(root).render(
  <ErrorBoundary>
    <App />
  </ErrorBoundary>,
)
// Rendering is only scheduled by the call above, so this tells that the start was set going, not
// that the till is on the screen.
logger.info('App initialized', {
  endpoint: '/',
  extraData: {
    timestamp: new Date().toISOString(),
    userAgent: navigator.userAgent,
    online: navigator.onLine,
  },
})
