/*
 * Keeps a mobile number, the code typed for it and the progress between the two, for a form that
 * passes in its own task. Errors of send reach the caller, while sendAgain runs it in the task,
 * which turns them into a fault.
 */
import { useState } from 'react'
import { isMobileNumber } from '../../../common/text/phone'
import type { useTask } from '../../ui/form/useTask'
import { requestRegistrationOtp } from '../accountRequests'
import { isCode } from './CodeField'

export const SAMPLE_NUMBER = '0771234567'
export const CODE_HELP = 'The code expires in 10 minutes. Wait 60 seconds before requesting another.'

/** A mobile number and the code that proves it: first the one, then the other. */
export function useMobileCode(task: ReturnType<typeof useTask>) {
  const [phone, setPhone] = useState('')
  const [code, setCode] = useState('')
  const [isSent, setSent] = useState(false)
  const [status, setStatus] = useState('')

  async function send(): Promise<void> {
    // Nothing changes until the request has succeeded, so a failed resend keeps the typed code. A
    // success empties it, as it belonged to the message before.
    const { message } = await requestRegistrationOtp(phone)
    setStatus(message || 'Verification code sent.')
    setSent(true)
    setCode('')
  }

  // isComplete means ready for the next step: before a code was sent a valid number is enough,
  // afterwards the code has to be valid too.
  return {
    phone,
    code,
    isSent,
    status,
    isComplete: isMobileNumber(phone) && (!isSent || isCode(code)),
    setCode,
    /** Another number needs another code. */
    setPhone(typed: string) {
      setPhone(typed)
      setSent(false)
      setCode('')
      setStatus('')
    },
    send,
    sendAgain: () => task.run(send, 'Could not resend the code.'),
  }
}
