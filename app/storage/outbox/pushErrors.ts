import { isRecord } from './payloadTimes'

/** After this many sends without a usable answer a change stops being sent by itself and is shown as failed. */
export const MAX_PUSH_UNACK_ATTEMPTS = 5

export const DUPLICATE_KEY_ERROR_RE = /duplicate key|UniqueViolation/i
export const INVALID_ENTITY_ID_ERROR_RE =
  /invalid_entity_id|InvalidTextRepresentation|invalid input syntax for type integer/i

/** The server says so while something else is still on its way to it. */
export const PASSING_REFUSAL = /not found \/ not allowed|Use Cash Registry API to change a closed register/i

/** A refund line that came before its refund or its sale: it is sent again, not given up. */
export function isUnresolvedReturnLineError(text: string): boolean {
  return /Refund with local_id .+ not found|Could not resolve sale_item_id|null value in column ["']sale_item_id["']/i.test(
    text,
  )
}

/** How a row of the outbox is found among the errors of a server answer. */
export interface PushRowKeys {
  local_id?: unknown
  entity_id?: unknown
  entity?: unknown
}

type ServerError = Record<string, unknown>

function findRowError(errors: unknown, keys: PushRowKeys = {}): ServerError | null {
  if (!Array.isArray(errors)) return null
  const records = errors.filter(isRecord)
  const sameText = (key: keyof PushRowKeys) => (error: ServerError) =>
    Boolean(keys[key]) && String(error[key] ?? '').toLowerCase() === String(keys[key]).toLowerCase()
  return (
    records.find(sameText('local_id')) ??
    records.find(sameText('entity_id')) ??
    records.find(sameText('entity')) ??
    null
  )
}

/** One error of a server answer in words: what it says, its code and its HTTP status. */
export function errorDetailText(value: unknown): string {
  if (value === null || value === undefined) return ''
  if (!isRecord(value)) return typeof value === 'object' ? JSON.stringify(value) : String(value).trim()
  return detailOf(value, value.status) || JSON.stringify(value)
}

/** The readable reason in a stored server answer, for the row with these keys. */
export function describePushError(value: unknown, keys: PushRowKeys = {}): string {
  if (!isRecord(value)) return errorDetailText(value)
  // No answer came at all.
  if (!Object.values(value).some(Boolean)) return ''
  const errors = Array.isArray(value.errors) ? value.errors : []
  const json = JSON.stringify(value)
  return (
    errorDetailText(findRowError(errors, keys)) ||
    (isRecord(value.error) && errorDetailText(value.error)) ||
    detailOf(value, value.http_status ?? value.status ?? value.error_status) ||
    errors.slice(0, 3).map(errorDetailText).filter(Boolean).join(' | ') ||
    (value.success === true && 'Server reported success but returned no server_id in new_ids') ||
    (json.length > 800 ? `${json.slice(0, 800)}…` : json)
  )
}

function detailOf(error: ServerError, status: unknown): string {
  const texts = [error.error, error.message, error.detail, error.reason].map(textOf)
  if (error.code) texts.push(`code=${error.code}`)
  if (status) texts.push(`HTTP ${status}`)
  return [...new Set(texts.filter(Boolean))].join(' · ')
}

function textOf(value: unknown): string {
  if (value === null || value === undefined) return ''
  return (typeof value === 'object' ? JSON.stringify(value) : String(value)).trim()
}
