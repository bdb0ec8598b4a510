import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { recordKey, stripStoreFields } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import type { OutboxChange } from '../../storage/outbox/queueChange'
import { queueRecordEdit } from '../../storage/outbox/unsyncedEdits'
import { createRecord, entitiesOf } from '../records/createRecord'
import { readShopRows } from '../records/shopRows'
import {
  codeOf,
  FALLBACK_METHODS,
  isRequiredPosPaymentMethod,
  listMethods,
  type PaymentMethod,
} from './methodRules'

const KIND = 'pos_v3_payment_methods'
const ENTITIES = entitiesOf(KIND)
const BUILT_IN_CODE = 'Cannot add a custom method using a built-in code (cash, card, credit_sale).'

/** The methods that the till offers, in order. Never fails: the till must be able to take money. */
export async function getLocalPaymentMethods(): Promise<PaymentMethod[]> {
  const methods = await getAllLocalPaymentMethods()
  return methods.length > 0 ? methods.filter(method => method.is_active) : [...FALLBACK_METHODS]
}

/** For the settings: inactive ones too. Empty without a branch. */
export async function getAllLocalPaymentMethods(): Promise<PaymentMethod[]> {
  try {
    const context = await getCurrentUserContext()
    if (!context.business_id || !context.branch_id) return []
    return listMethods(await readShopRows(KIND, context), context.branch_id)
  } catch (error) {
    console.warn('[PaymentMethods] The payment methods could not be read:', error)
    return []
  }
}

export type PaymentMethodInput = Partial<
  Omit<PaymentMethod, 'id' | 'server_id' | 'local_id' | 'display_order'> & { display_order: number | string }
>

/** Adds a method of the shop's own, or switches one on again that has this code. Throws a `Refusal`. */
export async function addPaymentMethod(fields: PaymentMethodInput): Promise<PaymentMethod> {
  const context = await requireShop()
  const code = codeOf(fields.method_code)
  if (isRequiredPosPaymentMethod(code)) throw new Refusal(BUILT_IN_CODE)
  return save(async tx => {
    const known = await findByCode(tx, code, context)
    if (known && known.is_active !== false) throw alreadyExists(fields.method_code)
    if (known) return change(tx, known, { ...fields, is_active: true }, context)
    const record = { method_icon: '💵', is_active: true, display_order: 0, ...readFields(fields) }
    return createRecord(tx, KIND, record, context)
  })
}

/** What is given changes; null and blank text clear a field. `id` is any id of the method. Throws a `Refusal`. */
export async function updatePaymentMethod(
  id: string | number,
  fields: PaymentMethodInput,
): Promise<PaymentMethod> {
  const context = await requireShop()
  return save(async tx => {
    const method = await find(tx, id, context)
    const code = fields.method_code === undefined ? method.method_code : codeOf(fields.method_code)
    if (isRequiredPosPaymentMethod(method.method_code)) {
      if (fields.is_active === false) throw new Refusal('Cash, Card, and Credit Sale cannot be deactivated')
      if (code !== method.method_code)
        throw new Refusal('Cannot change the code of a built-in payment method')
    } else if (code !== method.method_code) {
      // Two methods of one code would be one in every list, and the money of one of them would be lost to the ledger.
      if (isRequiredPosPaymentMethod(code)) throw new Refusal(BUILT_IN_CODE)
      if (await findByCode(tx, code, context)) throw alreadyExists(fields.method_code)
      // What it has taken since the register was opened lies under the code that it had.
      const former_codes = [...(method.former_codes ?? []), method.method_code]
      return change(tx, method, { ...fields, former_codes }, context)
    }
    return change(tx, method, fields, context)
  })
}

/** Throws a `Refusal` for a built-in method. */
export async function deletePaymentMethod(id: string | number): Promise<void> {
  const context = await requireShop()
  await save(async tx => {
    const method = await find(tx, id, context)
    if (isRequiredPosPaymentMethod(method.method_code))
      throw new Refusal('Cash, Card, and Credit Sale cannot be deleted')
    await queueRecordEdit(tx, method, { entities: ENTITIES, action: 'delete', data: {} }, nowIsoUtc())
    tx.delete('tables', method.pk)
    return method
  })
}

type Stored = TableRow & PaymentMethod

async function save(work: (tx: WriteTransaction) => Promise<TableRow>) {
  const row = await writeTogether(['tables', 'outbox'], work, {
    durability: 'strict',
    failure: 'Payment method save aborted',
  })
  const fields: Partial<PaymentMethod> = stripStoreFields(row)
  return fields as PaymentMethod // every method has been checked or completed by now
}

async function requireShop(): Promise<UserContext> {
  const context = await getCurrentUserContext()
  if (!context.user_id) throw new Refusal('User not authenticated')
  return context
}

const alreadyExists = (code: unknown) =>
  new Refusal(`Payment method with code "${code}" already exists. Please use a different code.`)

async function readMethods(tx: WriteTransaction, context: UserContext): Promise<Stored[]> {
  const methods = listMethods(await readShopRows(KIND, context, tx), Number(context.branch_id))
  const { business_id, branch_id } = context
  return methods.map(method => ({
    pk: recordKey(KIND, null, method.local_id),
    table: KIND,
    entity: KIND,
    business_id,
    branch_id,
    ...method,
  }))
}

async function find(tx: WriteTransaction, id: string | number, context: UserContext): Promise<Stored> {
  const method = (await readMethods(tx, context)).find(({ server_id, id: own, local_id }) =>
    [server_id, own, local_id].some(one => String(one ?? '') === String(id)),
  )
  if (!method) throw new Refusal('Payment method not found')
  return method
}

async function findByCode(tx: WriteTransaction, code: string, context: UserContext) {
  return (await readMethods(tx, context)).find(method => method.method_code === code)
}

async function change(
  tx: WriteTransaction,
  method: Stored,
  fields: PaymentMethodInput,
  { user_id }: UserContext,
): Promise<TableRow> {
  const now = nowIsoUtc()
  const data = readFields(fields)
  const row = {
    created_at: now,
    created_by: user_id,
    ...method,
    ...data,
    updated_at: now,
    _local_updated_at: now,
  }
  tx.put('tables', row)
  const edit = { entities: ENTITIES, action: 'update', data, create: firstChangeOf(row) } as const
  await queueRecordEdit(tx, method, edit, now)
  return row
}

/** A built-in method has never been created: its first change carries the whole record, and the server makes it. */
function firstChangeOf(row: TableRow): OutboxChange {
  const { pk, table, entity, server_id, id, local_id = newLocalId(), _local_updated_at, ...data } = row
  return { entity: ENTITIES[0], action: 'update', entity_id: null, local_id, data }
}

/** As they are stored: codes in lower case, order as a number, and a blank key as none. */
function readFields(fields: PaymentMethodInput): Record<string, unknown> {
  const { method_code, display_order, shortcut, ...others } = fields
  return {
    ...others,
    ...(method_code !== undefined && { method_code: codeOf(method_code) }),
    ...(display_order !== undefined && { display_order: Math.trunc(readNumber(display_order) ?? 0) }),
    ...(shortcut !== undefined && { shortcut: String(shortcut ?? '').trim() || null }),
  }
}
