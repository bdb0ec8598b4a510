/*
 * Puts together the top of the app: it reads the session, device access and time zone, lets
 * rootScreen choose a whole screen from them, and draws that screen with the banners, dialogs and
 * toasts around it. The background services follow the signed-in user separately from what is
 * drawn. Signed-out visitors get a small set of pages of their own, switched by local state. Most
 * screens are loaded on demand, with a spinner in the last used theme until they are there.
 */
import { Suspense, useEffect, useRef, useState } from 'react'
import { notifyNativeWebUiReady } from '../agent/update/nativeWebUi'
import { UpdateBanner } from '../agent/update/UpdateBanner'
import { UpdatePopup } from '../agent/update/UpdatePopup'
import { type SessionState, useAuth } from '../auth/session'
import { readDisplayToken, takeTokenFromAddress } from '../display/pairing/token'
import { ErrorBoundary } from '../foundation/errors/ErrorBoundary'
import { ErrorDebugPanel } from '../foundation/errors/ErrorDebugPanel'
import { ErrorReportToast } from '../foundation/errors/ErrorReportToast'
import { IndexedDbBlockedWarning } from '../foundation/errors/IndexedDbBlockedWarning'
import { readSetting } from '../foundation/settingsStore'
import { renewNativeBusinessAlerts } from '../foundation/shells/businessAlerts'
import {
  isWindowsDeviceApp,
  openNativeAppSettings,
  supportsNativeAppSettings,
} from '../foundation/shells/nativeDevice'
import { deleteAndRecreateDB } from '../storage/upkeep/clearing'
import { Spinner } from '../ui/controls/Spinner'
import { Toasts } from '../ui/layers/Toasts'
import { leavePage, reloadUnasked } from '../ui/layers/unsavedWork'
import { lazily } from '../ui/page/lazily'
import { AppearancePage } from '../workspace/appearance/AppearancePage'
import { useAppearance } from '../workspace/appearance/useAppearance'
import { useTheme } from '../workspace/useTheme'
import { AppSettingsHost } from './desktop/AppSettingsHost'
import { DesktopWindowChrome } from './desktop/DesktopWindowChrome'
import { rootScreen } from './rootScreen'
import { useBusinessTimeZone } from './useBusinessTimeZone'
import { useDeviceAccess } from './useDeviceAccess'

/**
 * The screens below are imported only when first drawn, so a device that needs just one of them
 * does not fetch the rest at the start.
 */
const SignIn = lazily(() => import('../auth/screens/SignIn'), 'SignIn')
const SignInAgain = lazily(() => import('../auth/screens/SignInAgain'), 'SignInAgain')
const Register = lazily(() => import('../auth/screens/Register'), 'Register')
const FirstRunSetup = lazily(() => import('../auth/screens/FirstRunSetup'), 'FirstRunSetup')
const Dashboard = lazily(() => import('./shop'), 'Dashboard')

const PublicChequePrintingPage = lazily(
  () => import('../printing/cheques/PublicChequePrintingPage'),
  'PublicChequePrintingPage',
)

const AppearanceDialog = lazily(
  () => import('../workspace/appearance/dialog/AppearanceDialog'),
  'AppearanceDialog',
)

const PublicAddressPage = lazily(() => import('../printing/addresses/PublicAddressPage'), 'PublicAddressPage')

const CustomerDisplayPage = lazily(() => import('../display/CustomerDisplayPage'), 'CustomerDisplayPage')

const LONGEST_LOADING_MS = 6_000
/**
 * Read once from the address: ?debug=errors shows the panel for as long as this page is open.
 */
const showsErrorPanel = new URLSearchParams(location.search).get('debug') === 'errors'

/** Decides which of the few whole screens the device shows, and keeps the background services running beside them. */
export function App() {
  const session = useAuth()
  useTheme()
  // The limit applies to the session alone. A missing time zone is added to the loading state
  // afterwards, so it still counts as loading when the limit has passed.
  const isLoading = useLoadingLimit(session.loading)
  const isAccessAllowed = useDeviceAccess(session)
  const hasTimeZone = useBusinessTimeZone(session.user)
  const screen = rootScreen({ ...session, isLoading: isLoading || !hasTimeZone, isAccessAllowed })
  // Both screens belong to a signed-in person, and the sign-in dialog for a held session and the
  // error report toast depend on it.
  const isAtWork = screen === 'setup' || screen === 'home'

  // A held session passes null, so the services stop following the user until he has signed in
  // again, although his screen stays in place.
  useBackgroundServices(isAtWork && !session.isHeld ? session.user : null)

  // The desktop shell waits longer: its interface has started only when somebody can work with it.
  const hasStarted = !isWindowsDeviceApp() || screen !== 'loading'
  // Outside the desktop shell this runs right after the first drawing. In the shell it waits until
  // the loading screen is gone.
  useEffect(() => {
    if (hasStarted) notifyNativeWebUiReady()
  }, [hasStarted])

  // Fetched while the server is asked about this device.
  const isSignedIn = session.user !== null
  // The same module as the Dashboard's. An import is loaded once and shared, so by the time the
  // home screen is chosen its code may already be there.
  useEffect(() => {
    if (isSignedIn) void import('./shop')
  }, [isSignedIn])

  // The window chrome and the toasts lie outside the error boundary, so they remain when a screen
  // fails. The renewed sign-in has a Suspense of its own: while its code loads, the screen beneath
  // is not replaced by the spinner and keeps its state.
  return (
    <>
      <DesktopWindowChrome />
      <ErrorBoundary>
        <Suspense fallback={<Waiting />}>
          {screen === 'loading' && <Waiting />}
          {screen === 'signedOut' && <SignedOut />}
          {screen === 'setup' && session.user && <FirstRunSetup user={session.user} />}
          {screen === 'home' && (
            <>
              <IndexedDbBlockedWarning repair={deleteAndRecreateDB} />
              <Dashboard />
            </>
          )}
        </Suspense>
        {isAtWork && session.isHeld && session.user && (
          <Suspense>
            <SignInAgain user={session.user} />
          </Suspense>
        )}
        {screen !== 'loading' && <UpdatePopup />}
        {(screen === 'signedOut' || screen === 'setup') && (
          <UpdateBanner className="fixed inset-x-3 top-3 z-20 mx-auto max-w-120" />
        )}
        <AppSettingsHost />
      </ErrorBoundary>
      <Toasts />
      {isAtWork && <ErrorReportToast />}
      {showsErrorPanel && <ErrorDebugPanel />}
    </>
  )
}

