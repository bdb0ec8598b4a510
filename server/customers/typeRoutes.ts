/*
 * Serves the customer types of one business over HTTP: listing them, adding one and marking one
 * deleted. Each route first goes through `admit`, which yields the business id that all later
 * queries use. Both changes then run through `storeType`, which reads the present list, lets the
 * route choose a row from it, stores that row and answers with the list read anew.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import {
  type CustomerType,
  cleanTypeName,
  DEFAULT_CUSTOMER_TYPE,
  isTypeKey,
  normalizeCustomerTypes,
  TYPE_NAME_FAULT,
} from '../../common/customers/customerTypes'
import { plainText, stripControlChars } from '../../common/text/cleanText'
import { requireSession } from '../accounts/gate'
import { requireMember, requireRight } from '../accounts/rights'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { writeRecords } from '../records/write'

const PATH = '/api/v1/customers/types'

/**
 * Query strings arrive as text, so '12' becomes 12; zero, negative numbers and fractions are
 * refused.
 */
const query = z.object({ business_id: z.coerce.number().int().positive() })
const named = z.object({ name: z.string(TYPE_NAME_FAULT) })
const keyed = z.object({ key: z.string() })

async function readTypes(queries: Queries, businessId: number): Promise<CustomerType[]> {
  return normalizeCustomerTypes(
    await queries.query(
      'select key, name, deleted from customer_types where business_id = $1 order by position',
      [businessId],
    ),
  )
}

const MOST_TYPES = 500

/** Made of the name where that has Latin letters, and otherwise a number. */
function newKey(name: string, types: readonly CustomerType[]): string {
  if (types.length >= MOST_TYPES) throw new Refusal(409, 'There is no room for another customer type.')
  const taken = new Set(types.map(type => type.key))
  const isFree = (key: string) => isTypeKey(key) && !taken.has(key)
  // Where `plainText` gives 'vip gold 2', the key is 'vip-gold-2'. A name without such letters or
  // digits gives an empty key.
  let key = (plainText(name).match(/[a-z0-9]+/g) ?? []).join('-').slice(0, 50)
  // A key that is taken or unfit is replaced, not extended: with 'vip' taken, the next tries are
  // type-1, type-2 and so on.
  for (let number = 1; !isFree(key); number++) key = `type-${number}`
  return key
}

export async function customerTypeRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  // Without an action, membership of the business is enough, as for reading.
  async function admit(request: FastifyRequest, action?: 'add' | 'delete'): Promise<number> {
    const { business_id } = query.parse(request.query)
    const member = await requireMember(database, requireSession(request), business_id)
    if (action) requireRight(member, 'customers', action)
    return business_id
  }

  /** Under the business's lock: two devices that add one name get one type. */
  function storeType(business_id: number, choose: (types: CustomerType[]) => CustomerType) {
    return writeRecords(database, business_id, async records => {
      const { key, name, deleted } = choose(await readTypes(records, business_id))
      // A known key keeps its stored name and changes just `deleted`, so this one statement adds,
      // brings back and deletes.
      await records.query(
        `insert into customer_types (business_id, key, name, deleted) values ($1, $2, $3, $4)
         on conflict (business_id, key) do update set deleted = excluded.deleted`,
        [business_id, key, name, deleted],
      )
      // Read through the same `records`, so that the answer includes the row just written.
      return { key, answer: { business_id, types: await readTypes(records, business_id) } }
    })
  }

  app.get(PATH, async request => {
    const business_id = await admit(request)
    return { business_id, types: await readTypes(database, business_id) }
  })

  app.post(PATH, async request => {
    const businessId = await admit(request, 'add')
    const name = cleanTypeName(stripControlChars(named.parse(request.body).name))
    if (!name) throw new Refusal(400, TYPE_NAME_FAULT)
    const { key, answer } = await storeType(businessId, types => {
      // Names count as equal when their plain texts are. The known key and spelling then win over
      // what was sent, and `deleted: false` brings the type back.
      const known = types.find(type => plainText(type.name) === plainText(name))
      return { key: known?.key ?? newKey(name, types), name: known?.name ?? name, deleted: false }
    })
    return { ...answer, created_key: key }
  })

  app.delete(`${PATH}/:key`, async request => {
    const businessId = await admit(request, 'delete')
    const { key } = keyed.parse(request.params)
    if (key === DEFAULT_CUSTOMER_TYPE) throw new Refusal(400, 'The default customer type cannot be deleted.')
    const { answer } = await storeType(businessId, types => {
      const type = types.find(one => one.key === key)
      // Thrown before the insert, which would otherwise go ahead without a row to mark.
      if (!type) throw new Refusal(404, 'This customer type does not exist.')
      return { ...type, deleted: true }
    })
    return answer
  })
}
