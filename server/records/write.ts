import { KINDS, type Kind, type KindRecords, type RecordBase } from '../../common/kinds'
import type { Database, Queries } from '../database/database'
import { type RecordRow, toRecord } from './read'

/** Everybody who waits for changes listens here; each message is `<business id>:<last change number>`. */
export const CHANGES_CHANNEL = 'records'

type Fields<K extends Kind> = Omit<KindRecords[K], keyof RecordBase>
export type NewRecord<K extends Kind> = Fields<K> &
  Pick<RecordBase, 'business_id'> &
  Partial<Pick<RecordBase, 'id' | 'branch_id' | 'local_id' | 'created_at'>>
export type Changes<K extends Kind> = Partial<Fields<K> & Pick<RecordBase, 'branch_id' | 'deleted_at'>>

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
    const { id, business_id, branch_id, local_id, created_at, ...data } = fields
    const [created] = await this.query<RecordRow>(
      `insert into records (kind, business_id, id, branch_id, local_id, created_at, updated_at, created_no, change_no, changed_at, data)
       values ($1, $2, coalesce($3, nextval('record_ids')), $4, $5, coalesce($6, $7::timestamptz), $7, $8, $8, $7, $9)
       on conflict (business_id, local_id, kind) do nothing
       returning *`,
      [
        kind,
        business_id,
        id ?? null,
        branch_id ?? null,
        local_id ?? null,
        created_at ?? null,
        this.time,
        this.nextNumber(business_id),
        JSON.stringify(data),
      ],
    )
    if (created) return { record: toRecord(created), isNew: true }

    const [earlier] = await this.query<RecordRow>(
      'select * from records where kind = $1 and business_id = $2 and local_id = $3',
      [kind, business_id, local_id],
    )
    if (!earlier) throw new Error(`A new record of ${kind} met another one and was not stored.`)
    return { record: toRecord(earlier), isNew: false }
  }

  /**
   * Sets the fields given and leaves all others. `deleted_at` deletes (any time) or restores (null).
   * `keepUpdatedAt` is for stock and average cost of products, whose `updated_at` tells the age of their master data.
   */
  async update<K extends Kind>(
    kind: K,
    record: Pick<RecordBase, 'business_id' | 'id'>,
    changes: Changes<K>,
    { keepUpdatedAt = false } = {},
  ): Promise<KindRecords[K]> {
    const { branch_id, deleted_at, ...data } = withoutIdentity(changes)
    const movesHome = branch_id !== undefined && KINDS[kind].everyBranch
    const [row] = await this.query<RecordRow>(
      `update records set
         data = data || $4::jsonb,
         branch_id = case when $5 then $6::bigint else branch_id end,
         deleted_at = case when $7 then $8::timestamptz else deleted_at end,
         updated_at = case when $9 then updated_at else $10::timestamptz end,
         change_no = $11,
         changed_at = $10
       where kind = $1 and business_id = $2 and id = $3
       returning *`,
      [
        kind,
        record.business_id,
        record.id,
        JSON.stringify(data),
        movesHome,
        branch_id ?? null,
        deleted_at !== undefined,
        deleted_at ? this.time : null,
        keepUpdatedAt,
        this.time,
        this.nextNumber(record.business_id),
      ],
    )
    if (!row) throw new Error(`There is no record ${record.id} of ${kind} in business ${record.business_id}.`)
    return toRecord(row)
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
