import { isServerId } from '../../../common/records/ids'
import { kindNamed } from '../../../common/records/kinds'
import { isFullRole } from '../../../common/staff/permissions'
import type { SessionUser } from '../../auth/types'
import type { OutboxEntry } from '../../storage/database/schema'
import { isOfBusiness } from '../../storage/outbox/outbox'
import { isRecord } from '../../storage/outbox/payloadTimes'
import {
  DUPLICATE_KEY_ERROR_RE,
  errorDetailText,
  INVALID_ENTITY_ID_ERROR_RE,
  isUnresolvedReturnLineError,
  PASSING_REFUSAL,
} from '../../storage/outbox/pushErrors'
import { kindOf } from './batches'
import { toPushChange } from './wire'

type Fields = Record<string, unknown>

/** What the server says about the changes of one request. Every part of it may be missing. */
export interface PushAnswer {
  /** True when nothing was refused. */
  success?: boolean
  /** The server's id of each record that it knows by a local id. */
  new_ids?: Record<string, unknown>
  /** What the server has set itself, by local id. */
  new_fields?: Record<string, Fields>
  /** Local ids, and `<entity>:<server id>`. */
  applied_keys?: unknown[]
  errors?: Fields[]
  conflicts?: Fields[]
  timestamp?: string
}

type Person = Pick<SessionUser, 'id' | 'business_id'>

/** What becomes of one change. */
export type Verdict =
  | { status: 'applied'; serverId: number | null; fields?: Fields; reason?: string }
  /** It is sent again. Some waits are usual; the others end with the fifth. */
  | { status: 'pending'; reason: string; isCounted: boolean; error?: Fields; refusedTo?: Person }
  /** A refusal is the server's decision, and neither a fault of its own nor a matter of time. */
  | { status: 'error'; reason: string; error?: Fields; isRefusal?: boolean; isForbidden?: boolean }

const WAITS_FOR_LINE = /Waiting for original sale item server ID/i

/** Reads from the answer what became of a change that was sent. */
export function judge(entry: OutboxEntry, answer: PushAnswer): Verdict {
  const { action, entity, local_id } = entry
  const given = answer.new_ids?.[local_id ?? '']
  const newId = isServerId(given) ? Number(given) : null
  const serverId = newId ?? (isServerId(entry.entity_id) ? Number(entry.entity_id) : null)
  const applied = { status: 'applied', serverId, fields: answer.new_fields?.[local_id ?? ''] } as const
  if (action === 'create' && newId) return applied

  const error = findError(entry, answer.errors ?? [])
  if (error) return judgeError(entry, error)

  const keys = answer.applied_keys ?? []
  const isWholeApplied = answer.success === true && !answer.errors?.length
  if (action !== 'create') {
    const isNamed = keys.includes(local_id) || keys.includes(`${entity.toLowerCase()}:${serverId}`)
    if (newId || isNamed || isWholeApplied) return applied
    return again('Update/delete not acknowledged by server (no applied_keys) — will retry')
  }
  return again(
    isWholeApplied
      ? 'Server reported success but returned no server_id in new_ids — will retry'
      : 'No server_id acknowledgment from push — kept pending to sync fully',
  )
}

const again = (reason: string, error?: Fields): Verdict => ({
  status: 'pending',
  reason,
  isCounted: true,
  error,
})

function judgeError(entry: OutboxEntry, error: Fields): Verdict {
  const kind = kindOf(entry)
  const text = errorDetailText(error) || 'Server rejected this change'
  if (kind === 'sale_items' && WAITS_FOR_LINE.test(text)) {
    return { status: 'pending', reason: text, isCounted: false, error }
  }
  if (kind === 'products' && entry.action !== 'create') {
    // There is nothing left to change. A category or supplier that is missing has another code.
    const isGone = isServerId(entry.entity_id)
      ? error.code === 'record_missing'
      : INVALID_ENTITY_ID_ERROR_RE.test(text)
    if (isGone) return { status: 'applied', serverId: null, reason: text }
  }
  if (DUPLICATE_KEY_ERROR_RE.test(text)) {
    return again(`Duplicate on server but no server_id returned — will retry. ${text}`, error)
  }
  if (kind === 'refund_items' && entry.action === 'create' && isUnresolvedReturnLineError(text)) {
    return again(text, error)
  }
  const isRefusal = !error.is_fault && !PASSING_REFUSAL.test(text)
  return { status: 'error', reason: text, error, isRefusal, isForbidden: error.is_forbidden === true }
}

/**
 * Whoever signs in sends what others have left waiting, of any business. What only he may not do is not refused to them:
 * it waits for its maker, or for an owner, who may do everything. His role is that of the business at hand: what he may
 * not do in another one waits until somebody works there.
 */
export function keepForMaker(
  entry: OutboxEntry,
  verdict: Verdict,
  { id, role, business_id }: Person & Pick<SessionUser, 'role'>,
): Verdict {
  const isOfOther = entry.made_by !== undefined && entry.made_by !== id && !isFullRole(role)
  const isKept = isOfOther || !isOfBusiness(entry, business_id)
  if (verdict.status !== 'error' || !verdict.isForbidden || !isKept) return verdict
  const { reason, error } = verdict
  return { status: 'pending', reason, error, isCounted: false, refusedTo: { id, business_id } }
}

/** Ids are unique within a kind only: customer 42 is not product 42. Of two edits of one record only one may be refused. */
function findError(entry: OutboxEntry, errors: readonly unknown[]): Fields | undefined {
  const madeAt = toPushChange(entry).client_timestamp
  const isSame = (a: unknown, b: unknown) => Boolean(a) && String(a) === String(b)
  return errors
    .filter(isRecord)
    .findLast(
      ({ entity, action, local_id, entity_id, client_timestamp }) =>
        (!client_timestamp || client_timestamp === madeAt) &&
        (!entity || kindNamed(String(entity)) === kindOf(entry)) &&
        (!action || action === entry.action) &&
        (isSame(local_id, entry.local_id) || isSame(entity_id, entry.entity_id)),
    )
}
