import { createHash, randomBytes } from 'node:crypto'
import type { Membership, Role } from '../../common/records/kinds'
import { hasBranchAccess } from '../../common/staff/permissions'
import { prepared, type Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import type { Person } from './people'
import { chooseBranch, chooseScope, isPlatformOwner, PLATFORM_OWNER, type Place, type Scope } from './scope'

/** Who asks, and where he works. Rights in a row's own business: `requireMember`. */
export interface Session extends Scope {
  id: number
  person: Person
  branchName: string | null
  branchCode: string | null
  /** Null while he belongs to no business. */
  role: Role | null
  /** The same with the branches open to him, as it was when this request began. */
  place: Place | null
  isPlatformOwner: boolean
  /** The device that it is bound to; null until the device has told its id. */
  deviceId: string | null
}

/** The signed-in person as devices store him. */
export function sessionUser({ person, ...session }: Session) {
  return {
    id: person.id,
    username: person.username,
    email: person.email,
    full_name: person.full_name,
    phone: person.phone,
    business_id: session.businessId,
    branch_id: session.branchId,
    branch_name: session.branchName,
    branch_code: session.branchCode,
    role: session.role ?? '',
    is_owner: session.role === 'owner',
    is_platform_owner: session.isPlatformOwner,
  }
}

/**
 * A new session beside all others: tills keep old tokens in memory, and approvals sign in with another person's
 * password. A till may lie in a drawer for months, hence the year.
 */
export async function openSession(
  queries: Queries,
  personId: number,
  scope: Scope,
  deviceId: string | null = null,
): Promise<string> {
  const token = newToken()
  await queries.query(
    `with forgotten as (delete from sessions where person_id = $2 and (expires_at < now() or ended_at < now() - interval '1 month'))
     insert into sessions (token_digest, person_id, business_id, branch_id, device_id, expires_at)
     values ($1, $2, $3, $4, $5, now() + interval '1 year')`,
    [digestOf(token), personId, scope.businessId, scope.branchId, deviceId],
  )
  return token
}

/**
 * Devices read the time of issue from the token, so it has the form of a JSON Web Token. Nothing in it is trusted:
 * the whole token is looked up by its digest, and its last part is random.
 */
function newToken(): string {
  const part = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
  const iat = Math.floor(Date.now() / 1000)
  return [part({ alg: 'HS256', typ: 'JWT' }), part({ iat }), randomBytes(32).toString('base64url')].join('.')
}

export function digestOf(token: string): Buffer {
  return createHash('sha256').update(token).digest()
}

interface SessionRow extends Person, PlaceRow {
  session_id: number
  business_id: number | null
  branch_id: number | null
  device_id: string | null
}

interface PlaceRow {
  role: Role | null
  home_branch_id: number | null
  permissions: Membership['permissions'] | null
  branch_name: string | null
  branch_code: string | null
}

async function readSession(queries: Queries, token: string): Promise<SessionRow | undefined> {
  const [row] = await queries.query<Omit<SessionRow, keyof PlaceRow>>(
    prepared(`select people.id, username, email, full_name, phone, is_active, home_business_id, google_uid,
            founder_id, first_id, session.id as session_id, session.business_id, session.branch_id, session.device_id
       from sessions session join people on people.id = session.person_id and people.is_active
      where session.token_digest = $1 and session.ended_at is null and session.expires_at > now()`),
    [digestOf(token)],
  )
  if (!row) return undefined
  // Joined with the session, it would not name its business, and a cluster would ask every machine at every request.
  const [place] = await queries.query<PlaceRow>(
    prepared(`select member.data->>'role' as role, member.branch_id as home_branch_id,
            member.data->'permissions' as permissions,
            branch.data->>'branch_name' as branch_name, branch.data->>'branch_code' as branch_code
       from (select 1) asked
       left join business_users member
         on member.business_id = $1 and (member.data->>'user_id')::bigint = $2
        and member.deleted_at is null and (member.data->>'is_active')::boolean
       left join branches branch
         on branch.business_id = $1 and branch.id = $3 and branch.deleted_at is null`),
    [row.business_id, row.id, row.branch_id],
  )
  return place && { ...row, ...place }
}

/**
 * The session of a token; null when it has ended, also because its person lost his place in the business. Its branch
 * is tested each time: whoever has just finished his set-up, or lost his branch, goes on in the right one.
 */
export async function findSession(ground: Ground, token: string): Promise<Session | null> {
  const { config, database } = ground
  const row = await readSession(database, token)
  if (!row) return null

  const ownsPlatform = isPlatformOwner(config, row.email)
  const place = ownsPlatform ? PLATFORM_OWNER : placeOf(row)
  const session: Session = {
    id: row.session_id,
    person: row,
    businessId: row.business_id,
    branchId: row.branch_id,
    branchName: row.branch_name,
    branchCode: row.branch_code,
    role: place?.role ?? null,
    place,
    isPlatformOwner: ownsPlatform,
    deviceId: row.device_id,
  }
  const isBranchOpen =
    row.branch_id && row.branch_name !== null && place && hasBranchAccess(place, row.branch_id)
  if (isBranchOpen) return session

  const scope =
    row.business_id === null
      ? await chooseScope(database, row)
      : place && (await chooseBranch(database, row.business_id, place))
  if (!scope) return null
  if (scope.businessId === row.business_id && scope.branchId === row.branch_id) return session
  await database.query('update sessions set business_id = $2, branch_id = $3 where id = $1', [
    row.session_id,
    scope.businessId,
    scope.branchId,
  ])
  return findSession(ground, token)
}

function placeOf(row: SessionRow): Place | null {
  if (!row.role) return null
  return { role: row.role, branch_id: row.home_branch_id, permissions: row.permissions ?? {} }
}

/** What a device gets when it signs in or changes its branch. */
export async function signIn(ground: Ground, personId: number, scope: Scope, deviceId: string | null = null) {
  const token = await openSession(ground.database, personId, scope, deviceId)
  const session = await findSession(ground, token)
  if (!session) throw new Refusal(403, LOCKED_OUT)
  return { access_token: token, user: sessionUser(session) }
}

export const LOCKED_OUT = 'You have no access to a shop at the moment. Please ask the shop owner.'
