/*
 * Answers, for staff who may add colleagues, whether a username, an email and a phone are still
 * free for a new account. The session, the right in the named business and a limit per person come
 * before any of the three is read or looked up. An abandoned account that fits the given names
 * does not count as taken, so its id is left out of both the name and the phone check.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { internationalPhone } from '../../common/text/phone'
import { limitPerMinute } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { textField } from './forms'
import { requireSession } from './gate'
import { isFreeName } from './people'
import { requireMember, requireRight } from './rights'
import { isPlatformOwner } from './scope'
import { findAbandoned } from './staff'

const shop = z.object({ business_id: z.coerce.number().int().positive() })
const identity = z.object({
  username: textField('The username', 50).default(''),
  email: textField('The email', 255).default(''),
  phone: textField('The phone', 40).default(''),
})

export async function staffRoutes(app: FastifyInstance, { database, config }: Ground): Promise<void> {
  // The answer tells who has an account.
  const mayAsk = limitPerMinute(app, 60)

  app.post('/api/v1/branches/staff/identity-availability', async request => {
    const session = requireSession(request)
    const { business_id } = shop.parse(request.body)
    requireRight(await requireMember(database, session, business_id), 'staff', 'add')
    if (!mayAsk(String(session.person.id)))
      throw new Refusal(429, 'Too many checks. Please wait a minute and try again.')
    const { username, email, phone } = identity.parse(request.body)
    const abandoned = await findAbandoned(database, { username, email, home_business_id: business_id })
    const isFree = async (name: string) => !name || (await isFreeName(database, name, abandoned?.id))
    // With no abandoned account $2 is null. A plain "<>" would then give null for each row, and a
    // taken phone would look free; "is distinct from" still compares.
    const hasPhone = await database.query(
      'select 1 from people where phone = $1 and id is distinct from $2 limit 1',
      [internationalPhone(phone), abandoned?.id ?? null],
    )
    return {
      available: {
        username: await isFree(username),
        email: !(email && isPlatformOwner(config, email)) && (await isFree(email)),
        phone: !phone || hasPhone.length === 0,
      },
    }
  })
}
