import { randomUUID } from 'node:crypto'
import type { Kind, RecordBase } from '../../../common/records/kinds'
import { Refusal } from '../../http/refusal'
import { EFFECTS } from '../../records/effects'
import { returnSoldGoods } from '../../records/effects/editedStock'
import type { Fields } from '../../records/effects/effects'
import { findRecord } from '../../records/read'
import type { RecordWriter } from '../../records/write'
import { rememberChange } from '../../sync/push/fieldEdits'

/** Their deletion took other records along, which would not come back with them. */
const GONE_FOR_GOOD: readonly Kind[] = ['sales', 'expenses', 'held_bills']

const AS_TENANT = 'Businesses and branches are deleted under "Businesses & branches".'
/** What would go wrong if only their row went: staff without a branch to sign in to, and stock without its history. */
const NOT_DELETED_HERE: Partial<Record<Kind, string>> = {
  businesses: AS_TENANT,
  branches: AS_TENANT,
  stock_movements: 'What has moved stays in the history. Please correct the stock in the shop.',
}

/** As if a device had sent it: balances and debts follow, and an older edit that arrives later does not undo it. */
export async function changeRecord(
  records: RecordWriter,
  kind: Kind,
  { business_id, id }: Pick<RecordBase, 'business_id' | 'id'>,
  typed: Fields,
  personId: number,
): Promise<void> {
  // Records of every kind have this form.
  const anyKind = kind as 'sales'
  const record = await findRecord(records, anyKind, business_id, id)
  if (!record) throw new Refusal(404, 'This row is not there any more.')
  if (record.deleted_at && GONE_FOR_GOOD.includes(kind))
    throw new Refusal(422, 'This record is deleted, and cannot be changed or brought back.')

  const hindrance = typed.deleted_at ? NOT_DELETED_HERE[kind] : undefined
  if (hindrance) throw new Refusal(422, hindrance)

  // No till deletes a bill, so nobody else gives its goods back.
  if (kind === 'sales' && typed.deleted_at) await returnSoldGoods(records, record)
  const effects = EFFECTS[kind]
  const changes = (effects?.change ? await effects.change(records, record, typed, personId) : typed) ?? {}
  const kept = Object.keys(typed).find(name => !Object.hasOwn(changes, name))
  if (kept) throw keptByServer(kept)
  const [after = record] = await records.updateAll(anyKind, [{ record, changes }])
  await effects?.afterChange?.(records, record, after)
  await rememberChange(records, record, { key: randomUUID(), names: Object.keys(changes), by: 'console' })
}

export const keptByServer = (name: string) =>
  new Refusal(422, `"${name}" is kept by the server and cannot be changed here.`)
