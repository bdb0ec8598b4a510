/*
 * Works out for whom an AI app's token acts and what it may do at the moment of the call.
 * findGrant goes from the token to its grant, on to the session and the person behind it, and then
 * weighs the stored permissions against the membership of today. The consent routes use the same
 * mayAllow when a person decides, so both sides follow one rule.
 */
import { randomBytes } from 'node:crypto'
import { type Permissions, permitted } from '../../common/aiApps/consent'
import { isFullRole } from '../../common/staff/permissions'
import type { Person } from '../accounts/people'
import { findMember, type Member } from '../accounts/rights'
import { isPlatformOwner } from '../accounts/scope'
import { digestOf, type Session } from '../accounts/sessions'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { findRecord } from '../records/read'

export interface Place {
  business_id: number
  branch_id: number
}

export type Actor = Pick<Session, 'person' | 'isPlatformOwner'>

/** For whom an application acts, and what he has allowed it and still may. */
export interface Grant extends Actor, Place, Permissions {
  id: number
}

/** 43 characters. Only their digests are stored. */
export const newSecret = () => randomBytes(32).toString('base64url')

/**
 * Reading for analysis takes a full role, within the branch or across branches. Managing other
 * branches is left to the platform owner, whatever the role.
 */
export const mayAllow = (member: Member, actor: Pick<Actor, 'isPlatformOwner'>) => ({
  can_allow_analysis: isFullRole(member.role),
  can_allow_multi_analysis: isFullRole(member.role),
  can_allow_multi_manage: actor.isPlatformOwner,
})

export async function describePlace(queries: Queries, { business_id, branch_id }: Place) {
  const business = await findRecord(queries, 'businesses', business_id, business_id)
  const branch = await findRecord(queries, 'branches', business_id, branch_id)
  // The optional chain lets a missing branch count as an inactive one, so both end in the same
  // 404.
  if (!business || business.deleted_at || !branch?.is_active || branch.deleted_at)
    throw new Refusal(404, 'This branch does not exist or is closed.')
  return {
    business_name: business.business_name,
    branch_name: branch.branch_name,
    timezone: business.timezone,
  }
}

/**
 * The query that takes this in must give the sessions table the alias session.
 */
export const LIVING_SESSION = 'session.ended_at is null and session.expires_at > now()'

/** Null for a token that is none, has expired, or whose person has left the business. */
export async function findGrant({ database, config }: Ground, token: string): Promise<Grant | null> {
  // These are inner joins, so a single broken link, such as an ended session or an inactive
  // person, leaves no row. The person is packed into one JSON value, which keeps his id apart from
  // that of the grant.
  const [row] = await database.query<Place & { id: number; permissions: Permissions; person: Person }>(
    `select given.id, given.business_id, given.branch_id, permissions,
            (select to_jsonb(known) from (
               select people.id, username, email, full_name, phone, is_active, home_business_id, google_uid,
                      founder_id, first_id) known
            ) as person
       from ai_tokens
       join ai_grants given on given.id = grant_id
       join sessions session on session.token_digest = session_digest and ${LIVING_SESSION}
       join people on people.id = session.person_id and people.is_active
      where access_digest = $1 and access_expires_at > now()`,
    [digestOf(token)],
  )
  if (!row) return null
  // The stored permissions are split off so that they cannot slip into the result unweighed.
  const { permissions, ...grant } = row
  const actor = { person: row.person, isPlatformOwner: isPlatformOwner(config, row.person.email) }
  const member = await findMember(database, actor, row.business_id)
  // No membership gives null. Otherwise the narrowed permissions are added: analysis once allowed
  // by an admin is gone when he has become a cashier, though the grant still records it.
  return member && { ...grant, ...actor, ...permitted(permissions, mayAllow(member, actor)) }
}
