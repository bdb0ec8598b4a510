import { isDeepStrictEqual } from 'node:util'
import { z } from 'zod'
import { stripControlChars } from '../../common/text/cleanText'

/**
 * Fields of forms. Their messages are whole sentences, which go to the screen as they stand; `name` begins them:
 * "The username can have at most 50 characters."
 */
export function textField(name: string, maxLength: number) {
  return z
    .string({ error: `${name} is missing.` })
    .overwrite(value => stripControlChars(value))
    .max(maxLength, `${name} can have at most ${maxLength} characters.`)
}

export function requiredField(name: string, maxLength: number, minLength = 1) {
  const tooShort = minLength > 1 ? `must have at least ${minLength} characters.` : 'is required.'
  return textField(name, maxLength).min(minLength, `${name} ${tooShort}`)
}

const EMAIL = /^[^\s@]+@[^\s@.]+(?:\.[^\s@.]+)+$/

export function emailField() {
  return requiredField('The email', 255).regex(EMAIL, 'Please enter a valid email address.').toLowerCase()
}

/** Passwords are taken as typed. Nothing after the 72nd byte would count. */
export function newPasswordField(minLength: number) {
  return z
    .string({ error: 'The password is missing.' })
    .min(minLength, `The password must have at least ${minLength} characters.`)
    .max(72, 'The password can have at most 72 characters.')
}

export const codeField = z
  .string({ error: 'Please enter the 6-digit code sent to your mobile.' })
  .regex(/^\d{6}$/, 'Please enter the 6-digit code sent to your mobile.')

/** An id of the address, such as that of `/branches/:id`. */
export const idParams = z.object({ id: z.coerce.number().int().positive() })

/** Whether a record was made from this very form: then it was sent again because the first answer was lost. */
export function isSame<Form extends object>(record: Form, form: Form): boolean {
  return Object.entries(form).every(([name, value]) => isDeepStrictEqual(record[name as keyof Form], value))
}

export function isSameName(name: string, other: string | undefined): boolean {
  return name.toLowerCase() === other?.toLowerCase()
}
