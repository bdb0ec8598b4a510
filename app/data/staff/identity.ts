/*
 * Asks the server whether a username, email and phone are still free within the signed-in user's
 * business. The outcome is either a full answer for all three or a `Refusal` with a sentence for
 * the user, so a caller never has to handle a half-known result.
 */
import { Refusal } from '../../../common/refusal'
import { getCurrentUserContext } from '../../auth/scope'
import { callServer } from '../../foundation/api'
import { APP_SLOT } from '../../foundation/slot'

export const IDENTITY = ['username', 'email', 'phone'] as const
export type Identity<Value = string> = Record<(typeof IDENTITY)[number], Value>

const NEEDS_CONNECTION = 'Creating a new staff member requires internet connection.'

/** Which of the three nobody else has yet. An empty one is free. */
export async function checkStaffIdentityAvailability(
  { username, email, phone }: Identity,
  signal?: AbortSignal,
): Promise<Identity<boolean>> {
  const { business_id } = await getCurrentUserContext()
  if (!business_id) throw new Refusal('Select a business before adding staff.')
  const answer = await callServer<{ available?: Identity<boolean> } | null>(
    '/api/v1/branches/staff/identity-availability',
    {
      body: {
        business_id,
        username: username.trim(),
        email: email.trim().toLowerCase(),
        phone: phone.trim(),
      },
      signal,
      fallback: 'Could not check staff details. Try again.',
    },
  )
  // The special cases stand before the general `ok` test, which would otherwise show the server's
  // message instead of these sentences.
  if (answer.failure === 'unreachable') throw new Refusal(NEEDS_CONNECTION)
  if (answer.failure === 'session' || answer.status === 401)
    throw new Refusal('Sign in to check staff details.')
  if (answer.status === 404) {
    const slot = APP_SLOT.toUpperCase()
    throw new Refusal(
      `Staff availability check is not active on the ${slot} backend yet. Please restart the ${slot} backend before creating staff.`,
    )
  }
  if (!answer.ok) throw new Refusal(answer.message)
  const available = answer.data?.available
  // A field missing from the answer would read as taken to a caller that tests `!available[name]`,
  // so anything but three booleans is refused.
  if (available && IDENTITY.every(name => typeof available[name] === 'boolean')) return available
  throw new Refusal('Could not confirm staff details. Try again.')
}
