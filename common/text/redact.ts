import { maskVoucherCodes } from '../vouchers/codePattern'

const HIDDEN = '[hidden]'

/** Fields by the end of their name: `access_token` and `newPassword`, but not `token_number`. */
const SECRET_FIELD =
  /(^|_)(password|passwd|pwd|pin|otp|secret|token|cookie|authorization|credentials?|api_?key|private_?key|qr_code)(_(hash|code|value))?$/

/** From their telling end on: devices send texts of megabytes, and a search that begins before it takes minutes. */
const NAME_IN_TEXT = String.raw`(?:password|passwd|secret|token|cookie|authorization|api_?key|(?<![a-z\d])(?:pwd|pin|otp)(?:_code)?)`
const VALUE_IN_TEXT = String.raw`(?:(\\")[^"\\]*|(")(?:[^"\\]|\\.)*|(')[^']*|(?:(?:Bearer|Basic)\s+)?[^\s"'\\&,;}]+)`
/** The same names inside text: an address, a header line, a form, or JSON, where a value may hold blanks. */
const SECRET_IN_TEXT = new RegExp(String.raw`(${NAME_IN_TEXT}(?:\\?["'])?\s*[=:]\s*)${VALUE_IN_TEXT}`, 'gi')
const BEARER = /\b(Bearer\s+)(?!\[hidden])[\w.~+/=-]+/gi
const SIGNED_TOKEN = /(?<![\w-])eyJ[\w-]+\.[\w-]+\.[\w-]*/g

const fieldName = (key: string) =>
  key
    .replace(/([a-z\d])([A-Z])/g, '$1_$2')
    .replaceAll('-', '_')
    .toLowerCase()

/**
 * A copy that may be logged, shown in a preview or sent to support: passwords, PINs, tokens and the codes of vouchers
 * are replaced, by the names of their fields and wherever they stand in text.
 */
export function redact<T>(value: T): T {
  // The copy has the form of the original; only secret values turn into text.
  return copy(value, new Set()) as T
}

function copy(value: unknown, above: Set<unknown>): unknown {
  if (typeof value === 'string') {
    return maskVoucherCodes(value)
      .replace(SECRET_IN_TEXT, `$1$2$3$4${HIDDEN}`)
      .replace(BEARER, `$1${HIDDEN}`)
      .replace(SIGNED_TOKEN, HIDDEN)
  }
  if (typeof value === 'bigint' || typeof value === 'symbol') return String(value)
  if (typeof value === 'function') return undefined
  if (typeof value !== 'object' || value === null) return value
  if (above.has(value)) return '[circular]'
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : value.toISOString()
  if (value instanceof Error) return copy({ name: value.name, message: value.message }, above)

  above.add(value)
  const result = Array.isArray(value)
    ? value.map(item => copy(item, above))
    : Object.fromEntries(
        Object.entries(value).map(([key, item]) => [
          key,
          SECRET_FIELD.test(fieldName(key)) &&
          (typeof item === 'string' || typeof item === 'number') &&
          item !== ''
            ? HIDDEN
            : copy(item, above),
        ]),
      )
  above.delete(value)
  return result
}
