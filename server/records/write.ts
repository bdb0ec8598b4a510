import { KINDS, type Kind, type KindRecords, type RecordBase, type ShopRecord } from '../../common/kinds'
import type { Database, Queries } from '../database/database'
import { lineOfNew, linesAfter } from './fingerprints'
import { type RecordRow, toRecord } from './read'

/** Everybody who waits for changes listens here; each message is `<business id>:<last change number>`. */
export const CHANGES_CHANNEL = 'records'

type Fields<K extends Kind> = Omit<KindRecords[K], keyof RecordBase>
export type NewRecord<K extends Kind> = Fields<K> &
  Pick<RecordBase, 'business_id'> &
  Partial<Pick<RecordBase, 'id' | 'branch_id' | 'local_id' | 'created_at'>>
export type Changes<K extends Kind> = Partial<Fields<K> & Pick<RecordBase, 'branch_id' | 'deleted_at'>>

/** A new record of any kind. */
export type NewRow = { kind: Kind } & NewRecord<'sales'>

interface UpdateOptions {
  keepUpdatedAt?: boolean
}

/** Which businesses a transaction writes to; a function finds them inside the transaction, under locks of its own. */
type Businesses = number | ((tx: Queries) => Promise<number[]>)

/**
 * The one way to write shop records. It locks the businesses, so that `work` reads the newest state and nobody
 * changes it meanwhile; everything is stored when this resolves, or nothing is.
 *
 *     await writeRecords(database, businessId, async records => {
 *       const branch = await findRecord(records, 'branches', businessId, id)
 *       await records.update('branches', branch, { branch_name })
 *     })
 *
 * Keep `work` short: every till of the business waits for it. What `work` does to other tables through
 * `records.query` belongs to the same transaction.
 */
export async function writeRecords<Result>(
  database: Database,
  businesses: Businesses,
  work: (records: RecordWriter) => Promise<Result>,
): Promise<Result> {
  let written: Map<number, number> = new Map()
  const result = await database.transaction(async tx => {
    const records = await lockBusinesses(
      tx,
      typeof businesses === 'number' ? [businesses] : await businesses(tx),
    )
    const done = await work(records)
    written = await records.storeCounters()
    return done
  })
  // Outside the transaction: PostgreSQL lets only one transaction with a notice commit at a time. A lost notice
  // does no harm, since readers also look by themselves.
  for (const [businessId, lastNo] of written)
    await database
      .query('select pg_notify($1, $2)', [CHANGES_CHANNEL, `${businessId}:${lastNo}`])
      .catch(() => {})
  return result
}

/** A place for the records of a new business; for the second argument of `writeRecords`. */
export async function newBusinessId(tx: Queries): Promise<number> {
  const [row] = await tx.query<{ business_id: number }>(
    'insert into change_counters default values returning business_id',
  )
  if (!row) throw new Error('The database gave no business id.')
  return row.business_id
}

async function lockBusinesses(tx: Queries, businessIds: number[]): Promise<RecordWriter> {
  // In ascending order, as everybody does: two transactions never wait for each other.
  const counters = await tx.query<{ business_id: number; last_no: number; last_time: Date }>(
    'select * from change_counters where business_id = any($1) order by business_id for update',
    [businessIds],
  )
  const missing = businessIds.find(id => !counters.some(counter => counter.business_id === id))
  if (missing !== undefined) throw new Error(`There is no business ${missing}.`)
  const time = Math.max(Date.now(), ...counters.map(counter => counter.last_time.getTime() + 1))
  return new RecordWriter(tx, new Date(time), new Map(counters.map(row => [row.business_id, row.last_no])))
}

/** Writes records of the locked businesses, and reads them: it can stand wherever `Queries` are asked for. */
export class RecordWriter implements Queries {
  /** The businesses locked, in ascending order. */
  readonly businessIds: number[]
  private readonly written = new Set<number>()

  constructor(
    private readonly tx: Queries,
    /** The one time of all changes of this transaction. Later than every earlier one of these businesses. */
    readonly time: Date,
    private readonly lastNumbers: Map<number, number>,
  ) {
    this.businessIds = [...lastNumbers.keys()]
  }

  query<Row = Record<string, unknown>>(sql: string, params?: unknown[]): Promise<Row[]> {
    return this.tx.query<Row>(sql, params)
  }

  /**
   * A `local_id` that was used before gives the record of that time, `isNew` false: whatever else belongs to the
   * creation (stock, balances) has been done then and must not be done again.
   */
  async create<K extends Kind>(
    kind: K,
    fields: NewRecord<K>,
  ): Promise<{ record: KindRecords[K]; isNew: boolean }> {
    if (fields.local_id) {
      const [earlier] = await this.query<RecordRow>(
        'select * from records where kind = $1 and business_id = $2 and local_id = $3',
        [kind, fields.business_id, fields.local_id],
      )
      if (earlier) return { record: toRecord(earlier), isNew: false }
    }
    const [record] = await this.createAll([{ kind, ...fields }])
    // It was made from the fields of this kind.
    return { record: record as KindRecords[K], isNew: true }
  }

