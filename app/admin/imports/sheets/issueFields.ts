/*
 * Splits the import fields by whether an issue's message names them, so that those it concerns can
 * come before the rest.
 */
import type { ImportField, Mapping } from '../../../../common/console/sheets'

const SHEET_ISSUE_FIELD_PATTERNS: Partial<Record<string, RegExp>> = {
  from_account: /from account/i,
  to_account: /to account/i,
  supplier_name: /supplier/i,
  source_id: /bill id|source id/i,
  amount: /amount/i,
  date: /date/i,
  type: /type/i,
  status: /status/i,
  cheque_print_status: /cheque print/i,
}

/** The fields that a message speaks of, mapped or not, and the other mapped ones. */
export function issueFields(message: string, fields: readonly ImportField[], mapping: Mapping) {
  const mapped = fields.filter(({ id }) => mapping[id])
  const named = fields.filter(({ id }) => SHEET_ISSUE_FIELD_PATTERNS[id]?.test(message))
  // A message that matches no pattern falls back to the first two mapped fields, so `first` is
  // empty only when nothing is mapped either.
  const first = named.length > 0 ? named : mapped.slice(0, 2)
  return { first, others: mapped.filter(field => !first.includes(field)) }
}
