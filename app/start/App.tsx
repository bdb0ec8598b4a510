import { lazy, Suspense, useEffect, useState } from 'react'
import { type SessionState, useAuth } from '../auth/session'
import { ErrorBoundary } from '../foundation/errors/ErrorBoundary'
import { ErrorDebugPanel } from '../foundation/errors/ErrorDebugPanel'
import { ErrorReportToast } from '../foundation/errors/ErrorReportToast'
import { IndexedDbBlockedWarning } from '../foundation/errors/IndexedDbBlockedWarning'
import { deleteAndRecreateDB } from '../storage/clearing'
import { AppearancePage } from '../ui/appearance/AppearancePage'
import { useAppearance } from '../ui/appearance/useAppearance'
import { Spinner } from '../ui/Spinner'
import { Toasts } from '../ui/Toasts'
import { useTheme } from '../workspace/useTheme'
import { rootScreen } from './rootScreen'
import { createServiceRunner } from './serviceRunner'
import { services } from './services'
import { useDeviceAccess } from './useDeviceAccess'

const SignIn = lazy(() => import('../auth/screens/SignIn').then(module => ({ default: module.SignIn })))
const Register = lazy(() => import('../auth/screens/Register').then(module => ({ default: module.Register })))
const FirstRunSetup = lazy(() =>
  import('../auth/screens/FirstRunSetup').then(module => ({ default: module.FirstRunSetup })),
)
const Dashboard = lazy(() => import('../workspace/Dashboard').then(module => ({ default: module.Dashboard })))

const AppearanceDialog = lazy(() =>
  import('../ui/appearance/dialog/AppearanceDialog').then(module => ({ default: module.AppearanceDialog })),
)

const LONGEST_LOADING_MS = 6_000
const showsErrorPanel = new URLSearchParams(location.search).get('debug') === 'errors'
const background = createServiceRunner(services)

/** Decides which of the few whole screens the device shows, and keeps the background services running beside them. */
export function App() {
  const session = useAuth()
  useTheme()
  const isLoading = useLoadingLimit(session.loading)
  const isAccessAllowed = useDeviceAccess(session)
  const screen = rootScreen({ ...session, isLoading, isAccessAllowed })
  const isAtWork = screen === 'setup' || screen === 'home'

  useEffect(() => background.follow(isAtWork ? session.user : null), [isAtWork, session.user])

  return (
    <>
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
      </ErrorBoundary>
      <Toasts />
      {isAtWork && <ErrorReportToast />}
      {showsErrorPanel && <ErrorDebugPanel />}
    </>
  )
}

/** Looks as the last person left it. */
function SignedOut() {
  const appearance = useAppearance()
  const [isRegistering, setRegistering] = useState(false)
  const [isLookOpen, setLookOpen] = useState(false)
  const startAgain = () => location.reload()
  return (
    <AppearancePage appearance={appearance}>
      {isRegistering ? (
        <Register onRegisterSuccess={startAgain} onShowLogin={() => setRegistering(false)} />
      ) : (
        <SignIn
          onLoginSuccess={startAgain}
          onShowRegister={() => setRegistering(true)}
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

function Waiting() {
  return (
    <div className="grid h-dvh place-items-center">
      <Spinner size={40} label="Loading" />
    </div>
  )
}

/** A local database that never answers must not keep the sign-in screen away for good. */
function useLoadingLimit(isLoading: SessionState['loading']): boolean {
  const [isOver, setOver] = useState(false)
  useEffect(() => {
    setOver(false)
    if (!isLoading) return
    const timer = setTimeout(() => {
      console.warn('App loading timeout - forcing display')
      setOver(true)
    }, LONGEST_LOADING_MS)
    return () => clearTimeout(timer)
  }, [isLoading])
  return isLoading && !isOver
}
