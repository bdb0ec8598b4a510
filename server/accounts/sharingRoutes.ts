/*
 * Lets those who manage a branch see and change who may enter it, and invite people from outside
 * the business. Staff and guests who are already members are switched by a list of user ids, while
 * outsiders get an invitation that they must accept themselves. An accepted invitation and the
 * direct return of former staff both end in takeIn, which writes the membership and announces it.
 * Access itself lives in the membership's role, home branch and list of branch ids, and the
 * helpers at the end work out how one switch changes that list.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { Branch, Membership } from '../../common/records/kinds'
import { hasBranchAccess, isFullRole } from '../../common/staff/permissions'
import type { Queries } from '../database/database'
import { limitPerMinute } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { announceDeed } from '../push/deeds'
import { findPersonName } from '../records/effects/firstSum'
import { type RecordRow, toRecord } from '../records/read'
import { writeRecords } from '../records/write'
import { findManagedBranch } from './branchRoutes'
import { textField } from './forms'
import { requireSession } from './gate'
import { findMembership, findPerson, joinBusiness, listMembers, lockPerson, type Person } from './people'
import { changePlaces } from './places'
import { findMemberById } from './rights'
import { listMemberships } from './scope'
import { isManagerOf, requireOwnSignIn } from './staffRules'

const INVITATIONS = '/api/v1/auth/invitations'
const INVITATIONS_PER_MINUTE = 20
/**
 * A piece of SQL shared by the list and the acceptance, so that both agree on the week. Any query
 * that uses it must name the table `invited`.
 */
const IS_RECENT = `invited.created_at > now() - interval '7 days'`

/**
 * The full list of people who shall have the branch, not a list of changes. Ids sent as text are
 * turned into numbers.
 */
const wantedUsers = z.object({ user_ids: z.array(z.coerce.number()).max(10_000) })
type InvitedRole = 'admin' | 'staff'

const answerForm = z.object({ accept: z.boolean() })
const namedBranch = z.object({ id: z.coerce.number().int().positive() })
/**
 * A missing or unknown role becomes 'staff', the lesser of the two, instead of failing the
 * request.
 */
const invitation = z.object({
  query: textField('The email or username', 255).min(
    3,
    'Enter the full email or username of the other business user.',
  ),
  role: z.enum(['admin', 'staff']).catch('staff'),
})

