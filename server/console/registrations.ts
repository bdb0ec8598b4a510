/*
 * Lists people who signed up by themselves and whom the reader has not yet marked as read, newest
 * first, with the businesses they own. A second route sets that mark. Marks belong to one reader,
 * so they hide nothing from another.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { Registration } from '../../common/console/people'
import { requireSession } from '../accounts/gate'
import type { Ground } from '../http/ground'

const PATH = '/api/v1/platform-subscriptions/registrations'
const id = z.coerce.number().int().positive()
const pageQuery = z.object({ limit: id.max(100).default(3), before_id: id.optional() })

/** Who has signed up by himself. Staff are younger than the business that made their accounts. */
export async function registrationRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.get(PATH, async request => {
    const { limit, before_id } = pageQuery.parse(request.query)
    // A person counts when he has no home business or one made no earlier than himself. One row
    // more than asked is fetched to learn whether another page follows. With limit 3 and the ids
    // 20, 18, 17 and 15, the page ends at 17, `next_before_id` is 17, and the next page begins
    // with 15.
    const found = await database.query<Omit<Registration, 'businesses'>>(
      `select person.id, full_name, username, email, phone, person.created_at
         from people person left join businesses home on home.business_id = home_business_id
        where person.id < $2 and platform_owner_email is null
          and (home.id is null or home.created_at >= person.created_at)
          and not exists (select from registration_reads where reader_id = $1 and person_id = person.id)
        order by person.id desc limit $3`,
      [requireSession(request).person.id, before_id ?? Number.MAX_SAFE_INTEGER, limit + 1],
    )
    // Asks once for the whole page; deleted businesses and roles other than owner stay out.
    const businesses = await database.query<Registration['businesses'][number] & { owner_id: number }>(
      `select (member.data->>'user_id')::bigint as owner_id, business.id, business.data->>'phone' as phone,
              business.data->>'business_name' as business_name
         from business_users member join businesses business using (business_id)
        where (member.data->>'user_id')::bigint = any($1) and member.data->>'role' = 'owner'
          and business.deleted_at is null
        order by business.id`,
      [found.map(person => person.id)],
    )
    const registrations = found.slice(0, limit).map(person => ({
      ...person,
      businesses: businesses.filter(one => one.owner_id === person.id).map(({ owner_id, ...one }) => one),
    }))
    return { registrations, next_before_id: found.length > limit ? registrations.at(-1)?.id : null }
  })

  app.post(`${PATH}/:id/read`, async request => {
    // Selecting from `people` makes an unknown id insert nothing. That and a repeated mark both
    // answer with success.
    await database.query(
      `insert into registration_reads (reader_id, person_id) select $1, id from people where id = $2
       on conflict do nothing`,
      [requireSession(request).person.id, z.object({ id }).parse(request.params).id],
    )
    return { success: true }
  })
}
