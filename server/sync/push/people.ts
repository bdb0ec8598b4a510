import { z } from 'zod'
import type { Kind } from '../../../common/records/kinds'
import { emailField, newPasswordField, requiredField, textField } from '../../accounts/forms'
import { isPlatformOwner } from '../../accounts/scope'
import {
  changeMembership,
  changeStaffAccount,
  createMembership,
  createStaffAccount,
  type Employer,
  findStaffAccountId,
  replaceGrants,
} from '../../accounts/staff'
import type { Config } from '../../config'
import { Refusal, refusalOf } from '../../http/refusal'
import { findPersonName } from '../../records/effects/firstSum'
import { findByLocalIds } from '../../records/localIds'
import { findRecord } from '../../records/read'
import { writeRecords } from '../../records/write'
import type { Change } from './changes'
import { conflictingFields, keyOf, pick, readHistories, rememberChanges } from './fieldEdits'
import { applied, type Outcome } from './outcome'
import { sendAgain } from './work'

/** These go beyond one business and take locks of their own, each in its own transaction. */
export const isPersonal = (kind: Kind) => ['users', 'business_users', 'user_permissions'].includes(kind)

const flag = z
  .union([z.boolean(), z.number(), z.string()])
  .transform(value => [true, 1, '1', 'true'].includes(value))
const id = z.coerce.number().int().positive()
const account = z.object({
  username: requiredField('The username', 50),
  email: emailField(),
  full_name: textField('The name', 255).nullish(),
  phone: textField('The phone', 40).nullish(),
  password: newPasswordField(6).optional(),
})
const accountChanges = account.partial().extend({
  is_active: flag.optional(),
  /** Of whoever makes the change. */
  current_password: z.string().max(1000).optional(),
})
/** A business has fewer, and each is looked for among all others. */
const branchIds = z.array(id).max(1000)
const place = z.object({
  role: z
    .string()
    .trim()
    .toLowerCase()
    .pipe(z.enum(['owner', 'admin', 'manager', 'cashier', 'staff', 'viewer'])),
  branch_id: id.nullish().transform(value => value ?? null),
  permissions: z
    .object({ branch_ids: branchIds.optional(), branch_share_only: z.boolean().optional() })
    .optional(),
})
const placeChanges = place.omit({ branch_id: true }).partial().extend({
  is_active: flag.optional(),
  deleted_at: z.string().nullish(),
})

/** What an edit of them can change. Somebody may send any other names with it, and they would be remembered for good. */
const EDITED = new Set(['items', ...Object.keys(accountChanges.shape), ...Object.keys(placeChanges.shape)])

/** With the id of what it changes, by whatever name the device knows that: owners hear of it by the same. */
export async function withTarget(employer: Employer, change: Change): Promise<Change> {
  const { kind, action, serverId, sent } = change
  if (serverId !== null || (action === 'create' && kind !== 'user_permissions')) return change
  const { business_user_id: named } = Object(sent.data)
  const found = (await findTarget(employer, change)) ?? id.safeParse(named).data
  return { ...change, serverId: found ?? null }
}

/** Staff accounts, their places and rights. After a refusal the device gets the true record back. */
export async function changePeople(
  config: Config,
  employer: Employer,
  change: Change,
  deviceId: string | null,
): Promise<Outcome> {
  try {
    return await applyToPeople(config, employer, change, deviceId)
  } catch (error) {
    const { database, businessId } = employer
    if (refusalOf(error) && change.serverId !== null)
      await writeRecords(database, businessId, records => sendAgain(records, change))
    throw error
  }
}

/** What an owner has to know of: by it somebody can sign in, perhaps as a colleague, or no longer. */
export async function deedOf(
  { database, businessId, personId }: Employer,
  { kind, action, serverId, sent }: Change,
): Promise<string[] | undefined> {
  const data: Record<string, unknown> = Object(sent.data)
  if (kind === 'users' && action === 'create') return [String(data.username), 'new']
  const isClosed = action === 'delete' || data.deleted_at || flag.safeParse(data.is_active).data === false
  const hasNewPlace = data.role ? `now ${data.role}` : data.permissions && 'other branches'
  const deed = {
    users: isClosed && 'closed',
    business_users: isClosed ? 'closed' : hasNewPlace,
    user_permissions: 'other rights',
  }[kind as 'users']
  if (!deed || !serverId) return undefined
  const place = kind !== 'users' && (await findRecord(database, 'business_users', businessId, serverId))
  const id = place ? Number(place.user_id) : serverId
  return id === personId ? undefined : [(await findPersonName(database, id)) ?? 'somebody', String(deed)]
}

