/*
 * Serves the requests that list, found and edit businesses. What a person may see follows from his
 * memberships; the platform owner alone has a list that reads all records directly. Founding is
 * one write in two steps: the first locks the person and decides whether the request means a
 * business he already owns, the second creates, updates or merely returns it. A founder also
 * becomes an owner member there, and by that membership a repeated request finds the business
 * again.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { Business, RecordBase } from '../../common/records/kinds'
import { hasBranchAccess } from '../../common/staff/permissions'
import type { Queries } from '../database/database'
import { answererOf, limitPerMinute } from '../http/addressLimit'
import type { FormFields } from '../http/formFields'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { listRecords, type RecordRow, toRecord } from '../records/read'
import { newBusinessId, type RecordWriter, writeRecords } from '../records/write'
import { emailField, idParams, isSame, isSameName, requiredField, textField } from './forms'
import { requireSession } from './gate'
import { joinBusiness, lockPerson } from './people'
import { requireFullRole, requireMember } from './rights'
import { listMemberships } from './scope'
import type { Session } from './sessions'
import { requireOwnSignIn } from './staffRules'

/** Of one founder and his staff. Each business has a share of the disk and of the server; further shops are branches. */
const FOUNDED_A_DAY = 10

/**
 * Founding and editing both build on this form. It has no fields for `business_code`, `is_active`
 * and `created_by`, because `foundBusiness` sets them itself.
 */
const businessForm = z.object({
  business_name: requiredField('The business name', 120),
  email: emailField(),
  phone: requiredField('The phone number', 40),
  address: textField('The address', 300),
  city: textField('The city', 120),
  state: textField('The state', 120),
  country: requiredField('Country', 120),
  timezone: requiredField('Timezone', 60).refine(isTimeZone, 'Please choose a time zone from the list.'),
  currency: requiredField('Currency', 3).regex(/^[A-Z]{3}$/, 'Please choose a currency from the list.'),
} satisfies FormFields<Omit<Business, keyof RecordBase | 'business_code' | 'is_active' | 'created_by'>>)
type BusinessForm = z.infer<typeof businessForm>

/**
 * The defaults stand before the spread, so a field that was sent wins: without a currency the
 * result has LKR, with USD it keeps USD. They belong to founding only; in an edit, a currency left
 * out would otherwise be reset to LKR.
 */
const newBusinessForm = businessForm
  .partial({ address: true, city: true, state: true, currency: true })
  .transform(form => ({ address: '', city: '', state: '', currency: 'LKR', ...form }))

function isTimeZone(name: string): boolean {
  // The constructor throws a RangeError for a zone it does not know, so the catch is the answer
  // no: `Asia/Colombo` gives true, `Mars/Base` false.
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone: name }))
  } catch {
    return false
  }
}

export async function businessRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground

  for (const address of ['/api/v1/branches', '/api/v1/branches/businesses-and-branches'])
    app.get(address, async request => {
      const session = requireSession(request)
      return { success: true, ...(await listOpen(database, session)), current_branch_id: session.branchId }
    })

  app.get('/api/v1/branches/admin/all-businesses-branches', async request => {
    const session = requireSession(request)
    if (!session.isPlatformOwner) throw new Refusal(403, 'Only the platform owner can see all businesses.')
    // One query for both kinds, so that the two lists show the same moment. `listOf` splits the
    // rows and keeps their order by id.
    const rows = await database.query<RecordRow & { kind: string }>(
      `select * from records where kind in ('businesses', 'branches') and deleted_at is null order by id`,
    )
    const listOf = (kind: string) => rows.filter(row => row.kind === kind).map(row => toRecord(row))
    return {
      success: true,
      businesses: listOf('businesses'),
      branches: listOf('branches'),
      current_branch_id: session.branchId,
    }
  })

  // The window is 24 * 60 = 1440 minutes, so this limit counts over a day in spite of the
  // function's name.
  const mayFound = limitPerMinute(app, FOUNDED_A_DAY, { minutes: 24 * 60 })
  app.post('/api/v1/branches/businesses', async request => {
    const session = requireSession(request)
    const form = newBusinessForm.parse(request.body)
    // Read apart from the form, because `foundBusiness` spreads the whole form into the record.
    const { onboarding } = z.object({ onboarding: z.boolean().optional() }).parse(request.body)
    // A newcomer may always set up his own business; staff of a shop may not found others beside it.
    if (session.businessId !== null && session.person.home_business_id !== null)
      requireFullRole(await requireMember(database, session, session.businessId))
    // Asked after the form and the role have passed, so that a request refused there uses up
    // nothing of the day's share.
    if (!mayFound(String(answererOf(session.person))))
      throw new Refusal(429, 'You have set up many businesses today. Please go on tomorrow.')
    const { business, isResumed } = await createBusiness(ground, session, form, onboarding === true)
    return { success: true, data: business, branch_id: null, resumed: isResumed }
  })

  app.put('/api/v1/branches/businesses/:id', async request => {
    const { id } = idParams.parse(request.params)
    const form = businessForm.partial().parse(request.body)
    // The role counts in the business that the address names, which need not be the one where the
    // session works.
    requireFullRole(await requireMember(database, requireSession(request), id))
    const data = await writeRecords(database, id, records =>
      records.update('businesses', { business_id: id, id }, form),
    )
    return { success: true, data }
  })
}

