/*
 * Resets a forgotten password in three steps: ask for a code, confirm it with a new password, then
 * only the way back to the sign-in. A single `submit` serves the first two and moves on only once
 * the server call has succeeded, so a failure keeps the step and what was typed. The same trimmed
 * name goes into both calls, which is why its field is locked while the code is awaited.
 */
import { type FormEvent, useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { PasswordField } from '../../ui/form/PasswordField'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { confirmPasswordReset, requestPasswordReset } from '../accountRequests'
import { CodeField, isCode } from './CodeField'

type Step = 'request' | 'confirm' | 'done'

/**
 * Both ends count: 8 and 72 characters pass, 7 and 73 do not. The length is in UTF-16 units, so an
 * emoji outside the basic range counts as two.
 */
const isNewPassword = (password: string) => password.length >= 8 && password.length <= 72

export function PasswordResetPanel({ startWith, onBack }: { startWith: string; onBack: () => void }) {
  const [step, setStep] = useState<Step>('request')
  const [identifier, setIdentifier] = useState(startWith)
  const [code, setCode] = useState('')
  const [password, setPassword] = useState('')
  const [repeated, setRepeated] = useState('')
  const [status, setStatus] = useState('')
  const task = useTask()

  // Trimmed before it is measured and sent: "ab " has three characters but counts as two, too
  // short for the button to open.
  const name = identifier.trim()
  // Two different passwords do not keep the button shut. That is checked on submit, where the
  // person can be told why nothing was sent.
  const isComplete =
    step === 'request'
      ? name.length >= 3 && name.length <= 255
      : isCode(code) && isNewPassword(password) && isNewPassword(repeated)

  function submit(event: FormEvent) {
    event.preventDefault()
    // The last good news goes first, so it does not stand beside a new fault.
    setStatus('')
    if (step === 'confirm' && password !== repeated) return task.setFault('Passwords do not match.')
    task.run(async () => {
      const answer =
        step === 'request'
          ? await requestPasswordReset(name)
          : await confirmPasswordReset(name, code, password)
      setStatus(answer.message ?? '')
      // `step` is still the one this submit began with, so "request" leads to "confirm" and
      // "confirm" to "done".
      setStep(step === 'request' ? 'confirm' : 'done')
    }, 'Please try again.')
  }

  // Returns to the first step without sending anything. The name stays and can be edited again,
  // while the old code is dropped because a new one will be asked for. Passwords already typed
  // stay and show up again in the next step.
  function startAgain() {
    setStep('request')
    setCode('')
    setStatus('')
    task.setFault('')
  }

  return (
    <section className="grid gap-4" aria-label="Reset password">
      <div className="grid gap-1.5">
        <h2 className="text-lg font-semibold">Reset password</h2>
        {step === 'request' && (
          <p className="text-sm text-muted">
            Enter your username or email. We’ll send a 6-digit code to the mobile number registered on your
            account. If no mobile number is registered, contact your administrator.
          </p>
        )}
      </div>
      <Message>{status}</Message>
      <Message isFault>{task.fault}</Message>
      {step !== 'done' && (
        <form noValidate className="grid gap-4" onSubmit={submit}>
          <TextField
            label="Username or email"
            autoComplete="username"
            autoCapitalize="none"
            spellCheck={false}
            autoFocus
            value={identifier}
            disabled={task.isBusy || step === 'confirm'}
            onChange={setIdentifier}
          />
          {step === 'confirm' && (
            <>
              <CodeField label="SMS code" autoFocus value={code} disabled={task.isBusy} onChange={setCode} />
              <PasswordField
                label="New password"
                help="8 to 72 characters"
                autoComplete="new-password"
                value={password}
                disabled={task.isBusy}
                onChange={setPassword}
              />
              <PasswordField
                label="Confirm new password"
                autoComplete="new-password"
                value={repeated}
                disabled={task.isBusy}
                onChange={setRepeated}
              />
            </>
          )}
          <Button type="submit" size="lg" block disabled={!isComplete} busy={task.isBusy}>
            {task.isBusy ? 'Please wait…' : step === 'request' ? 'Send code' : 'Reset password'}
          </Button>
          {step === 'confirm' && (
            <Button variant="quiet" size="lg" block disabled={task.isBusy} onClick={startAgain}>
              Request another code
            </Button>
          )}
        </form>
      )}
      <Button variant={step === 'done' ? 'primary' : 'ghost'} size="lg" block onClick={onBack}>
        Back to sign in
      </Button>
    </section>
  )
}
