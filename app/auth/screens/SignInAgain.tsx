/*
 * Asks the given user for the password again and hands both to signInAgain of the session. Beside
 * that it offers two other ways: leaving without saving, or signing in on a new page and coming
 * back. Nothing in here closes the dialog after a success, so whoever renders it has to take it
 * away when the session is back.
 */
import { type SubmitEvent, useId, useRef, useState } from 'react'
import { isNativeDeviceApp } from '../../foundation/shells/nativeDevice'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { PasswordField } from '../../ui/form/PasswordField'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { reloadUnasked } from '../../ui/layers/unsavedWork'
import { useAuth } from '../session'
import { keepLastPlace } from '../sessionCopies'
import type { SessionUser } from '../types'

/** Lies over the screens of a session that has ended while they hold something typed: only the same person goes on there. */
export function SignInAgain({ user }: { user: SessionUser }) {
  const { signInAgain } = useAuth()
  const [password, setPassword] = useState('')
  const task = useTask()
  // The submit button stands in the footer of the dialog, outside the form element, and reaches
  // the form through this id.
  const id = useId()
  const field = useRef<HTMLInputElement>(null)

  async function submit(event: SubmitEvent) {
    // Without this the browser would submit the form itself and load a page, and with it the
    // unsaved entries would go.
    event.preventDefault()
    // After a failure the old password is selected, so the next typing replaces it instead of
    // adding to it.
    const isIn = await task.run(() => signInAgain(user, password), 'Could not sign in. Please try again.')
    if (!isIn) field.current?.select()
  }

  // onClose does nothing, so the dialog cannot be dismissed to reach the screens beneath it. The
  // hidden, read-only user name is there for password managers, which need it to match the
  // password to an account.
  return (
    <Dialog
      alert
      busy
      size="sm"
      title="You are signed out"
      onClose={() => {}}
      footer={
        <>
          <Button variant="ghost" disabled={task.isBusy} onClick={reloadUnasked}>
            Leave without saving
          </Button>
          <Button type="submit" form={id} disabled={!password} busy={task.isBusy}>
            Sign in
          </Button>
        </>
      }
    >
      <form id={id} noValidate className="grid gap-3.5" onSubmit={submit}>
        <p>What you have entered here is not saved yet. Sign in again to go on with it.</p>
        <Message isFault>{task.fault}</Message>
        <input type="text" autoComplete="username" value={user.username} readOnly hidden />
        <PasswordField
          ref={field}
          label={`Password of ${user.username}`}
          value={password}
          onChange={setPassword}
        />
        <p className="text-muted">
          No password, or forgotten?{' '}
          {isNativeDeviceApp() ? (
            'Set one with "Forgot password?" on another device, and enter it here.'
          ) : (
            <>
              <a
                className="text-accent-ink underline"
                href={import.meta.env.BASE_URL}
                target="_blank"
                rel="noreferrer"
                onClick={() => keepLastPlace(user)}
              >
                Open the sign-in page
              </a>{' '}
              in a new window, sign in there, and come back.
            </>
          )}
        </p>
      </form>
    </Dialog>
  )
}
