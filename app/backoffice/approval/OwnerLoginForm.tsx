import { type SubmitEvent, useRef, useState } from 'react'
import { verifySupervisorPassword } from '../../data/employees/supervisor'
import { PasswordField } from '../../ui/form/PasswordField'
import { TextField } from '../../ui/form/TextField'
import type { useTask } from '../../ui/form/useTask'

/** For the button in the dialog's foot. */
export const OWNER_LOGIN_FORM = 'approval-by-password'

interface OwnerLoginFormProps {
  loginLabel: string
  /** Shown for a failure that has no words of its own. */
  failure: string
  hasFocus: boolean
  task: ReturnType<typeof useTask>
  onVerified: (login: string) => void
}

/** An owner or admin approves with what he signs in with. */
export function OwnerLoginForm({ loginLabel, failure, hasFocus, task, onVerified }: OwnerLoginFormProps) {
  const [login, setLogin] = useState('')
  const [password, setPassword] = useState('')
  const passwordField = useRef<HTMLInputElement>(null)

  async function verify() {
    await verifySupervisorPassword(login, password)
    onVerified(login.trim())
  }
  async function submit(event: SubmitEvent) {
    event.preventDefault()
    if (!(await task.run(verify, failure))) passwordField.current?.select()
  }
  // Read-only and not disabled while it is checked: a field that is disabled loses the caret.
  return (
    <form id={OWNER_LOGIN_FORM} className="mt-4 grid gap-4 text-ink" onSubmit={submit}>
      <TextField
        autoFocus={hasFocus}
        label={loginLabel}
        autoComplete="off"
        autoCapitalize="none"
        value={login}
        readOnly={task.isBusy}
        onChange={setLogin}
      />
      <PasswordField
        ref={passwordField}
        label="Password"
        // The browser must not fill in what the owner once let it keep.
        autoComplete="new-password"
        value={password}
        readOnly={task.isBusy}
        fault={task.fault}
        onChange={setPassword}
      />
    </form>
  )
}