async function applyToPeople(
  config: Config,
  employer: Employer,
  change: Change,
  deviceId: string | null,
): Promise<Outcome> {
  const { kind, action, localId, sent } = change
  const data = (sent.data ?? {}) as Record<string, unknown> // `readChange` has looked at it
  if (typeof data.email === 'string' && isPlatformOwner(config, data.email))
    throw new Refusal(409, 'This email is already used. Please change it before saving.')

  if (action === 'create' && kind === 'users')
    return applied(change.sent, { newId: await createStaffAccount(employer, account.parse(data), localId) })
  if (action === 'create' && kind === 'business_users') {
    const userId = data.user_id
      ? id.parse(data.user_id)
      : await requireNewAccount(employer, data.user_local_id)
    const branch_id = change.place.branch_id
    const membershipId = await createMembership(
      employer,
      userId,
      { ...place.parse(data), branch_id },
      data.is_active !== false,
      localId,
    )
    return applied(change.sent, { newId: membershipId })
  }

  const { database, businessId } = employer
  const targetId = id.parse(change.serverId)
  // Without the passwords, of which no quick digest may be stored.
  const key = keyOf({
    ...change,
    sent: { ...sent, data: { ...data, password: undefined, current_password: undefined } },
  })
  const history = (await readHistories(database, businessId, [targetId])).get(targetId)
  // Its answer was lost. Applied again, it would undo what somebody has decided about this person since.
  if (change.madeAt && history?.applied.includes(key)) return applied(sent)

  // Taken without it, the change would count as done while the former password still opens the account.
  if (data._password_given && !data.password)
    throw new Refusal(
      422,
      'A password is not kept after a refusal. Please enter the new password again in Staff Management.',
    )

  // It may have waited on its device for days. What another device has decided since stands, and is written once more.
  const record = await findRecord(database, kind as 'sales', businessId, targetId) // of any kind
  const newer = record && history ? conflictingFields(history, record, change, deviceId) : []
  const kept = newer.some(name => PLACE.includes(name)) ? [...new Set([...newer, ...PLACE])] : newer
  const standing = record ? pick(record, kept) : {}
  await editPeople(employer, change, targetId, { ...data, ...standing })
  const names = Object.keys(change.fields).filter(name => EDITED.has(name) && !kept.includes(name))
  await writeRecords(database, businessId, records =>
    rememberChanges(records, businessId, [{ id: targetId, key, names, by: deviceId }]),
  )
  if (!record || kept.length === 0) return applied(sent)
  const wanted = pick(change.fields, kept)
  return applied(sent, { conflict: { stored: standing, wanted, storedAt: record.updated_at } })
}

/** They decide together what somebody may enter. */
const PLACE = ['role', 'permissions']

async function editPeople(
  employer: Employer,
  { kind, action }: Change,
  targetId: number,
  data: Record<string, unknown>,
): Promise<void> {
  const deleted = action === 'delete' ? { deleted_at: new Date().toISOString() } : {}
  if (kind === 'user_permissions') await replaceGrants(employer, targetId, data.items)
  else if (kind === 'business_users')
    await changeMembership(employer, targetId, { ...placeChanges.parse(data), ...deleted })
  else
    await changeStaffAccount(employer, targetId, {
      ...accountChanges.parse(data),
      ...(action === 'delete' && { is_active: false }),
    })
}

/** A place is queued together with its account, before that has an id. */
async function requireNewAccount({ database, businessId }: Employer, localId: unknown): Promise<number> {
  const found = await findStaffAccountId(database, businessId, String(localId))
  if (found) return found
  throw new Refusal(422, 'The account was not made. Please add the staff member again in Staff Management.')
}

async function findTarget({ database, businessId }: Employer, { kind, localId }: Change) {
  return localId ? (await findByLocalIds(database, kind, businessId, [localId])).get(localId)?.id : undefined
}
