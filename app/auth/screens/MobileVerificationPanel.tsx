/*
 * Asks for a mobile number and then for the code sent to it, before a new Google account is made.
 * One form serves both stages: `mobile.isSent` decides whether a submit sends the code or verifies
 * it, and which fields and labels are shown. Number, code and status live in `useMobileCode`,
 * while `useTask` holds the busy state and the fault. A verified code yields the session that goes
 * to `onVerified`.
 */
import type { FormEvent } from 'react'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { verifyGoogleMobile } from '../google'
import type { Session } from '../types'
import { CodeField } from './CodeField'
import { CODE_HELP, SAMPLE_NUMBER, useMobileCode } from './useMobileCode'

interface MobileVerificationPanelProps {
  onVerified: (session: Session) => void
  onCancel: () => void
}

export function MobileVerificationPanel({ onVerified, onCancel }: MobileVerificationPanelProps) {
  const task = useTask()
  // The hook gets the same task as the form, so the panel has a single busy state and a single
  // fault to show for sending and verifying.
  const mobile = useMobileCode(task)

  function submit(event: FormEvent) {
    event.preventDefault()
    task.run(async () => {
      // `onVerified` is called only after the verification has resolved; a failure skips it and
      // leaves the panel open with its values, ready for another try.
      if (mobile.isSent) onVerified(await verifyGoogleMobile(mobile.phone, mobile.code))
      else await mobile.send()
    }, 'Please try again.')
  }

  return (
    <form noValidate className="grid gap-4" aria-label="Verify your mobile" onSubmit={submit}>
      <div className="grid gap-1.5">
        <h2 className="text-lg font-semibold">Verify your mobile</h2>
        <p className="text-sm text-muted">
          Your new Google account will be created after you verify your mobile number by SMS.
        </p>
      </div>
      <Message>{mobile.status}</Message>
      <Message isFault>{task.fault}</Message>
      <TextField
        label="Mobile number"
        type="tel"
        autoComplete="tel"
        autoFocus
        placeholder={SAMPLE_NUMBER}
        value={mobile.phone}
        disabled={task.isBusy}
        onChange={mobile.setPhone}
      />
      {mobile.isSent && (
        <CodeField
          label="SMS verification code"
          help={CODE_HELP}
          autoFocus
          value={mobile.code}
          disabled={task.isBusy}
          onChange={mobile.setCode}
        />
      )}
      <Button type="submit" size="lg" block disabled={!mobile.isComplete} busy={task.isBusy}>
        {task.isBusy
          ? 'Please wait…'
          : mobile.isSent
            ? 'Verify and create account'
            : 'Send verification code'}
      </Button>
      {mobile.isSent && (
        <Button variant="quiet" size="lg" block disabled={task.isBusy} onClick={mobile.sendAgain}>
          Request another code
        </Button>
      )}
      <Button variant="ghost" size="lg" block disabled={task.isBusy} onClick={onCancel}>
        Cancel Google sign-in
      </Button>
    </form>
  )
}
