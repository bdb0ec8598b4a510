import { isDeepStrictEqual } from 'node:util'
import type { ShopRecord } from '../../../common/records/kinds'
import {
  BUILT_IN_METHODS,
  linkedAccountId,
  mainDeductionsOf,
  normalizeCommissionPercent,
  parseExtraLedgerAccounts,
} from '../../../common/register/methodAccounts'
import { plainText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import { Refusal } from '../../http/refusal'
import { type RecordRow, toRecord } from '../read'
import type { RecordWriter } from '../write'
import type { Effects, Fields } from './effects'
import { findAlike, knownBy } from './find'
import { bookOncePaid } from './oncePaid'
import { findPaidBy } from './paidBy'

export const categories: Effects = {
  async findTwin(records, { category_name }, { business_id }) {
    const [row] = await records.query<RecordRow>(
      String.raw`select * from categories where business_id = $1 and deleted_at is null
         and lower(regexp_replace(data->>'category_name', '^\s+|\s+$', '', 'g')) = $2 order by id limit 1`,
      [business_id, plainText(category_name)],
    )
    return row && toRecord<'categories'>(row)
  },
}

const BUILT_IN = BUILT_IN_METHODS.map((method): string => method.method_code)

/** Each is a key of every till: among hundreds nobody would find one. */
export const MOST_METHODS = 40

/** Every sale goes through them. Nobody corrects a code as often, or types one as long. */
const MOST_FORMER_CODES = 50
const LONGEST_CODE = 100

function withFewCodes<Sent extends Fields>(method: Sent): Sent {
  if (!method.former_codes) return method
  const isCode = (code: unknown) => typeof code === 'string' && code !== '' && code.length <= LONGEST_CODE
  const codes = [method.former_codes].flat().filter(isCode)
  return { ...method, former_codes: [...new Set(codes)].slice(-MOST_FORMER_CODES) }
}

/** What a close goes by when it books the takings of a way to pay. */
function termsOf(method: Fields): Fields {
  const { deduct_salary, deduct_supplier_payment } = mainDeductionsOf(method)
  return {
    ledger_account_id: linkedAccountId(method),
    extra_ledger_accounts: parseExtraLedgerAccounts(method).slice(0, MOST_METHODS),
    commission_percent: normalizeCommissionPercent(method.commission_percent),
    primary_deduct_salary: deduct_salary,
    primary_deduct_supplier_payment: deduct_supplier_payment,
    deleted_at: method.deleted_at ?? null,
  }
}

/** What they were until a change, by its number, and who had made them so. */
export type FormerTerms = { no: number; until: string; made_by: unknown } & Fields

/** Nobody changes them as often. */
const MOST_TERMS = 20

/** The evening holds each close against the terms of its own day. */
function keptTerms(records: RecordWriter, method: ShopRecord, changes: Fields, personId: number): Fields {
  const was = termsOf(method)
  if (isDeepStrictEqual(was, termsOf({ ...method, ...changes }))) return {}
  const [no, until] = [records.lastNumber(method.business_id) + 1, records.time.toISOString()]
  const former = readStoredList<FormerTerms>(method.former_terms)
  const entry = { no, until, made_by: method.terms_by, ...was }
  return { terms_by: personId, former_terms: [...former, entry].slice(-MOST_TERMS) }
}

const TYPED = ['method_name', 'method_icon', 'shortcut', 'display_order', 'is_active']
const methodByCode = knownBy('pos_v3_payment_methods', 'method_code')

export const paymentMethods: Effects = {
  ...methodByCode,
  /** Whoever adds one that another device has added meanwhile was told that it is stored as typed. */
  async findTwin(records, data, place) {
    const twin = await methodByCode.findTwin?.(records, data, place)
    if (!twin || BUILT_IN.includes(String(twin.method_code))) return twin
    const typed = TYPED.filter(name => data[name] !== undefined).map(name => [name, data[name]])
    return records.update('pos_v3_payment_methods', twin, Object.fromEntries(typed))
  },
  isWhole: data => Boolean(data.method_code),
  async create(records, rows) {
    const { business_id = 0, branch_id = null } = rows[0] ?? {}
    const known = await findAlike(records, 'pos_v3_payment_methods', { business_id, branch_id }, {})
    if (known.length + rows.length > MOST_METHODS)
      throw new Refusal(422, `A branch has at most ${MOST_METHODS} payment methods`)
    const created = await records.createAll(
      rows.map(row => ({
        ...withFewCodes(row),
        method_code: String(row.method_code).trim().toLowerCase(),
        method_name: row.method_name || row.method_code,
      })),
    )
    records.postpone(bookOncePaid, await findPaidBy(records, created))
    return created
  },
  async afterChange(records, _before, after) {
    records.postpone(bookOncePaid, await findPaidBy(records, [after]))
  },
  change(records, method, changes, personId) {
    const { method_code: code = method.method_code, is_active, deleted_at } = changes
    const isLost = code !== method.method_code || deleted_at || is_active === false || is_active === 0
    if (isLost && BUILT_IN.includes(String(method.method_code)))
      throw new Refusal(409, 'Cash, Card and Credit Sale belong to every shop and cannot be removed.')
    const terms = keptTerms(records, method, changes, personId)
    if (code === method.method_code) return withFewCodes({ ...changes, ...terms })
    // Tills that have not heard of the new code sell under this one, and older ones keep no list.
    const former_codes = [method.former_codes, changes.former_codes, method.method_code].flat()
    return withFewCodes({ ...changes, ...terms, former_codes })
  },
}

/** One of a branch is the default; choosing another one takes the mark from it. */
async function keepOneDefault(records: RecordWriter, chosen: ShopRecord): Promise<void> {
  if (!chosen.is_default || chosen.deleted_at) return
  const all = await findAlike(records, 'barcode_sticker_settings', chosen, {})
  const others = all.filter(other => other.id !== chosen.id && other.is_default)
  const updates = others.map(record => ({ record, changes: { is_default: false } satisfies Fields }))
  await records.updateAll('barcode_sticker_settings', updates)
}

export const stickerSettings: Effects = {
  async create(records, rows) {
    const created = await records.createAll(rows)
    for (const setting of created) await keepOneDefault(records, setting)
    return created
  },
  afterChange: (records, _before, after) => keepOneDefault(records, after),
}

/** Every supplier has a code; staff may choose another one. */
export const suppliers: Effects = {
  create: (records, rows) =>
    records.createAll(
      rows.map(row => {
        const letters = String(row.supplier_name ?? '').replace(/[^a-z]/gi, '')
        const code = `SUP-${letters.slice(0, 3).toUpperCase().padEnd(3, 'X')}-${records.time.getTime()}`
        return { ...row, supplier_code: row.supplier_code || code }
      }),
    ),
}
