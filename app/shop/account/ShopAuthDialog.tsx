/*
 * Lets a shopper sign in or register in one dialog. isNew chooses the fields, the labels and the
 * branch that submit takes, while a single form state serves both modes. The form's submit event
 * runs submit through the task, which supplies the busy state and the fault shown above the
 * button. ContactFields and the password inputs write into the form through field.
 */
import { useState } from 'react'
import { Refusal } from '../../../common/refusal'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { showLayer } from '../state/navigation'
import { signIn } from '../state/shopper'
import { ContactFields } from './ContactFields'

export function ShopAuthDialog() {
  const [isNew, setNew] = useState(false)
  // Holds the fields of both modes, so what was typed, the password included, is still there after
  // switching between them.
  const [form, setForm] = useState({
    identifier: '',
    name: '',
    phone: '',
    email: '',
    password: '',
    again: '',
  })
  const task = useTask()
  const field = (name: keyof typeof form) => ({
    value: form[name],
    onChange: (value: string) => setForm(before => ({ ...before, [name]: value })),
  })
  const title = isNew ? 'Create Account' : 'Sign In'

  // Signing in sends just the identifier and the password. Registering first checks what the
  // inputs cannot check alone: that both passwords agree and that there is a phone or an email. A
  // Refusal thrown here surfaces as the task's fault.
  function submit() {
    const { identifier, name, phone, email, password, again } = form
    if (!isNew) return signIn('login', { identifier, password })
    if (password !== again) throw new Refusal('Passwords do not match')
    if (!phone && !email) throw new Refusal('Phone or email required')
    // A contact left blank is sent as null instead of an empty string: with only an email filled
    // in, phone is null.
    return signIn('register', { name, phone: phone || null, email: email || null, password })
  }

  // The fault is cleared as well, or a failed sign-in would still be shown over the registration
  // form.
  function switchMode() {
    task.setFault('')
    setNew(!isNew)
  }

  return (
    <Dialog title={title} size="sm" onClose={() => showLayer()}>
      <form
        className="grid gap-3"
        onSubmit={event => {
          // Without this the browser would submit the form itself and reload the page. The event
          // fires after the browser's own checks of required and minLength have passed.
          event.preventDefault()
          void task.run(submit)
        }}
      >
        {isNew ? (
          <ContactFields nameLabel="Full Name *" field={field} />
        ) : (
          <TextField
            label="Phone or Email *"
            placeholder="07X XXX XXXX or email"
            autoComplete="username"
            autoCapitalize="none"
            required
            {...field('identifier')}
          />
        )}
        <TextField
          label="Password *"
          type="password"
          placeholder="Min 6 characters"
          autoComplete={isNew ? 'new-password' : 'current-password'}
          minLength={6}
          required
          {...field('password')}
        />
        {isNew && (
          <TextField
            label="Confirm Password *"
            type="password"
            placeholder="Repeat password"
            autoComplete="new-password"
            required
            {...field('again')}
          />
        )}
        <Message isFault>{task.fault}</Message>
        <Button type="submit" size="lg" disabled={task.isBusy}>
          {task.isBusy ? '…' : title}
        </Button>
        <p className="text-center text-muted">
          {isNew ? 'Already have an account? ' : "Don't have an account? "}
          <button
            type="button"
            className="min-h-11 font-semibold text-accent-ink underline"
            onClick={switchMode}
          >
            {isNew ? 'Sign In' : 'Register'}
          </button>
        </p>
      </form>
    </Dialog>
  )
}