/**
 * Hands the current user to the background services, and null when there is none.
 */
function useBackgroundServices(user: SessionState['user']): void {
  const hasRun = useRef(false)
  useEffect(() => {
    // Until somebody has signed in there is nothing to stop, so the large module is not fetched
    // just for the sign-in screen. After the first user, null must get through, or the services
    // would go on for the person who left.
    if (!user && !hasRun.current) return
    hasRun.current = true
    void import('./shop').then(({ background }) => background.follow(user))
  }, [user])
}

/** By the link that it was opened with, or since an earlier day. */
function isPairedDisplay(): boolean {
  // The address comes first, so that a device opened by a pairing link is found to be paired on
  // this very start.
  takeTokenFromAddress()
  return readDisplayToken() !== ''
}

/** Looks as the last person left it. */
function SignedOut() {
  const appearance = useAppearance()
  const [isRegistering, setRegistering] = useState(false)
  const [isPrintingCheques, setPrintingCheques] = useState(false)
  const [isLookOpen, setLookOpen] = useState(false)
  const [isPrintingAddresses, setPrintingAddresses] = useState(false)
  // Given as a function, not as its result, so that the address and the stored token are looked at
  // for the first drawing and not at each later one.
  const [isDisplay, setDisplay] = useState(isPairedDisplay)
  // Without a session they end, also when its data were deleted rather than signed out of.
  useEffect(() => {
    // The outcome changes nothing on this screen, so a failure is swallowed and does not become an
    // unhandled rejection.
    void renewNativeBusinessAlerts().catch(() => {})
  }, [])
  // The customer display comes before all else and is drawn without the appearance wrapper. Going
  // back only clears the flag here, and the sign-in screen follows.
  if (isDisplay)
    return <CustomerDisplayPage canSearch canScan startsSearching onBack={() => setDisplay(false)} />
  // Back is handed to leavePage as a callback, as with the cheques below, so the page closes only
  // when leavePage calls it.
  if (isPrintingAddresses) {
    return (
      <AppearancePage appearance={appearance}>
        <PublicAddressPage onBack={() => leavePage(() => setPrintingAddresses(false))} />
      </AppearancePage>
    )
  }
  // Cheque printing wins over registering, and sign-in is what remains when neither is open. The
  // app settings entry is undefined where the device offers no such settings. The appearance
  // dialog lies over whichever page is shown, and its empty Suspense keeps that page visible while
  // the dialog loads.
  return (
    <AppearancePage appearance={appearance}>
      {isPrintingCheques ? (
        <PublicChequePrintingPage onBack={() => leavePage(() => setPrintingCheques(false))} />
      ) : isRegistering ? (
        <Register onRegisterSuccess={reloadUnasked} onShowLogin={() => setRegistering(false)} />
      ) : (
        <SignIn
          onLoginSuccess={reloadUnasked}
          onOpenAddressPrinting={() => setPrintingAddresses(true)}
          onShowRegister={() => setRegistering(true)}
          onOpenAppSettings={
            supportsNativeAppSettings() ? () => openNativeAppSettings(appearance) : undefined
          }
          onOpenDisplayScanner={() => setDisplay(true)}
          onOpenChequePrinting={() => setPrintingCheques(true)}
          onOpenAppearance={() => setLookOpen(true)}
        />
      )}
      {isLookOpen && (
        <Suspense>
          <AppearanceDialog onClose={() => setLookOpen(false)} />
        </Suspense>
      )}
    </AppearancePage>
  )
}

/** What was shown last, see entry.ts. The person's own theme is known only when his page is here. */
const lastTheme = readSetting('tavro_last_theme') ?? undefined

/**
 * Serves as the loading screen and as the fallback for screens whose code is still on its way, so
 * the change from one to the other is not seen. Without a stored theme the attribute is left out.
 */
function Waiting() {
  return (
    <div data-theme={lastTheme} className="grid h-dvh place-items-center bg-bg text-ink">
      <Spinner size={40} label="Loading" />
    </div>
  )
}

/** A local database that never answers must not keep the sign-in screen away for good. */
function useLoadingLimit(isLoading: SessionState['loading']): boolean {
  // Tells whether the present stretch of loading has used up its time.
  const [isOver, setOver] = useState(false)
  useEffect(() => {
    // Each new stretch of loading starts with its full time, even when an earlier one ran out.
    setOver(false)
    if (!isLoading) return
    const timer = setTimeout(() => {
      console.warn('App loading timeout - forcing display')
      setOver(true)
    }, LONGEST_LOADING_MS)
    // Loading that ends after 2 seconds clears the timer, so neither the warning nor the forced
    // display comes later.
    return () => clearTimeout(timer)
  }, [isLoading])
  // With loading that takes 10 seconds this turns false after 6, and with loading that takes 2 it
  // turns false after 2.
  return isLoading && !isOver
}