export async function sharingRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  const address = '/api/v1/branches/branches/:id/access'
  // The answer tells who has an account.
  const mayAsk = limitPerMinute(app, INVITATIONS_PER_MINUTE)

  app.get(address, async request => {
    const branch = await findManagedBranch(database, requireSession(request), request.params)
    return {
      success: true,
      branch_id: branch.id,
      business_id: branch.business_id,
      branch_name: branch.branch_name,
      users: await listAccess(database, branch),
    }
  })

  // Brings access in line with the wanted list by switching only the members who differ. If 5 and
  // 7 have the branch and the list is 7 and 9, then 5 loses it, 9 gains it, and `updated` is 2.
  // Ids that belong to no member have no effect.
  app.put(address, async request => {
    const wanted = new Set(wantedUsers.parse(request.body).user_ids)
    const branch = await findManagedBranch(database, requireSession(request), request.params)
    const updated = await writeRecords(database, branch.business_id, async records => {
      // Members are read inside the write, so that the switch is worked out from the records that
      // it changes. Those whose access is fixed are left out even if the list omits them.
      const members = (await listMembers(records, branch.business_id)).filter(
        member =>
          canToggle(member, branch) && hasBranchAccess(member, branch.id) !== wanted.has(member.user_id),
      )
      // The other permissions are carried over, as the change replaces the whole permissions
      // object.
      const updates = members.map(member => ({
        record: member,
        changes: { permissions: { ...member.permissions, branch_ids: toggled(member, branch) } },
      }))
      if (updates.length > 0) await changePlaces(records, branch.business_id, updates)
      return updates.length
    })
    return { success: true, message: 'Branch sharing updated', updated }
  })

  // Lists what the signed-in person may accept, oldest first. Invitations to deleted branches or
  // businesses and those older than a week do not appear.
  app.get(INVITATIONS, async request => {
    const asked = await database.query<{ business_id: number; invited_by: number }>(
      `select invited.business_id, invited.branch_id, role, invited_by, branch.data->>'branch_name' as branch_name,
              business.data->>'business_name' as business_name
         from invitations invited
         join branches branch on branch.business_id = invited.business_id and branch.id = invited.branch_id
         join businesses business on business.business_id = invited.business_id
        where person_id = $1 and ${IS_RECENT} and branch.deleted_at is null and business.deleted_at is null
        order by invited.created_at limit 100`,
      [requireSession(request).person.id],
    )
    // One of each business at a time: the next branch is offered once this one is accepted.
    const shown = new Map<number, object>()
    // An invitation counts only while its giver still manages the business. If he does not, it is
    // passed over without taking the business's place, so a later one from somebody else can be
    // shown.
    for (const { business_id, invited_by, ...invited } of asked)
      if (!shown.has(business_id) && (await isManagerOf(ground, invited_by, business_id)))
        shown.set(business_id, { ...invited, invited_by: await findPersonName(database, invited_by) })
    return { invitations: [...shown.values()] }
  })

  /** By the branch's id. */
  app.post(`${INVITATIONS}/:id`, async request => {
    const { person } = requireSession(request)
    const { id } = namedBranch.parse(request.params)
    const { accept } = answerForm.parse(request.body)
    // Declining clears all invitations of the same business, found through the one branch;
    // otherwise the next branch would be offered at once. With nothing to delete it succeeds all
    // the same.
    if (!accept) {
      await database.query(
        `delete from invitations where person_id = $1 and business_id in (
           select business_id from invitations where person_id = $1 and branch_id = $2)`,
        [person.id, id],
      )
      return { success: true }
    }
    // Only read here and not yet deleted: if requireOwnSignIn refuses, the invitation stays open
    // for another try.
    const [asking] = await database.query<{ business_id: number }>(
      'select business_id from invitations where person_id = $1 and branch_id = $2',
      [person.id, id],
    )
    if (asking) await requireOwnSignIn(ground, person.id, asking.business_id)
    // Deleting and reading in one statement means that of two acceptances at the same time only
    // one gets the row. An expired invitation is used up too and refused below.
    const [invited] = await database.query<{ role: InvitedRole; invited_by: number; is_recent: boolean }>(
      `delete from invitations invited where person_id = $1 and branch_id = $2
       returning role, invited_by, ${IS_RECENT} as is_recent`,
      [person.id, id],
    )
    const [row] = await database.query<RecordRow>(
      'select * from branches where id = $1 and deleted_at is null',
      [id],
    )
    const branch = row && toRecord<'branches'>(row)
    // Read before the outcome is decided, because a repeated acceptance finds no invitation but
    // may find the place that the first one made.
    const place = branch && (await findMemberById(database, person.id, branch.business_id))
    // Accepted before, in another window say.
    const isThere =
      place && hasBranchAccess(place, id) && (isFullRole(place.role) || invited?.role !== 'admin')
    // Somebody who already has the branch is done, unless the invitation would make him admin and
    // he has no full role yet: that one goes on to takeIn.
    if (isThere) return { success: true }
    if (
      !branch ||
      !invited?.is_recent ||
      !(await isManagerOf(ground, invited.invited_by, branch.business_id))
    )
      throw new Refusal(404, 'This invitation is no longer open. Ask the other shop to invite you again.')
    // The person who accepts is the doer, so the name of whoever invited him is passed along
    // separately for the announcement.
    const by = await findPersonName(database, invited.invited_by)
    await takeIn(ground, person, branch, invited.role, { id: person.id, by })
    return { success: true }
  })

  // Answers in two ways: 'shared' when the person is taken in at once, 'invited' for everybody
  // else, whether or not there is such an account.
  app.post(`${address}/invite`, async request => {
    const { query, role } = invitation.parse(request.body)
    const asker = requireSession(request).person
    // Counted by the asking person and before the search, so that fruitless searches use up the
    // limit as well.
    if (!mayAsk(String(asker.id)))
      throw new Refusal(429, 'Too many people were looked up. Please wait a minute and try again.')
    const branch = await findManagedBranch(database, requireSession(request), request.params)
    const person = await findPerson(database, query)
    // The shop's own former staff come back at once. All others are asked, and nobody learns who has an account.
    const isOwn =
      person?.is_active &&
      person.home_business_id === branch.business_id &&
      (await listMemberships(database, person)).length === 0
    // An active member needs no invitation. Whether he can be given another branch is decided in
    // invitedPlace, which refuses regular staff.
    const isHere = person && (await findMembership(database, branch.business_id, person.id))?.is_active
    if (!isOwn && !isHere) {
      // Only an active account gets a row, but the answer below is the same either way. Inviting
      // again renews the date, so the week starts anew with the latest role and giver.
      if (person?.is_active)
        await database.query(
          `insert into invitations (business_id, branch_id, person_id, role, invited_by) values ($1, $2, $3, $4, $5)
           on conflict (business_id, branch_id, person_id) do update set
             role = excluded.role, invited_by = excluded.invited_by, created_at = now()`,
          [branch.business_id, branch.id, person.id, role, asker.id],
        )
      return { success: true, action: 'invited', message: INVITED }
    }
    const member = await takeIn(ground, person, branch, role, asker)
    return {
      success: true,
      message: 'Branch shared',
      action: 'shared',
      user: {
        user_id: person.id,
        business_user_id: member.id,
        business_id: member.business_id,
        email: person.email,
        username: person.username,
        full_name: person.full_name,
        role: member.role,
        share_only: member.permissions.branch_share_only === true,
      },
    }
  })
}