/** The businesses and branches that a person may enter. */
async function listOpen(queries: Queries, { person }: Session) {
  const members = await listMemberships(queries, person)
  // Promise.all keeps the order of the memberships, so both flattened lists follow it whichever
  // query ends first.
  const shops = await Promise.all(
    members.map(async member => ({
      businesses: await listRecords(queries, 'businesses', member.business_id),
      branches: (await listRecords(queries, 'branches', member.business_id)).filter(branch =>
        hasBranchAccess(member, branch.id),
      ),
    })),
  )
  return {
    businesses: shops.flatMap(shop => shop.businesses),
    branches: shops.flatMap(shop => shop.branches),
  }
}

/**
 * A business has no branch at first, so that a reload in the middle of the set-up comes back to it. Staff who never
 * saw the answer press the button again: that finds the business and makes no second one.
 */
async function createBusiness(
  { config, database }: Ground,
  { person }: Session,
  form: BusinessForm,
  isOnboarding: boolean,
): Promise<{ business: Business; isResumed: boolean }> {
  // Drops empty values: `{ city: '', country: 'Nepal' }` becomes `{ country: 'Nepal' }`, so an
  // update with it cannot blank a stored city.
  const filled: Partial<BusinessForm> = Object.fromEntries(Object.entries(form).filter(([, value]) => value))
  // These three carry the decision from the first callback to the second. No `earlier`: create;
  // `earlier` and an id: update; `earlier` and id 0: give it back unchanged.
  let earlier: Business | undefined
  let isResumed = false
  let id: number
  const business = await writeRecords(
    database,
    async tx => {
      // Has to come before `listOwn`: of two presses at the same moment the second then waits, and
      // finds the business of the first.
      await lockPerson(tx, person.id)
      // Set anew in each run, as are `isResumed` and `earlier`, so that nothing is left over
      // should the callback run again.
      id = 0
      const own = await listOwn(tx, person.id)
      // Only the set-up takes up a business without branches. Elsewhere the same data must match,
      // or a further business would overwrite one that has no branch yet.
      const unfinished = isOnboarding ? own.find(item => !item.hasBranches)?.business : undefined
      isResumed = unfinished !== undefined
      earlier = unfinished ?? own.find(({ business }) => isSame(business, form))?.business
      // What somebody types again after a reload is newer; fields that he leaves empty now keep what they had.
      if (earlier && isResumed && !isSame<Partial<BusinessForm>>(earlier, filled)) id = earlier.id
      if (earlier) return id ? [id] : []
      // A business with the same data was found above, so here the name is the same but something
      // else differs.
      if (own.some(({ business }) => isSameName(business.business_name, form.business_name)))
        throw new Refusal(409, 'You already have a business of this name. Please choose another name.')
      // Reached only when a business is really founded; a repeated request has returned before.
      await requireOwnSignIn({ config, database: tx }, person.id, null)
      id = await newBusinessId(tx)
      return [id]
    },
    async records => {
      if (!earlier) return foundBusiness(records, id, person.id, form)
      return id ? records.update('businesses', earlier, filled) : earlier
    },
  )
  return { business, isResumed }
}

async function foundBusiness(
  records: RecordWriter,
  id: number,
  founderId: number,
  form: BusinessForm,
): Promise<Business> {
  // A business belongs to itself, so its id and `business_id` are one number, on which `listOwn`
  // joins. Id 42 gets the code B42.
  const { record } = await records.create('businesses', {
    ...form,
    business_id: id,
    id,
    business_code: `B${id}`,
    is_active: true,
    created_by: founderId,
  })
  // Only the first business becomes the home: somebody at home in 7 who founds 12 stays at home in
  // 7.
  await records.query('update people set home_business_id = $2 where id = $1 and home_business_id is null', [
    founderId,
    id,
  ])
  // Read after the update, so that `joinBusiness` gets the founder with his home business set.
  const founder = await lockPerson(records, founderId)
  await joinBusiness(records, founder, { business_id: id, branch_id: null, role: 'owner' })
  return record
}

async function listOwn(
  queries: Queries,
  personId: number,
): Promise<{ business: Business; hasBranches: boolean }[]> {
  // User and role lie in the JSON of the membership, hence the cast from text. A deleted
  // membership or another role does not make a business his own.
  const rows = await queries.query<RecordRow & { has_branches: boolean }>(
    `select business.*, exists (select from branches where business_id = business.business_id) as has_branches
       from business_users member
       join businesses business on business.business_id = member.business_id and business.id = member.business_id
      where (member.data->>'user_id')::bigint = $1 and member.data->>'role' = 'owner' and member.deleted_at is null`,
    [personId],
  )
  return rows.map(row => ({ business: toRecord<'businesses'>(row), hasBranches: row.has_branches }))
}
