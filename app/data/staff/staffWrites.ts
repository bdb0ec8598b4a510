import { newLocalId } from '../../../common/records/ids'
import type { Membership, Role, User } from '../../../common/records/kinds'
import { Refusal } from '../../../common/refusal'
import {
  mergeGrants,
  type PlaceChanges,
  whyNotBranches,
  whyNotGrants,
  whyNotPlace,
  whyNotRank,
  whyNotSignIn,
} from '../../../common/staff/limits'
import { isFullRole, type Pair, toGrantSet, withGrantIds } from '../../../common/staff/permissions'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { type OutboxChange, queueChange } from '../../storage/outbox/queueChange'
import { findShopRow } from '../records/shopRows'
import { type FieldRules, tidyFields } from '../records/tidyFields'
import { dropSupersededPermissionOutbox, storeGrants } from './grants'
import { checkStaffIdentityAvailability, IDENTITY, type Identity } from './identity'
import { readRoster, type StaffMember } from './staff'

export interface StaffValues extends Identity {
  password: string
  full_name: string
  role: Role
  is_active: boolean
  /** Of whoever makes the change. */
  current_password: string
}

/** The `created_at` of the changes that one write has queued, by which its caller finds the server's answer. */
export type QueuedAt = string

/**
 * Queues the account and its place together, so that no cut leaves a name taken by somebody who cannot sign in. The
 * rows come from the server, with the first rights: a refusal leaves nothing behind here.
 */
export async function createStaffMember(values: StaffValues): Promise<QueuedAt> {
  const { password, role, is_active } = values
  const { actor, branchIds, branchId } = await readRoster()
  refuseWith(
    whyNotRank(actor, role) ??
      whyNotBranches(actor, branchIds, { role, branch_id: branchId, permissions: {} }),
  )
  const available = await checkStaffIdentityAvailability(values)
  const taken = IDENTITY.find(name => !available[name])
  if (taken) throw new Refusal(`This ${taken} is already used. Please change it before saving.`)
  const local_id = newLocalId()
  return writeStaff(({ queue }) => {
    const account = { ...accountFields(values), password, is_active, _strict_staff_identity: true }
    queue({ entity: 'user', action: 'create', local_id, data: account })
    const place = { user_local_id: local_id, role, is_active }
    queue({ entity: 'business_user', action: 'create', local_id: newLocalId(), data: place })
  })
}

/** By the id of the membership only: that of the account may be another person's membership. */
export async function updateStaffMember(
  memberId: number,
  changes: Partial<StaffValues> & Pick<PlaceChanges, 'deleted_at'>,
): Promise<QueuedAt> {
  const { roster, actor, member } = await readMember(memberId)
  const { password, current_password, role, is_active, deleted_at } = changes
  const account = accountFields(changes)
  const place = given({
    role,
    is_active,
    deleted_at,
    permissions: branchesWith(role, member, roster.branchId),
  })
  const hasAccount = Boolean(password) || Object.keys(account).length > 0
  const hasPlace = Object.keys(place).length > 0
  if (hasPlace) refuseWith(whyNotPlace(actor, member, place, roster))
  if (hasAccount && member.user_id !== actor.user_id) {
    refuseWith(whyNotRank(actor, member.role) ?? whyNotBranches(actor, roster.branchIds, member))
    if (password || IDENTITY.some(name => name in account)) refuseWith(whyNotSignIn(actor, member))
  }
  return writeStaff(async ({ edit }) => {
    // The mark outlives the password, so that a retry without it is not taken for a success.
    if (hasAccount)
      await edit('users', member.user_id, account, {
        ...(current_password && { current_password }),
        ...(password && { password, _password_given: true }),
      })
    if (hasPlace) await edit('business_users', memberId, place)
  })
}

/**
 * Full roles work in every branch. Who only helps out has no home branch: with a lesser role he keeps the one in which
 * that is decided, or he could enter none and would stand on no list.
 */
function branchesWith(
  role: Role | undefined,
  { branch_id, permissions }: StaffMember,
  here: number | null,
): Membership['permissions'] | undefined {
  if (isFullRole(role)) return {}
  const hasBranch = role === undefined || branch_id || permissions.branch_ids?.length
  return hasBranch || !here ? undefined : { branch_ids: [here], branch_share_only: true }
}

export function deactivateStaffMember(memberId: number): Promise<QueuedAt> {
  return updateStaffMember(memberId, { is_active: false, deleted_at: nowIsoUtc() })
}

export async function saveStaffPermissions(
  memberId: number,
  isWanted: (pair: Pair) => boolean,
): Promise<QueuedAt> {
  const { actor, member } = await readMember(memberId)
  if (isFullRole(member.role)) throw new Refusal('Owner/Admin users have all permissions automatically')
  refuseWith(whyNotGrants(actor, member))
  const items = withGrantIds({ id: memberId, items: mergeGrants(actor, member.grants, toGrantSet(isWanted)) })
  return writeStaff(async ({ tx, queue, now, business_id }) => {
    await dropSupersededPermissionOutbox(tx, memberId)
    await storeGrants(tx, { business_user_id: memberId, business_id, updated_at: now }, items)
    const data = { _replace_set: true, business_user_id: memberId, items }
    queue({ entity: 'user_permission', action: 'update', entity_id: memberId, data })
  })
}

async function readMember(memberId: number) {
  const roster = await readRoster()
  const member = roster.members.find(one => one.business_user_id === memberId)
  if (!member) throw new Refusal('Staff member not found')
  return { roster, actor: roster.actor, member }
}

function refuseWith(sentence: string | null): void {
  if (sentence) throw new Refusal(sentence)
}

type AccountValues = Partial<Omit<StaffValues, 'password' | 'current_password' | 'role' | 'is_active'>>

const ACCOUNT_RULES: FieldRules<AccountValues, User> = {
  email: typed => typed.trim().toLowerCase(),
  username: typed => typed.trim(),
  full_name: typed => typed.trim() || null,
  phone: typed => typed.trim() || null,
}

const accountFields = (values: AccountValues) => tidyFields(values, ACCOUNT_RULES)

const given = <Fields extends object>(fields: Fields) =>
  // Entries lose their names.
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<Fields>

interface Writer {
  tx: WriteTransaction
  now: string
  business_id: number
  queue(change: OutboxChange): void
  edit(kind: 'users' | 'business_users', id: number, fields: object, sendOnly?: object): Promise<void>
}

/** People belong to no single shop and their rows to the server, so `saveRecords` does not serve them. */
async function writeStaff(work: (writer: Writer) => void | Promise<void>): Promise<QueuedAt> {
  const { business_id, branch_id, user_id } = await getCurrentUserContext()
  const now = nowIsoUtc()
  await writeTogether(
    ['tables', 'outbox'],
    async tx => {
      const queue = (change: OutboxChange) =>
        queueChange(tx, { business_id, branch_id, created_by: user_id }, change, now)
      const edit: Writer['edit'] = async (kind, id, fields, sendOnly) => {
        const stored = await findShopRow(kind, { id }, { business_id: null, branch_id: null }, tx)
        if (!stored) throw new Refusal('User not found')
        tx.put('tables', { ...stored, ...fields, updated_at: now, _local_updated_at: now })
        const entity = kind === 'users' ? 'user' : 'business_user'
        queue({ entity, action: 'update', entity_id: id, data: { ...fields, ...sendOnly } })
      }
      await work({ tx, now, business_id: Number(business_id), queue, edit })
    },
    { durability: 'strict', failure: 'The change could not be saved on this device' },
  )
  return now
}
