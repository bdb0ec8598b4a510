/*
 * Holds the three panels on which somebody signs in: the form, the password reset and the mobile
 * verification. On opening it first completes a Google sign-in that was under way and, if that
 * brings nothing, looks for a session that still lives; both ways lead to onLoginSuccess. The user
 * name and the notice are kept here and not in the form, so they outlast a change of panel. A
 * blocked device gives its reason through the same notice.
 */
import { useEffect, useLayoutEffect, useState } from 'react'
import { onAppEvent } from '../../foundation/events'
import { authService } from '../authService'
import { BLOCKED, BLOCKED_NOTICE_KEY } from '../deviceAccess'
import { cancelGoogleSignIn, completeGoogleSignIn, type GoogleResult, isGoogleSignInPending } from '../google'
import { SessionEndedError } from '../heldSession'
import type { Session } from '../types'
import { Frame } from './Frame'
import { MobileVerificationPanel } from './MobileVerificationPanel'
import { PasswordResetPanel } from './PasswordResetPanel'
import { SignInForm } from './SignInForm'
import { type SignInToolActions, SignInTools } from './SignInTools'

interface SignInProps extends SignInToolActions {
  /** Without a session: one was here already. */
  onLoginSuccess: (session?: Session) => void
  onShowRegister?: () => void
  /** Shown to somebody who connects an AI application to the shop. */
  connectorSignIn?: boolean
}

/** Said once to whoever was signed out because the owner blocked this device. */
function takeBlockedNotice(): string {
  // Reading uses the flag up: the second call gives '' unless it was set again in between, so the
  // notice does not come back at a later visit.
  const isBlocked = sessionStorage.getItem(BLOCKED_NOTICE_KEY) === '1'
  sessionStorage.removeItem(BLOCKED_NOTICE_KEY)
  return isBlocked ? BLOCKED : ''
}

export function SignIn({ onLoginSuccess, onShowRegister, connectorSignIn, ...tools }: SignInProps) {
  const [panel, setPanel] = useState<'form' | 'reset' | 'mobile'>('form')
  const [username, setUsername] = useState('')
  const [notice, setNotice] = useState('')
  const [isReturning, setReturning] = useState(isGoogleSignInPending)

  function takeGoogleResult(result: GoogleResult) {
    // A result without a session means that the person is not in yet; the mobile panel then
    // reports the session itself.
    if ('session' in result) onLoginSuccess(result.session)
    else setPanel('mobile')
  }

  // The reason may arrive before or after the end of the session that it explains.
  useLayoutEffect(() => {
    const explain = () => {
      const reason = takeBlockedNotice()
      // An empty reason is passed over, so a second call that finds the flag used up does not wipe
      // the sentence already shown.
      if (reason) setNotice(reason)
    }
    explain()
    return onAppEvent('tavro-session-revoked', explain)
  }, [])

  useEffect(() => {
    // Turns false when the screen closes; an answer that comes later then changes neither the
    // state nor the parent.
    let isShown = true
    async function takeUpWhatWaits() {
      try {
        const result = await completeGoogleSignIn()
        // Returning here keeps the session check below from reporting a second success. An empty
        // result and a failure both go on to that check.
        if (isShown && result) return takeGoogleResult(result)
      } catch (error) {
        if (isShown) setNotice((error as Error).message || 'Failed to complete Google sign-in.')
      }
      // The wait stands before isShown, so the flag is read after the answer. The other way round,
      // a screen closed meanwhile would still report a sign-in.
      if ((await hasLivingSession()) && isShown) onLoginSuccess()
    }
    takeUpWhatWaits().finally(() => {
      if (isShown) setReturning(false)
    })
    return () => {
      isShown = false
    }
    // Once, when the screen opens.
  }, [])

  // While an AI app is being connected the button is left out even if the host offers settings, as
  // SignInTools drops a tool without a handler.
  const offersAppSettings = tools.onOpenAppSettings && !connectorSignIn
  const openAppSettings = async () =>
    tools.onOpenAppSettings?.().catch(() => setNotice('Could not open App Settings.'))

  return (
    <Frame
      title="Tavro"
      subtitle={connectorSignIn ? 'Sign in to connect an AI app' : 'Tavro Point of Sale'}
      toolbar={<SignInTools {...tools} onOpenAppSettings={offersAppSettings ? openAppSettings : undefined} />}
    >
      {panel === 'form' && (
        <SignInForm
          username={username}
          onUsername={setUsername}
          notice={notice}
          onNotice={setNotice}
          isReturning={isReturning}
          onSignedIn={onLoginSuccess}
          onForgotPassword={() => setPanel('reset')}
          onShowRegister={onShowRegister}
        />
      )}
      {panel === 'reset' && (
        <PasswordResetPanel startWith={username.trim()} onBack={() => setPanel('form')} />
      )}
      {panel === 'mobile' && (
        <MobileVerificationPanel
          onVerified={onLoginSuccess}
          onCancel={() => {
            cancelGoogleSignIn()
            setPanel('form')
          }}
        />
      )}
    </Frame>
  )
}

/** A server that cannot be asked does not end a session: a till without network goes on selling. */
async function hasLivingSession(): Promise<boolean> {
  if (!(await authService.isAuthenticated())) return false
  try {
    await authService.getCurrentUser()
    return true
  } catch (error) {
    // A 503 or a lost network lands here and counts as living while the service still holds a
    // user. A SessionEndedError does not, whatever the service holds.
    return !(error instanceof SessionEndedError) && authService.user !== null
  }
}
