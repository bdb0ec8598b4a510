import { plainText } from '../text/cleanText'

type Fields = Readonly<Record<string, unknown>>
type Reference = string | Fields | null | undefined

const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null
/** In small letters: the server finds the money of a register in any case. */
const textsOf = (values: readonly unknown[]) => values.map(plainText).filter(Boolean)

/** Registers are known by their number, which is the same on every device: "REG-0007". */
function isRegisterNumber(value: unknown): boolean {
  return String(value ?? '')
    .trim()
    .toUpperCase()
    .startsWith('REG-')
}

/** The register number that a text is or a record carries. */
export function extractRegisterNumber(from: unknown): string | null {
  const found = (
    isRecord(from)
      ? [from.register_number, from.registerNumber, from.cash_register_id, from.cashRegisterId]
      : [from]
  ).find(isRegisterNumber)
  return found === undefined ? null : String(found).trim()
}

export function firstRegisterNumber(...sources: readonly unknown[]): string | null {
  return sources.map(extractRegisterNumber).find(number => number !== null) ?? null
}

export function registerRowMatchesRef(reference: Fields | null, row: Fields | null): boolean {
  if (!reference || !row) return false
  if (reference.local_id && reference.local_id === row.local_id) return true
  const id = reference.server_id || reference.id
  return Boolean(id) && [row.server_id, row.id].some(own => String(own ?? '') === String(id))
}

/** Everything that records may name this register session by. Another number than its own is that of another register. */
export function registerIdentitySet(row: Fields | null | undefined): Set<string> {
  if (!row) return new Set()
  const { server_id, id, local_id } = row
  const ids = [server_id, id, local_id].filter(own => !isRegisterNumber(own))
  return new Set(textsOf([extractRegisterNumber(row) ?? local_id, ...ids]))
}

/** The one text by which screens tell registers apart. */
export function registerKeyOf(row: Fields | null | undefined): string | null {
  return textsOf([extractRegisterNumber(row), row?.local_id, row?.server_id, row?.id])[0] ?? null
}

export const REGISTER_FIELDS = ['cash_register_id', 'register_id', 'register_number', 'session_id'] as const

/** What a record calls its register. */
export const registerRefsOf = (record: Fields | null | undefined): string[] =>
  record ? textsOf(REGISTER_FIELDS.map(name => record[name])) : []

/** The bill of an online order is of no register: nobody has taken its money at a till. */
export const wasSoldAtRegister = (sale: object) => registerRefsOf({ ...sale }).length > 0

export function recordReferencesRegister(record: Fields | null, row: Fields | null | undefined): boolean {
  const identities = registerIdentitySet(row)
  return registerRefsOf(record).some(reference => identities.has(reference))
}

/** Whether a bill or payment was booked to a register session, given by its id, its row or both. */
export function recordBelongsToRegister(
  record: Fields,
  register: Reference | number,
  row?: Fields | null,
): boolean {
  if (recordReferencesRegister(record, row)) return true
  if (isRecord(register)) return recordReferencesRegister(record, register)
  if (register === null || register === undefined || register === '') return false
  return registerRefsOf(record).includes(plainText(register))
}

/** The number of the register whose server id a record names. */
function registerNumberForId(id: unknown, registers: readonly Fields[]): string | null {
  if (id === null || id === undefined || id === '' || isRegisterNumber(id)) return null
  const register = registers.find(row =>
    [row.server_id, row.id].some(own => String(own ?? '') === String(id)),
  )
  return extractRegisterNumber(register)
}

function setRegisterNumberFields<T extends Fields>(record: T, number: string | null): T {
  if (!number) return record
  const { register_id, session_id } = record
  return {
    ...record,
    register_number: number,
    cash_register_id: number,
    ...(register_id ? { register_id: number } : {}),
    ...(session_id ? { session_id: number } : {}),
  }
}

/**
 * Records name their register by its number, which every device knows. Where the server's copy has only an id, the
 * stored record or the register tells the number.
 */
export function applyRegisterNumberToRow<T extends Fields>(
  stored: Fields | null,
  incoming: T,
  registers: readonly Fields[] = [],
): T {
  const ids = [incoming.cash_register_id, incoming.register_id, stored?.cash_register_id, stored?.register_id]
  const id = ids.find(value => value !== null && value !== undefined)
  const number = firstRegisterNumber(incoming, stored) ?? registerNumberForId(id, registers)
  return setRegisterNumberFields(incoming, number)
}
