import type { Kind, ShopRecord } from '../../../common/records/kinds'
import type { Member } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import type { Ground } from '../../http/ground'
import { Refusal } from '../../http/refusal'
import { announce } from '../../push/announce'
import type { Fields } from '../../records/effects/effects'
import { findByLocalIds } from '../../records/localIds'
import { findRecord } from '../../records/read'
import { type RecordWriter, writeRecords } from '../../records/write'
import { createRecords } from '../../sync/push/create'
import { updateRecord } from '../../sync/push/update'
import { findWipedBranchIds, type Work } from '../../sync/push/work'
import type { Place } from '../grants'

/** A branch that is open to a person, with his rights there. */
export interface Workplace extends Ground {
  place: Place
  member: Member
  personId: number
}

export interface Writer {
  records: RecordWriter
  place: Place
  /** The same local id again makes nothing. Gives the record's id. */
  create(kind: Kind, localId: string, fields: Fields): Promise<number>
  update(kind: Kind, id: number, fields: Fields): Promise<unknown>
}

/** One transaction. Its writes take the road of a till's, with all that they bring with them. */
export async function writeAt<Result>(
  at: Workplace,
  write: (writer: Writer) => Promise<Result>,
): Promise<Result> {
  const { place, member, personId } = at
  const happened: Work['happened'] = []
  const result = await writeRecords(at.database, place.business_id, async records => {
    const wipedBranchIds = await findWipedBranchIds(records, place.business_id)
    const work = { records, member, personId, deviceId: null, wipedBranchIds, created: [], happened }
    const change = {
      sent: {},
      place,
      serverId: null,
      localId: null,
      // Made under the lock, in view of what is stored: nothing can be newer.
      madeAt: null,
      batch: null,
    }
    return write({
      records,
      place,
      async create(kind, localId, fields) {
        const [outcome] = await createRecords(work, [{ ...change, action: 'create', kind, localId, fields }])
        return Number(outcome?.newId)
      },
      update: (kind, serverId, fields) =>
        updateRecord(work, { ...change, action: 'update', kind, serverId, fields }),
    })
  })
  announce(at, place.business_id, personId, happened)
  return result
}

/** What an earlier call with this key has made. A key that comes with other values must not pass for that call. */
export async function findRepeated({ records, place }: Writer, kind: Kind, localId: string, same: Fields) {
  const earlier = (await findByLocalIds(records, kind, place.business_id, [localId])).get(localId)
  if (earlier && Object.entries(same).some(([name, value]) => earlier[name] !== value))
    throw new Refusal(
      409,
      'Nothing was booked: this request_key has served for another action. Send a new one.',
    )
  return earlier
}

export async function requireProduct(queries: Queries, place: Place, id: number): Promise<ShopRecord> {
  const product = await findRecord(queries, 'products', place.business_id, id)
  if (!product || product.deleted_at || (product.branch_id ?? place.branch_id) !== place.branch_id)
    throw new Refusal(404, `This branch has no product ${id}.`)
  return product
}

export const pick = (record: object, names: readonly string[]) =>
  Object.fromEntries(Object.entries(record).filter(([name]) => names.includes(name)))

export const showProduct = (product: ShopRecord) =>
  pick(product, [
    'id',
    'item_code',
    'product_name',
    'variant_name',
    'barcode',
    'unit',
    'selling_price',
    'stock',
    'product_images',
  ])
