/*
 * Takes a user name and a password, or leaves for Google, and passes the session of a password
 * login to onSignedIn. The user name and the notice belong to the parent, while the password, the
 * faults and the running request are kept here. Submitting checks the fields first and then runs
 * the login as a task, whose fault takes the place of the notice in the same message. While the
 * task runs or the parent is returning, the fields are locked, and the focus is set again
 * afterwards.
 */
import { type FormEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { logger } from '../../foundation/logger/logger'
import { lsUnderscore } from '../../foundation/slot'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { PasswordField } from '../../ui/form/PasswordField'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { authService } from '../authService'
import { leaveForGoogle } from '../google'
import { isGoogleOffered } from '../googleIdentity'
import type { Session } from '../types'
import { Or } from './Frame'
import { GoogleMark } from './GoogleMark'

const REMEMBER_KEY = lsUnderscore('remember')

interface SignInFormProps {
  username: string
  onUsername: (username: string) => void
  notice: string
  onNotice: (notice: string) => void
  /** Coming back from Google, or from a session that was here already. */
  isReturning: boolean
  onSignedIn: (session: Session) => void
  onForgotPassword: () => void
  onShowRegister?: () => void
}

/**
 * Expects the name trimmed and the password as typed. 'ni' gives the fault about 3 characters and
 * '' the one about a missing name, while a password of four spaces passes.
 */
function faultsOf(username: string, password: string) {
  return {
    username: !username
      ? 'Username or email is required'
      : username.length < 3
        ? 'Username must be at least 3 characters'
        : '',
    password: !password
      ? 'Password is required'
      : password.length < 4
        ? 'Password must be at least 4 characters'
        : '',
  }
}

/**
 * The handlers that are not named here are gathered in on, so on.onSignedIn is the prop
 * onSignedIn.
 */
export function SignInForm({ username, onUsername, notice, onNotice, isReturning, ...on }: SignInFormProps) {
  const [password, setPassword] = useState('')
  const [isRemembered, setRemembered] = useState(false)
  const [faults, setFaults] = useState({ username: '', password: '' })
  const task = useTask()
  const usernameField = useRef<HTMLInputElement>(null)
  const passwordField = useRef<HTMLInputElement>(null)

  const isBusy = task.isBusy || isReturning
  const typedName = username.trim()
  // Worked out at each render for the button and for submit. The faults on display are a copy that
  // submit takes, so nobody reads a complaint before the first attempt.
  const current = faultsOf(typedName, password)
  const canSubmit = !isBusy && !current.username && !current.password

  // A field that is locked while the server is asked loses the focus; it comes back with the field.
  useEffect(() => {
    // This runs at the first render too, so a form that opens unlocked starts in the user name.
    if (!isBusy) usernameField.current?.focus()
  }, [isBusy])
  // Nobody looks before typing the password again, and in the other field everybody could read it.
  useEffect(() => {
    // Effects run in the order in which they are written. After a failed login the one above puts
    // the focus into the user name and this one moves it on to the password; swapped, the user
    // name would keep it.
    if (isBusy || !task.fault) return
    passwordField.current?.focus()
    passwordField.current?.select()
  }, [isBusy, task.fault])

  // The event is missing when Enter in the password field calls this directly.
  async function submit(event?: FormEvent) {
    event?.preventDefault()
    onNotice('')
    setFaults(current)
    // The first faulty field gets the focus, the name before the password, and nothing is sent.
    if (current.username) return usernameField.current?.focus()
    if (current.password) return passwordField.current?.focus()

    const startedAt = Date.now()
    // A function, so that the time is measured when the login has ended and not when it begins.
    // The password stays out of what is logged.
    const details = () => ({ username: typedName, executionTime: Date.now() - startedAt })
    await task.run(async () => {
      const session = await authService.login(typedName, password).catch(error => {
        logger.error('Login failed', error, { loggerName: 'Login', extraData: details() })
        // Thrown again so that the task sees the failure. Swallowed here, the lines below would
        // log a success and hand on a session that does not exist.
        throw error
      })
      logger.logAction('login_success', { component: 'Login', ...details() })
      // Written after the login has succeeded, so a failed attempt leaves the former choice alone.
      // An empty box removes the key instead of storing 'false'.
      if (isRemembered) localStorage.setItem(REMEMBER_KEY, 'true')
      else localStorage.removeItem(REMEMBER_KEY)
      on.onSignedIn(session)
    }, 'Login failed. Please check your credentials.')
  }

  function signInWithGoogle() {
    onNotice('')
    // Shares the task with the password login, so the two do not run side by side and a fault of
    // either shows in the same place.
    task.run(leaveForGoogle, 'Failed to sign in with Google. Please try again.')
  }

  function onEnter(event: KeyboardEvent, act: () => void) {
    // A browser does not submit on Enter while the submit button is disabled, so it is this
    // handler that brings up the faults of a half-filled form. Without preventDefault a complete
    // form would be submitted by the browser as well.
    if (event.key !== 'Enter' || isBusy) return
    event.preventDefault()
    act()
  }

  // noValidate switches off the browser's own bubbles, which would otherwise compete with the
  // faults shown at the fields.
  return (
    <form aria-label="Login form" noValidate className="grid gap-4" onSubmit={submit}>
      <Message isFault>{task.fault || notice}</Message>
      <TextField
        ref={usernameField}
        label="Username or Email"
        placeholder="Enter your username or email"
        autoComplete="username"
        autoCapitalize="none"
        spellCheck={false}
        enterKeyHint="next"
        value={username}
        fault={faults.username}
        disabled={isBusy}
        onChange={text => {
          // Typing withdraws what was said about the old text: the fault of this field, that of
          // the task and the notice. A fault at the password stays until the password is changed.
          onUsername(text)
          setFaults({ ...faults, username: '' })
          task.setFault('')
          onNotice('')
        }}
        onKeyDown={event => onEnter(event, () => passwordField.current?.focus())}
      />
      <PasswordField
        ref={passwordField}
        label="Password"
        placeholder="Enter your password"
        enterKeyHint="go"
        value={password}
        fault={faults.password}
        disabled={isBusy}
        onChange={text => {
          setPassword(text)
          setFaults({ ...faults, password: '' })
          task.setFault('')
          onNotice('')
        }}
        onKeyDown={event => onEnter(event, submit)}
      />
      <div className="flex min-h-control flex-wrap items-center justify-between gap-x-4">
        <label className="flex min-h-control items-center gap-2.5">
          <input
            type="checkbox"
            className="ui-check"
            checked={isRemembered}
            disabled={isBusy}
            onChange={event => setRemembered(event.target.checked)}
          />
          Remember me
        </label>
        <button
          type="button"
          className="min-h-control text-muted hover:text-ink"
          onClick={on.onForgotPassword}
        >
          Forgot password?
        </button>
      </div>
      <Button
        type="submit"
        size="lg"
        block
        disabled={!canSubmit}
        busy={isBusy}
        aria-label={isBusy ? 'Signing in...' : 'Sign in'}
      >
        {isBusy ? 'Signing in...' : 'Sign In'}
      </Button>
      {isGoogleOffered && (
        <>
          <Or />
          <Button variant="quiet" size="lg" block disabled={isBusy} onClick={signInWithGoogle}>
            <GoogleMark />
            Sign in with Google
          </Button>
        </>
      )}
      {on.onShowRegister && (
        <p className="mt-2 flex flex-wrap items-center justify-center gap-x-2 text-muted">
          Don't have an account?
          <button
            type="button"
            className="min-h-control font-medium text-accent-ink"
            onClick={on.onShowRegister}
          >
            Create account
          </button>
        </p>
      )}
      {!window.isSecureContext && (
        <p className="text-center text-xs text-muted">
          This address begins with http:// – the shop will not open offline here, and the camera and USB
          printers stay off.
        </p>
      )}
    </form>
  )
}
