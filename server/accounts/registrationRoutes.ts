/*
 * Opens an account, or sets a forgotten password, for whoever can read a code sent to a mobile
 * number. Each takes two requests: the first sends the code, the second brings it back with the
 * form. The second checks the code, hashes the password, then writes the password and spends the
 * code in one transaction, so a failure in between leaves the code usable.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { internationalPhone, isMobileNumber } from '../../common/text/phone'
import { limitAddresses } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { checkCode, sendCode, useCode } from './codes'
import { codeField, emailField, newPasswordField, requiredField, textField } from './forms'
import { hashSecret, setPassword } from './passwords'
import { createPerson, findPeople, requireFreeNames } from './people'
import { isPlatformOwner } from './scope'

const TEXTS_PER_MINUTE = 10

/**
 * The number is checked first and then brought to one form, so that a code is found again however
 * the number was typed the second time.
 */
export const mobileField = z
  .string({ error: 'Mobile number is required to verify your account.' })
  .refine(isMobileNumber, 'Enter a Sri Lankan mobile number, such as 0771234567.')
  .transform(internationalPhone)

const registration = z.object({
  username: requiredField('The username', 50, 3),
  email: emailField(),
  password: newPasswordField(6),
  full_name: textField('The full name', 120).nullish(),
  phone: mobileField,
  phone_otp_code: codeField,
})

const identifier = requiredField('The username or email', 255, 3)
/**
 * Asks for 8 characters where registration asks for 6: 'secret' can open an account but can't be
 * set here.
 */
const newPassword = z.object({ identifier, code: codeField, new_password: newPasswordField(8) })

export async function registrationRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { config, database } = ground
  // Whoever registers or has lost his password has no session to show.
  const open = { config: { public: true } }
  // Each number has a limit of its own, but there are many numbers, and the gateway sends a bill for each message.
  const mayText = limitAddresses(app, config.smsGateway ? TEXTS_PER_MINUTE : Number.POSITIVE_INFINITY)
  // Both routes that send codes share this count, so six requests for registration and five for a
  // reset within a minute make eleven, and the last is refused.
  const requireFewTexts = (request: FastifyRequest) => {
    if (!mayText(request)) throw new Refusal(429, 'Too many codes were asked for. Please wait a minute.')
  }

  app.post('/api/v1/auth/register/otp/request', open, async request => {
    requireFewTexts(request)
    const { phone } = z.object({ phone: mobileField }).parse(request.body)
    // Awaited, so that a refusal such as the wait between two codes reaches the caller. The reset
    // below must hide it instead.
    await sendCode(ground, 'register', phone, request)
    return {
      success: true,
      message: config.smsGateway
        ? 'Verification code sent.'
        : 'This server has no SMS gateway yet. Read the code in the window where the server was started.',
    }
  })

  app.post('/api/v1/auth/register', open, async request => {
    const { password, phone_otp_code, full_name, ...person } = registration.parse(request.body)
    // Nobody has shown that this address is his, and it opens every business.
    if (isPlatformOwner(config, person.email))
      throw new Refusal(409, 'This email is already used. Please change it before saving.')
    // Comes before the names are compared, so a wrong code gets the same answer whether the
    // username is taken or not.
    const code = await checkCode(database, 'register', person.phone, phone_otp_code, request.ip)
    // Hashed before the transaction begins, which would otherwise stay open for as long as that
    // takes.
    const hash = await hashSecret(password)
    // If a name is taken or a step fails, no account remains and the code can be used again.
    await database.transaction(async tx => {
      await requireFreeNames(tx, person)
      const { id } = await createPerson(tx, { ...person, full_name: full_name || null })
      await setPassword(tx, id, hash)
      await useCode(tx, code, id)
    })
    return { success: true, message: 'Your account is ready.' }
  })

  /** Answers alike and at once whether the account exists or not. */
  app.post('/api/v1/auth/password-reset/request', open, async request => {
    requireFewTexts(request)
    const form = z.object({ identifier }).parse(request.body)
    // One person's user name may be another's email, so several accounts can match, and each gets
    // its own code.
    for (const { phone } of await findPeople(database, form.identifier))
      if (phone && isMobileNumber(phone))
        // Whoever has his answer may hang up.
        sendCode(ground, 'password-reset', internationalPhone(phone), { ip: request.ip }).catch(error => {
          // The answer no longer waits for this, so an error would go unhandled without the catch.
          // Refusals are dropped, as they would tell that the account exists.
          if (!(error instanceof Refusal)) console.error('A reset code was not sent:', error)
        })
    return {
      success: true,
      message: config.smsGateway
        ? 'If this account has a mobile number, a 6-digit code is on its way to it.'
        : 'This server has no SMS gateway yet. If this account has a mobile number, its code stands in the window where the server was started.',
    }
  })

  app.post('/api/v1/auth/password-reset/confirm', open, async request => {
    const form = newPassword.parse(request.body)
    // The first account whose number has this code is changed, and the others stay as they are.
    for (const { id, phone } of await findPeople(database, form.identifier)) {
      const code = await checkCode(
        database,
        'password-reset',
        internationalPhone(phone ?? ''),
        form.code,
        request.ip,
      ).catch(error => {
        // A refusal only means that the next account is tried. Other errors go on, so that a
        // failing database is not reported as a wrong code.
        if (!(error instanceof Refusal)) throw error
      })
      if (!code) continue
      const hash = await hashSecret(form.new_password)
      await database.transaction(async tx => {
        // The Google link below stays only if the number that got the code is the proved one; with
        // no proved number it is cleared too.
        await setPassword(tx, id, hash)
        // Whoever had the number before may also have connected the account with Google.
        await tx.query(
          'update people set opened_by = null, google_uid = case when proved_phone = $2 then google_uid end where id = $1',
          [id, internationalPhone(phone ?? '')],
        )
        await useCode(tx, code, id)
      })
      return { success: true, message: 'Your password is changed. You can sign in with it now.' }
    }
    // Reached for an unknown name, a wrong code and an expired one alike.
    throw new Refusal(400, WRONG_RESET_CODE)
  })
}

/** One sentence for all cases: it must not tell whether the account exists. */
const WRONG_RESET_CODE = 'This code is not right or no longer valid. Please check it or ask for another one.'
