import { refusalOf } from '../../http/refusal'
import type { Conflict } from '../../records/effects/effects'
import type { SentChange } from './changes'

/** What became of one change. */
export interface Outcome {
  sent: SentChange
  /** The record's id, where the device has to learn it. */
  newId?: number
  /** What the server has set itself and the device shows at once. */
  newFields?: object
  conflict?: Conflict
  /** The plain sentence for staff, when the change was refused. */
  error?: string
  code?: string
  /** Somebody with other rights may make the same change. */
  isForbidden?: boolean
  /** Nothing speaks against the change: the server has failed, with this. */
  fault?: unknown
}

export function refused(sent: SentChange, error: unknown): Outcome {
  const refusal = refusalOf(error)
  if (refusal)
    return {
      sent,
      error: refusal.detail,
      ...(refusal.status === 404 && { code: 'record_missing' }),
      isForbidden: refusal.status === 403,
    }
  console.error(`push of ${sent.entity} ${sent.action}`, error)
  return {
    sent,
    error: 'The server could not store this change. Please tell support about it.',
    fault: error,
  }
}

/** The answer to a whole push. A device tells apart each of its parts, so none may be left out. */
export function answerOf(outcomes: Outcome[]) {
  const timestamp = new Date().toISOString()
  const applied = outcomes.filter(outcome => outcome.error === undefined)
  const errors = outcomes.filter(outcome => outcome.error !== undefined)
  const byLocalId = <Value>(read: (outcome: Outcome) => Value | undefined) =>
    Object.fromEntries(
      applied.flatMap(outcome => {
        const value = read(outcome)
        return outcome.sent.local_id && value !== undefined ? [[String(outcome.sent.local_id), value]] : []
      }),
    )
  return {
    success: errors.length === 0,
    applied_count: applied.length,
    new_ids: byLocalId(outcome => outcome.newId),
    new_fields: byLocalId(outcome => outcome.newFields),
    applied_keys: applied.flatMap(({ sent: { local_id, entity, entity_id } }) => [
      ...(local_id ? [String(local_id)] : []),
      ...(entity_id ? [`${entity}:${entity_id}`] : []),
    ]),
    errors: errors.map(
      ({
        sent: { entity, action, local_id, entity_id, client_timestamp },
        error,
        code,
        isForbidden,
        fault,
      }) => ({
        entity,
        action,
        local_id,
        entity_id,
        client_timestamp,
        error,
        ...(code && { code }),
        ...(isForbidden && { is_forbidden: true }),
        ...(fault !== undefined && { is_fault: true }),
      }),
    ),
    conflicts: applied.flatMap(({ sent, conflict, newId }) =>
      conflict
        ? {
            entity: sent.entity,
            entity_id: sent.entity_id ?? newId,
            local_version: sent.client_timestamp ?? null,
            server_version: conflict.storedAt,
            server_data: conflict.stored,
            local_data: conflict.wanted,
            message: conflict.message,
            timestamp,
          }
        : [],
    ),
    timestamp,
  }
}

/** Devices keep no more. */
const MOST_CONFLICTS = 100

/** Thousands of small changes would else bring back a long record each. Gives the newest, which tell what is stored. */
export function tellNewest(outcomes: Outcome[]): Outcome[] {
  const told = outcomes.filter(({ conflict }) => conflict)
  for (const { conflict } of told.slice(0, -MOST_CONFLICTS)) if (conflict) conflict.stored = {}
  return told.slice(-MOST_CONFLICTS)
}

export type PushAnswer = ReturnType<typeof answerOf>

/** Staff are to read it, and thousands of changes may each have one. */
const LONGEST_CONFLICT = 100_000

export function applied(sent: SentChange, more: Partial<Outcome> = {}): Outcome {
  const { conflict } = more
  const isLong = conflict && JSON.stringify(conflict.stored).length > LONGEST_CONFLICT
  return { sent, ...more, ...(isLong && { conflict: { ...conflict, stored: {} } }) }
}
