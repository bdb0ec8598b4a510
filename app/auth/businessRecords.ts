import { DEFAULT_BUSINESS_TZ } from '../../common/time/time'
import { makePk, type TableRow } from '../storage/database/schema'
import type { Branch, Business } from './types'

/** A record as it comes from the server or from a local row; either may use the short names. */
export type RawRecord = Record<string, unknown>

const firstFilled = (...values: unknown[]) => values.find(value => value != null && value !== '') ?? null

/** Every field stays, so that what the server knows and this version does not is still there for the next one. */
export function toBusiness(raw: RawRecord, now = new Date().toISOString()): Business {
  const text = (...values: unknown[]) => firstFilled(...values) as string | null
  return {
    ...raw,
    id: Number(raw.id),
    business_name: text(raw.name, raw.business_name) ?? `Business ${raw.id}`,
    business_code: text(raw.code, raw.business_code),
    currency: text(raw.currency),
    address: text(raw.address),
    city: text(raw.city),
    state: text(raw.state),
    country: text(raw.country),
    timezone: text(raw.timezone) ?? DEFAULT_BUSINESS_TZ,
    phone: text(raw.phone),
    email: text(raw.email),
    is_active: raw.is_active !== false,
    updated_at: text(raw.updated_at) ?? now,
  }
}

export function toBranch(raw: RawRecord, now = new Date().toISOString()): Branch {
  const text = (...values: unknown[]) => firstFilled(...values) as string | null
  const businessId = firstFilled(raw.business_id, raw.businessId)
  return {
    ...raw,
    id: Number(raw.id),
    business_id: businessId === null ? null : Number(businessId),
    branch_name: text(raw.name, raw.branch_name),
    branch_code: text(raw.code, raw.branch_code),
    is_main_branch: Boolean(raw.is_main_branch ?? raw.is_main),
    is_active: raw.is_active !== false,
    updated_at: text(raw.updated_at) ?? now,
  }
}

/** A record as the local database keeps it, under the key that the sync gives it too. */
export const toRow = <T extends { id: number }>(table: string, record: T): TableRow => ({
  ...record,
  pk: makePk(table, record.id),
  table,
  entity: table,
  server_id: record.id,
  _local_updated_at: new Date().toISOString(),
})

const DATABASE_WORDS = /psycopg|sqlalchemy|\[SQL:|\[parameters:|duplicate key value/i

/** Staff never read what only a database administrator understands. */
export function plainServerText(message: string): string {
  return DATABASE_WORDS.test(message) ? 'Could not save your changes. Please try again.' : message
}
