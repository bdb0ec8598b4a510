/*
 * Registers a new account in two submits of one form: the first sends a code to the mobile number,
 * the second creates the account with that code and passes the session on. `registerFaults` judges
 * the values on each render, and the result decides whether the button is open; `faults` only
 * records which of these findings the person has been shown. Faults from the server live in the
 * task and are placed at the field they name, or else above the form or beside the code. An effect
 * then brings the focus to the field to correct.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { logger } from '../../foundation/logger/logger'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { PasswordField } from '../../ui/form/PasswordField'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { leavePage, useUnsavedWork } from '../../ui/layers/unsavedWork'
import { register } from '../accountRequests'
import type { Session } from '../types'
import { CodeField } from './CodeField'
import { Frame, Or } from './Frame'
import { registerFaults } from './registerRules'
import { CODE_HELP, SAMPLE_NUMBER, useMobileCode } from './useMobileCode'

type Faults = Partial<ReturnType<typeof registerFaults>>

interface RegisterProps {
  onRegisterSuccess: (session: Session) => void
  onShowLogin: () => void
}

export function Register({ onRegisterSuccess, onShowLogin }: RegisterProps) {
  const [values, setValues] = useState({
    username: '',
    email: '',
    fullName: '',
    password: '',
    confirmation: '',
  })
  // What has been shown so far, in contrast to `current` below, which is what is wrong right now.
  const [faults, setFaults] = useState<Faults>({})
  const task = useTask()
  const mobile = useMobileCode(task)
  // A single character in any field counts as begun, the mobile number included, though it lives
  // in the hook and not in `values`.
  const isBegun = mobile.phone !== '' || Object.values(values).some(Boolean)
  useUnsavedWork(isBegun && values)
  const usernameField = useRef<HTMLInputElement>(null)
  const emailField = useRef<HTMLInputElement>(null)
  const codeField = useRef<HTMLInputElement>(null)
  const submitButton = useRef<HTMLButtonElement>(null)

  // Until a code has been sent it is passed as null instead of an empty text, so the first submit
  // is not asked for a code that nobody has yet.
  const current = registerFaults({
    ...values,
    phone: mobile.phone,
    code: mobile.isSent ? mobile.code : null,
  })
  const isComplete = Object.values(current).every(fault => !fault)
  /** The server's sentence names the one that somebody else has. */
  const taken = (['username', 'email'] as const).find(name => task.fault.includes(name))

  // A locked field could not take the focus.
  useEffect(() => {
    // Waits until the task has ended, because the fields are disabled while it runs; `isBusy` is
    // among the dependencies so that the effect runs again then.
    if (!task.fault || task.isBusy) return
    // With the eyes on the phone the next digits are those of the right code.
    const open = mobile.isSent ? codeField : usernameField
    // A fault that contains "email" leads to the email field. "username" is looked for first, so a
    // sentence with both words leads there. Any other fault goes to the code once it is sent, and
    // to the username before that.
    const field = taken ? { username: usernameField, email: emailField }[taken] : open
    field.current?.focus()
    // Selected as a whole, so the next key replaces the wrong value.
    field.current?.select()
  }, [task.fault, task.isBusy, mobile.isSent, taken])

  // The code has made the form longer than a phone.
  useEffect(() => {
    if (mobile.isSent) submitButton.current?.scrollIntoView({ block: 'nearest' })
  }, [mobile.isSent])

  async function submit(event: FormEvent) {
    event.preventDefault()
    // Each finding is marked as shown before the check, so a submit that is turned away still
    // tells why.
    setFaults(current)
    if (!isComplete) return
    await task.run(async () => {
      try {
        // The first submit ends here; the form stays, now with the code field, and the next submit
        // goes on to register.
        if (!mobile.isSent) return await mobile.send()
        const session = await register({ ...values, phone: mobile.phone, code: mobile.code })
        logger.logAction('register_success', { component: 'Register', username: values.username.trim() })
        onRegisterSuccess(session)
      } catch (error) {
        // Only the username goes along as extra data; `values` as a whole would carry the password
        // into the log.
        const extraData = { username: values.username.trim() }
        logger.error('Registration failed', error, { loggerName: 'Register', extraData })
        // Thrown on after logging, since `task.run` must see the failure: the messages and the
        // focus effect depend on `task.fault`.
        throw error
      }
    }, 'Registration failed. Please try again.')
  }

  /** The button stays off until all is right, so whoever leaves a wrong field learns it there. */
  const showFault = (name: keyof Faults) => setFaults({ ...faults, [name]: current[name] })

  // Gives a text field its value, fault, lock and handlers. The server's fault comes first for the
  // field it names. Otherwise a mark in `faults` only lets a message appear, while its text comes
  // from `current` and so follows the latest values. The full name is optional and shows no fault.
  const field = (name: keyof typeof values) => ({
    value: values[name],
    fault: name === taken ? task.fault : name === 'fullName' ? undefined : faults[name] && current[name],
    disabled: task.isBusy,
    // A field left empty is not blamed, so tabbing through the form raises no faults.
    onBlur: () => name !== 'fullName' && values[name] && showFault(name),
    onChange(text: string) {
      setValues({ ...values, [name]: text })
      // Typing hides the field's message until it is left again, and the line below also takes
      // away the server's fault, which was about the old value.
      setFaults({ ...faults, [name]: '' })
      task.setFault('')
    },
  })

  return (
    <Frame title="Tavro" subtitle="Create your account" isWide>
      <form aria-label="Registration form" noValidate className="grid gap-4" onSubmit={submit}>
        <Message isFault>{!mobile.isSent && task.fault}</Message>
        <div className="grid items-start gap-4 sm:grid-cols-2">
          <TextField
            ref={usernameField}
            label="Username"
            placeholder="Choose a username (min 3 characters)"
            autoComplete="username"
            autoCapitalize="none"
            spellCheck={false}
            autoFocus
            {...field('username')}
          />
          <TextField
            ref={emailField}
            label="Email"
            type="email"
            placeholder="Enter your email"
            autoComplete="email"
            {...field('email')}
          />
          <TextField
            label="Full Name (optional)"
            placeholder="Your full name"
            autoComplete="name"
            {...field('fullName')}
          />
          <TextField
            label="Mobile number (verification required)"
            type="tel"
            autoComplete="tel"
            placeholder={SAMPLE_NUMBER}
            value={mobile.phone}
            fault={faults.phone}
            disabled={task.isBusy}
            onBlur={() => mobile.phone && showFault('phone')}
            onChange={text => {
              mobile.setPhone(text)
              // The marks of number and code go together, as the code was sent to the number that
              // is now being changed.
              setFaults({ ...faults, phone: '', code: '' })
              task.setFault('')
            }}
          />
          <PasswordField
            label="Password"
            placeholder="Create a password (min 6 characters)"
            {...field('password')}
            autoComplete="new-password"
          />
          <PasswordField
            label="Confirm Password"
            placeholder="Confirm your password"
            {...field('confirmation')}
            autoComplete="new-password"
          />
          {mobile.isSent && (
            <div className="col-span-full grid items-start gap-x-4 gap-y-2 sm:grid-cols-2">
              {/* A phone shows only this end of the form. */}
              <div className="col-span-full grid gap-2">
                <Message isFault>{!taken && task.fault}</Message>
                <Message>{mobile.status}</Message>
              </div>
              <CodeField
                ref={codeField}
                label="SMS verification code"
                help={CODE_HELP}
                autoFocus
                value={mobile.code}
                fault={faults.code}
                disabled={task.isBusy}
                onChange={text => {
                  mobile.setCode(text)
                  setFaults({ ...faults, code: '' })
                }}
              />
              <Button variant="quiet" className="sm:mt-6" disabled={task.isBusy} onClick={mobile.sendAgain}>
                Request another code
              </Button>
            </div>
          )}
        </div>
        <Button
          ref={submitButton}
          type="submit"
          size="lg"
          block
          className="mt-1"
          disabled={!isComplete}
          busy={task.isBusy}
          aria-label={
            task.isBusy
              ? 'Please wait...'
              : mobile.isSent
                ? 'Verify & create account'
                : 'Send verification code'
          }
        >
          {task.isBusy
            ? 'Please wait...'
            : mobile.isSent
              ? 'Verify & Create Account'
              : 'Send Verification Code'}
        </Button>
        <Or />
        <p className="-mt-2 flex flex-wrap items-center justify-center gap-x-2 text-muted">
          Already have an account?
          <button
            type="button"
            className="min-h-control font-medium text-accent-ink"
            onClick={() => leavePage(onShowLogin)}
          >
            Sign in
          </button>
        </p>
      </form>
    </Frame>
  )
}