  /** Many new records in one statement. The caller has made sure that their local ids are new. */
  async createAll(rows: NewRow[]): Promise<ShopRecord[]> {
    const withoutId = rows.filter(row => !row.id).length
    const ids = withoutId > 0 ? await this.newIds(withoutId) : []
    const time = this.time.toISOString()
    const stored = rows.map(({ kind, id, business_id, branch_id, local_id, created_at, ...data }) => ({
      kind,
      id: id ?? (ids.shift() as number), // as many as there are rows without one
      business_id,
      branch_id: branch_id ?? null,
      local_id: local_id ?? null,
      created_at: created_at ?? time,
      change_no: this.nextNumber(business_id),
      data,
    }))
    const withLines = stored.map(row => {
      const { kind, id, created_at, data } = row
      return { ...row, fingerprint: lineOfNew(kind, id, { ...data, created_at, updated_at: time }) }
    })
    await this.query(
      `insert into records (kind, business_id, id, branch_id, local_id, created_at, updated_at, created_no, change_no,
                            changed_at, data, fingerprint)
       select kind, business_id, id, branch_id, local_id, created_at, $2, change_no, change_no, $2, data, fingerprint
         from json_to_recordset($1) as new (kind text, business_id bigint, id bigint, branch_id bigint, local_id text,
                                            created_at timestamptz, change_no bigint, data jsonb, fingerprint text)`,
      [JSON.stringify(withLines), this.time],
    )
    return stored.map(({ kind, change_no, data, ...base }) => ({
      ...data,
      ...base,
      updated_at: time,
      deleted_at: null,
    }))
  }

  /** Ids for records that name each other before they are stored. */
  async newIds(count: number): Promise<number[]> {
    const rows = await this.query<{ id: number }>(
      `select nextval('record_ids') as id from generate_series(1, $1)`,
      [count],
    )
    return rows.map(row => row.id)
  }

  /**
   * Sets the fields given and leaves all others. `deleted_at` deletes (any time) or restores (null).
   * `keepUpdatedAt` is for stock and average cost of products, whose `updated_at` tells the age of their master data.
   */
  async update<K extends Kind>(
    kind: K,
    record: Pick<RecordBase, 'business_id' | 'id'>,
    changes: Changes<K>,
    options?: UpdateOptions,
  ): Promise<KindRecords[K]> {
    const [updated] = await this.updateAll(kind, record.business_id, [{ id: record.id, changes }], options)
    if (!updated)
      throw new Error(`There is no record ${record.id} of ${kind} in business ${record.business_id}.`)
    return updated
  }

  /** The same for many records in one statement. Each may be named once; those that do not exist are left out. */
  async updateAll<K extends Kind>(
    kind: K,
    businessId: number,
    updates: { id: number; changes: Changes<K> }[],
    { keepUpdatedAt = false }: UpdateOptions = {},
  ): Promise<KindRecords[K][]> {
    const named = updates.map(({ id, changes }) => ({ id, changes: withoutIdentity(changes) }))
    const lines = await linesAfter(this, kind, businessId, named, keepUpdatedAt ? undefined : this.time)
    const rows = named.map(({ id, changes }) => {
      const { branch_id, deleted_at, ...data } = changes
      const moves = branch_id !== undefined && KINDS[kind].everyBranch === true
      const deletes = deleted_at === undefined ? null : deleted_at !== null
      const fingerprint = lines.get(id)
      return { id, data, moves, branch_id, deletes, fingerprint, change_no: this.nextNumber(businessId) }
    })
    const updated = await this.query<RecordRow>(
      `update records set
         data = records.data || new.data,
         branch_id = case when new.moves then new.branch_id else records.branch_id end,
         deleted_at = case when new.deletes then $4 when not new.deletes then null else records.deleted_at end,
         updated_at = case when $5 then records.updated_at else $4 end,
         fingerprint = new.fingerprint,
         change_no = new.change_no,
         changed_at = $4
       from json_to_recordset($3) as new (id bigint, data jsonb, moves boolean, branch_id bigint, deletes boolean,
                                          fingerprint text, change_no bigint)
       where records.kind = $1 and records.business_id = $2 and records.id = new.id
       returning records.*`,
      [kind, businessId, JSON.stringify(rows), this.time, keepUpdatedAt],
    )
    return updated.map(row => toRecord(row))
  }

  /** The record stays, marked as deleted, so that every device hears of it. */
  delete<K extends Kind>(kind: K, record: Pick<RecordBase, 'business_id' | 'id'>): Promise<KindRecords[K]> {
    // Every kind has `deleted_at`; the compiler cannot see that through the generic type.
    return this.update(kind, record, { deleted_at: this.time.toISOString() } as Changes<K>)
  }

  /** Gives the last numbers of the businesses written to. The time counts as used also where nothing was written. */
  async storeCounters(): Promise<Map<number, number>> {
    await this.query(
      `update change_counters set last_no = new.last_no, last_time = $3
         from unnest($1::bigint[], $2::bigint[]) as new (business_id, last_no)
        where change_counters.business_id = new.business_id`,
      [this.businessIds, [...this.lastNumbers.values()], this.time],
    )
    return new Map([...this.lastNumbers].filter(([businessId]) => this.written.has(businessId)))
  }

  private nextNumber(businessId: number): number {
    const last = this.lastNumbers.get(businessId)
    if (last === undefined) throw new Error(`Business ${businessId} is not locked by this transaction.`)
    this.lastNumbers.set(businessId, last + 1)
    this.written.add(businessId)
    return last + 1
  }
}

/** These never change; in an update they only say where it was made. */
function withoutIdentity(changes: Record<string, unknown>): Record<string, unknown> {
  const { id, business_id, local_id, created_at, updated_at, created_by, ...rest } = changes
  return rest
}