/**
 * Worded with an "if" because it is also sent when nobody was found.
 */
const INVITED =
  'If this person has an account, they see the invitation after signing in. The branch is shared once they accept it, for which they have a week'

/** Owners hear of it, unless one of them is the `doer`. */
async function takeIn(
  ground: Ground,
  { id }: Pick<Person, 'id'>,
  branch: Branch,
  role: InvitedRole,
  doer: { id: number; by?: string },
): Promise<Membership> {
  const { database } = ground
  // Set by the `before` step, which has to run ahead of the callback that hands the person to
  // joinBusiness.
  let person!: Person
  const member = await writeRecords(
    database,
    {
      id: branch.business_id,
      before: async tx => {
        person = await lockPerson(tx, id)
      },
    },
    async records => {
      // Looked up within the write, so that the new place builds on the membership as it stands
      // now and not as the route saw it.
      const former = await findMembership(records, branch.business_id, id)
      return joinBusiness(records, person, invitedPlace(former, branch, role))
    },
  )
  const name = (await findPersonName(database, id)) ?? ''
  // Only people from outside carry the hint about their number, for example 'mobile number …4567';
  // the shop's own staff are announced without it.
  const mobile = person.home_business_id === branch.business_id ? [] : [provedNumber(person)]
  const deed = [name, ...mobile, member.role, branch.branch_name]
  announceDeed(ground, branch.business_id, doer.id, 'Branch shared', deed, 'staff', doer.by)
  return member
}

/** Anybody may have registered the invited address. A shop sees whom it has let in, but learns nobody's whole number. */
const provedNumber = ({ proved_phone }: Person) =>
  proved_phone ? `mobile number …${proved_phone.slice(-4)}` : 'mobile number not proved'

/**
 * Works out the membership to write. Active regular staff and full roles are refused; active
 * guests get one branch more; former staff invited as staff return to their old place; all others
 * start as admin or as a guest with shared branches only.
 */
