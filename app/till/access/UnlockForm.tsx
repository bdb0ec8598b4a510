/*
 * Asks for the sign-in of an owner or admin, and hands control back to its caller once this is
 * verified. The cashier's session is cleared between the two, so the caller already finds the till
 * without its former cashier.
 */
import { type FormEvent, useState } from 'react'
import { verifySupervisorPassword } from '../../data/employees/supervisor'
import { Button } from '../../ui/controls/Button'
import { PasswordField } from '../../ui/form/PasswordField'
import { TextField } from '../../ui/form/TextField'
import { clearPosCashier } from './cashierSession'

/** The way out when the cashier who locked the till does not work here any more. */
export function UnlockForm({ onUnlocked }: { onUnlocked: () => Promise<unknown> }) {
  const [login, setLogin] = useState('')
  const [password, setPassword] = useState('')
  const [fault, setFault] = useState('')
  const [isBusy, setBusy] = useState(false)

  async function unlock(event: FormEvent) {
    event.preventDefault()
    setBusy(true)
    setFault('')
    try {
      await verifySupervisorPassword(login, password)
      // Reached only when the verification has not thrown, so a refused password leaves the
      // session as it was.
      clearPosCashier()
      await onUnlocked()
    } catch (error) {
      // The login stays, and only the password has to be typed again. An error from onUnlocked
      // ends up here too.
      setPassword('')
      setFault((error instanceof Error && error.message) || 'Verification failed')
    }
    setBusy(false)
  }

  return (
    <form className="grid gap-4 text-ink" onSubmit={unlock}>
      <p>The cashier who locked POS can no longer sign in here. An owner or admin can unlock it.</p>
      <TextField
        autoFocus
        label="Email or username"
        autoComplete="off"
        autoCapitalize="none"
        value={login}
        disabled={isBusy}
        onChange={setLogin}
      />
      <PasswordField
        label="Password"
        value={password}
        disabled={isBusy}
        fault={fault}
        onChange={setPassword}
      />
      <Button type="submit" size="lg" busy={isBusy}>
        {isBusy ? 'Checking…' : 'Unlock POS'}
      </Button>
    </form>
  )
}
