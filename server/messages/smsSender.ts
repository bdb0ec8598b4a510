import type { Config } from '../config'

/** `phone` in the form +94771234567. Resolves when the gateway took the message, and throws when it did not. */
export type SendSms = (phone: string, text: string) => Promise<void>

/** Without a gateway each message is printed, so that a shop can be tried out with the server's output in view. */
export function smsSender(gateway: Config['smsGateway']): SendSms {
  if (!gateway)
    return async (phone, text) => {
      console.log(`sms to ${phone}: ${text}`)
    }

  return async (phone, text) => {
    const answer = await fetch(gateway.url, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${gateway.key}` },
      body: JSON.stringify({ to: phone, text }),
      signal: AbortSignal.timeout(10_000),
    })
    if (!answer.ok) throw new Error(`The SMS gateway answered ${answer.status}.`)
  }
}
