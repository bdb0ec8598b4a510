import type { RecordBase, ShopRecord } from '../../../common/records/kinds'
import type { Queries } from '../../database/database'
import type { NewRow, RecordWriter } from '../write'

/** The fields of a record as a device sent them. */
export type Fields = Record<string, unknown>

export type Place = Pick<RecordBase, 'business_id' | 'branch_id'>

/** What is stored stands against a change. Of an edit the rest was applied; a new record was stored all the same. */
export interface Conflict {
  stored: object
  wanted: object
  storedAt: string
  /** For staff, where it is not just that the server's version was kept. */
  message?: string
}

type Clash = string | undefined

/**
 * What a write of one kind brings with it, inside the same transaction. Everything here happens once: neither a
 * create that is sent again nor a repeated edit comes this far.
 */
export interface Effects {
  /** The record that this data means, by what staff know it by. For changes without any id. */
  find?(records: RecordWriter, data: Fields, place: Place): Promise<ShopRecord | undefined>
  /** The record that another device has made of the same thing: both devices get its id. */
  findTwin?(records: RecordWriter, data: Fields, place: Place): Promise<ShopRecord | undefined>
  /** What a new record changes of its twin. */
  changeTwin?(records: RecordWriter, twin: ShopRecord, data: Fields): Promise<Fields | undefined>
  /** Whether a change of a record that is not here carries enough to make it. */
  isWhole?(data: Fields): boolean
  /** Stores new records of one business with all that belongs to them, and gives them in the same order. */
  create?(records: RecordWriter, rows: NewRow[]): Promise<ShopRecord[]>
  /** The reads that `create` begins with, where every moment counts. */
  readsOfCreate?(queries: Queries, businessId: number, rows: Fields[]): Promise<unknown>
  /** What speaks against each new record, where it could not be refused. Asked again when its create comes again. */
  conflictsOf?(queries: Queries, created: readonly ShopRecord[]): Promise<(Conflict | undefined)[]>
  /** What staff must hear of an edit, where two tills did what only one may do. Asked again when it comes again. */
  clashOf?(record: ShopRecord, changes: Fields, records: RecordWriter): Promise<Clash> | Clash
  /** What is stored of an edit; `deleted_at` among the changes deletes. Null: what is stored stands against it. */
  change?(
    records: RecordWriter,
    record: ShopRecord,
    changes: Fields,
    personId: number,
  ): Promise<Fields | null> | Fields | null
  /** `madeAt` is when staff made it, where a device has told. */
  afterChange?(
    records: RecordWriter,
    before: ShopRecord,
    after: ShopRecord,
    madeAt?: string,
  ): Promise<unknown>
  /** These fields of an edit were not stored: what the device has made for their sake is of no use. */
  afterRefusal?(records: RecordWriter, record: ShopRecord, refused: Fields): Promise<unknown>
}