function invitedPlace(former: Membership | undefined, branch: Branch, role: InvitedRole) {
  const { business_id } = branch
  const isMember = former && !former.deleted_at && former.is_active
  const isGuest = former?.permissions.branch_share_only === true
  if (isMember && (isFullRole(former.role) || !isGuest))
    throw new Refusal(
      409,
      'This person already works in this business. Use the list below to share the branch.',
    )
  // A former member of staff comes back to the place he had.
  if (former && !isGuest && role === 'staff' && !isFullRole(former.role)) {
    const { permissions } = former
    // toggled would take the branch away if he already had it, so it is called only when access is
    // missing. With home branch 3, no list and an invitation to 5, the list becomes 3 and 5.
    const branch_ids = hasBranchAccess(former, branch.id) ? permissions.branch_ids : toggled(former, branch)
    return { ...former, permissions: { ...permissions, branch_ids } }
  }
  // An admin gets neither a home branch nor a list of branches.
  if (role === 'admin') return { business_id, branch_id: null, role }
  // Only a guest who is still active keeps his earlier branches: with 4 shared and an invitation
  // to 6 he has both, while one whose membership had ended starts with 6 alone.
  const shared = isMember ? (former.permissions.branch_ids ?? []) : []
  const branch_ids = [...new Set([...shared, branch.id])]
  // Order matters: the former permissions come first, so that the new list and the guest mark
  // replace the old values.
  const permissions = { ...former?.permissions, branch_ids, branch_share_only: true }
  return { business_id, branch_id: null, role, permissions }
}

/** Full roles and managers work everywhere, and nobody is sent away from his home branch. */
function canToggle(member: Membership, branch: Branch): boolean {
  // Shared access can be switched both ways. For the other modes a switch is possible only while
  // access is missing, so it can be given but not taken.
  return accessMode(member, branch) === 'shared' || !hasBranchAccess(member, branch.id)
}

/**
 * The role is looked at before the branch, so a manager counts as 'all' even in his home branch.
 */
function accessMode(member: Membership, branch: Branch): 'all' | 'home' | 'shared' {
  if (isFullRole(member.role) || member.role === 'manager') return 'all'
  return member.branch_id === branch.id ? 'home' : 'shared'
}

/** The branches that a member may enter after his access to this one was switched. */
function toggled(member: Membership, branch: Branch): number[] {
  const { branch_ids = [] } = member.permissions
  // Taking away the last shared branch leaves an empty list, not a missing one.
  if (hasBranchAccess(member, branch.id)) return branch_ids.filter(id => id !== branch.id)
  // A list replaces the home branch, so that the home branch stands in it.
  const home = member.branch_id === null ? [] : [member.branch_id]
  // The set keeps each id once. Home branch 3, a list with 4 and a switch for 5 give 3, 4 and 5.
  return [...new Set([...home, ...branch_ids, branch.id])]
}

/**
 * Joins three reads in memory: the members of the business, their accounts, and the names of their
 * home businesses.
 */
async function listAccess(queries: Queries, branch: Branch) {
  const members = await listMembers(queries, branch.business_id)
  // Members whose account is inactive drop out here, and the order by id keeps the list steady
  // from one call to the next.
  const people = await queries.query<Person>(
    'select * from people where id = any($1) and is_active order by id',
    [members.map(member => member.user_id)],
  )
  const homes = await queries.query<{ id: number; name: string | null }>(
    `select id, data->>'business_name' as name from businesses where business_id = any($1)`,
    [people.map(person => person.home_business_id)],
  )
  const memberOf = new Map(members.map(member => [member.user_id, member]))
  // The names are keyed by the row's own id but looked up by home business, so this relies on a
  // business record having the same number in both columns.
  const nameOf = new Map(homes.map(({ id, name }) => [id, name]))
  return people.map(person => {
    const member = memberOf.get(person.id) as Membership // listed just above
    // Somebody without a home business counts as external too; his other business is then shown as
    // null.
    const isExternal = person.home_business_id !== branch.business_id
    return {
      user_id: person.id,
      full_name: person.full_name,
      username: person.username,
      email: person.email,
      role: member.role,
      has_access: hasBranchAccess(member, branch.id),
      can_toggle: canToggle(member, branch),
      access_mode: accessMode(member, branch),
      is_external: isExternal,
      proved_number: isExternal ? provedNumber(person) : null,
      other_business_name: isExternal ? (nameOf.get(person.home_business_id ?? 0) ?? null) : null,
    }
  })
}
