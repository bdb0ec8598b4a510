export const MASK = '•••'

const WORDS =
  'hash digest token tokens secret password passwd pwd pin otp key keys apikey auth authorization cookie credential credentials p256dh challenge verifier'.split(
    ' ',
  )
const capitalised = WORDS.map(word => word.charAt(0).toUpperCase() + word.slice(1))

/**
 * How the name of a secret ends, be it a column or a field inside JSON: `pin_hash` and `apiKey`, but not `token_id`.
 * PostgreSQL and JavaScript read it alike.
 */
export const SECRET_NAME = `(?:(?:^|[^a-zA-Z])(?:${WORDS.join('|')})|${capitalised.join('|')})(?:_code|_value)?`

/** Secrets that their names do not give away, and copies of whole records. */
const SECRET_COLUMNS = new Set([
  'ai_requests.state',
  'ai_settings.settings',
  'employee_cards.code',
  // Digests of changes as they were sent, from which a new PIN could be worked out.
  'field_edits.applied',
  'push_subscriptions.endpoint',
  'relays.relay',
  'snapshot_stages.announcement',
  'social_sign_ins.reach',
  'stream_files.id',
])

const AS_NAME = new RegExp(`${SECRET_NAME}$`)
const AS_FIELD = new RegExp(String.raw`${SECRET_NAME}\\*"\s*:`)

/** Bytes are digests or whole files, and neither is for reading. */
export const isSecret = (table: string, column: string, type: string) =>
  type === 'bytea' || AS_NAME.test(column) || SECRET_COLUMNS.has(`${table}.${column}`)

/** Whether a value has a secret somewhere inside, masked or not. */
export function holdsSecret(value: unknown): boolean {
  const text = JSON.stringify(value ?? null)
  return text.includes(MASK) || AS_FIELD.test(text)
}
