import { setTimeout as sleep } from 'node:timers/promises'
import { sumOf } from '../../common/money'
import {
  KINDS,
  type Kind,
  type KindRecords,
  type RecordBase,
  type ShopRecord,
} from '../../common/records/kinds'
import { atBusiness, presentAsker } from '../database/askers'
import {
  type Database,
  isContention,
  isUnreachable,
  prepared,
  type Queries,
  type Transaction,
} from '../database/database'
import { type Reads, readAhead } from '../database/readAhead'
import { comparedLineOf } from './fingerprints'
import { findRecord, type Known, type RecordRow, rested, tableOf, toRecord } from './read'
import { requireRewriting } from './rewriting'
import { without } from './without'

/** Everybody who waits for changes listens here; each message is `<business id>:<last change number>`. */
export const CHANGES_CHANNEL = 'records'

type Fields<K extends Kind> = Omit<KindRecords[K], keyof RecordBase>
export type NewRecord<K extends Kind> = Fields<K> &
  Pick<RecordBase, 'business_id'> &
  Partial<Pick<RecordBase, 'id' | 'branch_id' | 'local_id' | 'created_at'>>
export type Changes<K extends Kind> = Partial<Fields<K> & Pick<RecordBase, 'branch_id' | 'deleted_at'>>

/** A new record of any kind. */
export type NewRow = { kind: Kind } & NewRecord<'sales'>

export interface Changed {
  kind: Kind
  /** None of what nobody has sent by itself. */
  before?: ShopRecord
  after: ShopRecord
}

interface UpdateOptions {
  keepUpdatedAt?: boolean
}

/**
 * Which businesses a transaction writes to. What has to be locked or done before them is done by a function, and the
 * transaction then waits only for so long.
 */
type Businesses =
  number | { id: number; before: (tx: Queries) => Promise<unknown> } | ((tx: Queries) => Promise<number[]>)

/** Whoever holds one place and waits for the next keeps all tills of the first one waiting, as often as he likes. */
const LOCKED_WITHIN = "set local lock_timeout = '100ms'"
const THEN_WITHIN = "set local lock_timeout = '3s'"
const TRY_AGAIN_MS = 50
const TRIED_FOR_MS = 3000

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
 * `records.query` belongs to the same transaction. `firstReads` are those that `work` begins with: they travel behind
 * the lock.
 */
export async function writeRecords<Result>(
  database: Database,
  businesses: Businesses,
  work: (records: RecordWriter) => Promise<Result>,
  firstReads?: Reads,
): Promise<Result> {
  let written: Map<number, number> = new Map()
  const ids = spareIdsOf(database)
  const { id, before } = typeof businesses === 'object' ? businesses : { id: businesses }
  const countRewritten = requireRewriting()
  const locksMore = before || typeof id !== 'number'
  const store = async (noteLocked: () => void) => {
    if (typeof id === 'number') await rested(id)
    return database.transaction(async tx => {
      if (locksMore) tx.send(LOCKED_WITHIN)
      await before?.(tx)
      const businessIds = typeof id === 'number' ? [id] : await id(tx)
      const records = await lockBusinesses(tx, businessIds, ids, firstReads)
      noteLocked()
      if (locksMore) tx.send(THEN_WITHIN)
      const done = await work(records)
      await records.finish()
      countRewritten(records.rewritten)
      written = records.storeCounters()
      return done
    })
  }
  // Where only the transaction itself finds them, all of a founder take their turns together.
  const place = typeof id === 'number' ? `business ${id}` : `several of ${presentAsker()}`
  const result = await atBusiness(place, () => untilLocked(store)).catch(error => {
    // A database that has crashed forgets which ids it gave to an unfinished transaction, and gives them again.
    if (isUnreachable(error)) ids.length = 0
    throw error
  })
  for (const [businessId, lastNo] of written) tellReaders(database, businessId, lastNo)
  return result
}

/**
 * Outside the transaction: PostgreSQL lets only one transaction with a notice commit at a time. Nobody waits for it, not even
 * the disk, and a lost one does no harm, since readers also look by themselves. By itself: it may wait for its turn for
 * minutes, and a function within `writeRecords` would keep all that was written.
 */
function tellReaders(database: Database, businessId: number, lastNo: number): void {
  database
    .query(prepared(`select set_config('synchronous_commit', 'off', true), pg_notify($1, $2)`), [
      CHANGES_CHANNEL,
      `${businessId}:${lastNo}`,
    ])
    .catch(() => {})
}

/** Tries again while others hold what has to be locked first. What comes after that is done once. */
async function untilLocked<Result>(store: (noteLocked: () => void) => Promise<Result>): Promise<Result> {
  const triedUntil = performance.now() + TRIED_FOR_MS
  for (;;) {
    let isLocked = false
    try {
      return await store(() => {
        isLocked = true
      })
    } catch (error) {
      if (isLocked || !isContention(error) || performance.now() > triedUntil) throw error
      await sleep(TRY_AGAIN_MS)
    }
  }
}

/** A place for the records of a new business; for the second argument of `writeRecords`. */
export async function newBusinessId(tx: Queries): Promise<number> {
  const [row] = await tx.query<{ business_id: number }>(
    'insert into change_counters default values returning business_id',
  )
  if (!row) throw new Error('The database gave no business id.')
  return row.business_id
}

/** Ids that this process has fetched and not used yet. A database gives each of them once. */
const spareIds = new WeakMap<Database, number[]>()
const SPARE_IDS = 2000

function spareIdsOf(database: Database): number[] {
  const ids = spareIds.get(database) ?? []
  spareIds.set(database, ids)
  return ids
}

/** In the order of its index: where most rows are of one business, all would be read for the others. */
const HAS_WAITING = 'select from waiting_references where business_id = $1 order by refers_to limit 1'

async function lockBusinesses(
  tx: Transaction,
  businessIds: number[],
  ids: number[],
  firstReads?: Reads,
): Promise<RecordWriter> {
  // In ascending order, as everybody does: two transactions never wait for each other.
  const ascending = [...new Set(businessIds)].sort((one, other) => one - other)
  const locking = ascending.map(id =>
    tx.query<{ last_no: number; last_time: Date }>(
      prepared('select last_no, last_time from change_counters where business_id = $1 for update'),
      [id],
    ),
  )
  // By itself: the statement that waits for the lock does not see what others store meanwhile.
  const looking = ascending.map(id => tx.query(prepared(HAS_WAITING), [id]))
  const locked = firstReads ? readAhead(tx, firstReads) : tx
  const [counters, waiting] = await Promise.all([Promise.all(locking), Promise.all(looking)])
  const lastNumbers = new Map<number, number>()
  let time = Date.now()
  for (const [index, id] of ascending.entries()) {
    const [counter] = counters[index] ?? []
    if (!counter) throw new Error(`There is no business ${id}.`)
    lastNumbers.set(id, counter.last_no)
    time = Math.max(time, counter.last_time.getTime() + 1)
  }
  const records = new RecordWriter(locked, new Date(time), lastNumbers, ids)
  records.hasWaiting = waiting.some(rows => rows.length > 0)
  return records
}

/** Hardly a row that selling changes is as long. */
const LONG_ROW_BYTES = 10_000

/** All shops wait while the rows of one statement are put into words. */
const AT_ONCE = 2000

async function inPortions<One, Result>(
  all: readonly One[],
  write: (some: One[]) => Promise<Result[]>,
): Promise<Result[]> {
  const written: Result[][] = []
  for (let at = 0; at < all.length; at += AT_ONCE) written.push(await write(all.slice(at, at + AT_ONCE)))
  return written.flat()
}

/** Writes records of the locked businesses, and reads them: it can stand wherever `Queries` are asked for. */
export class RecordWriter implements Transaction {
  /** The businesses locked, in ascending order. */
  readonly businessIds: number[]
  /** Some records wait for others, which they name by a local id only (`localIds.ts`). */
  hasWaiting = false
  /** The bytes of new records, and of long ones that were changed. */
  rewritten = 0
  readonly known: Known = new Map()
  private readonly written = new Set<number>()
  /** What has become of records that were here before, since this was last taken. */
  private changed = new Map<number, Changed>()
  private readonly postponed = new Map<
    (records: RecordWriter, ids: number[]) => Promise<unknown>,
    Set<number>
  >()

  constructor(
    private readonly tx: Transaction,
    /** The one time of all changes of this transaction. Later than every earlier one of these businesses. */
    readonly time: Date,
    private readonly lastNumbers: Map<number, number>,
    private readonly spareIds: number[],
  ) {
    this.businessIds = [...lastNumbers.keys()]
  }

  query<Row = Record<string, unknown>>(sql: string, params?: unknown[]): Promise<Row[]> {
    return this.tx.query<Row>(sql, params)
  }

  send(sql: string, params?: unknown[]): void {
    this.tx.send(sql, params)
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
        `select * from ${tableOf(kind)} where business_id = $1 and local_id = $2`,
        [fields.business_id, fields.local_id],
      )
      if (earlier) return { record: toRecord(earlier), isNew: false }
    }
    const [record] = await this.createAll([{ kind, ...fields }])
    // It was made from the fields of this kind.
    return { record: record as KindRecords[K], isNew: true }
  }

  /** Many new records in one statement. The caller has made sure that their local ids are new. */
  async createAll(rows: NewRow[]): Promise<ShopRecord[]> {
    if (rows.length === 0) return []
    if (rows.length > AT_ONCE) return inPortions(rows, some => this.createAll(some))
    const withoutId = rows.filter(row => !row.id).length
    const ids = withoutId > 0 ? await this.newIds(withoutId) : []
    const time = this.time.toISOString()
    const stored = rows.map(row => {
      const data = without(row, COLUMNS)
      const record: ShopRecord = {
        id: row.id ?? (ids.shift() as number), // as many as there are rows without one
        business_id: row.business_id,
        branch_id: row.branch_id ?? null,
        local_id: row.local_id ?? null,
        created_at: row.created_at ?? time,
        updated_at: time,
        deleted_at: null,
        ...data,
      }
      return { kind: row.kind, data, record }
    })
    const written = stored.map(({ kind, data, record }) => ({
      kind,
      business_id: record.business_id,
      id: record.id,
      branch_id: record.branch_id,
      local_id: record.local_id,
      created_at: record.created_at,
      change_no: this.nextNumber(record.business_id),
      fingerprint: comparedLineOf(kind, record),
      data,
    }))
    const json = JSON.stringify(written)
    // A short bill may bring forth long texts of its shop.
    this.rewritten += Buffer.byteLength(json)
    await this.query(
      prepared(`insert into records (kind, business_id, id, branch_id, local_id, created_at, updated_at, created_no, change_no,
                            changed_at, data, fingerprint)
       select kind, business_id, id, branch_id, local_id, created_at, $2, change_no, change_no, $2, data, fingerprint
         from jsonb_to_recordset($1) as new (kind text, business_id bigint, id bigint, branch_id bigint, local_id text,
                                            created_at timestamptz, change_no bigint, data jsonb, fingerprint text)`),
      [json, this.time],
    )
    return stored.map(({ record }) => record)
  }

  /** Ids for records that name each other before they are stored. */
  async newIds(count: number): Promise<number[]> {
    if (this.spareIds.length < count) {
      const rows = await this.query<{ id: number }>(
        `select nextval('record_ids') as id from generate_series(1, $1)`,
        [count + SPARE_IDS],
      )
      this.spareIds.push(...rows.map(row => row.id))
    }
    return this.spareIds.splice(0, count)
  }

  countRewritten(rows: readonly { bytes: number }[]): void {
    this.rewritten += sumOf(rows, ({ bytes }) => (bytes > LONG_ROW_BYTES ? bytes : 0))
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
    const stored = await findRecord(this, kind, record.business_id, record.id)
    if (!stored)
      throw new Error(`There is no record ${record.id} of ${kind} in business ${record.business_id}.`)
    const [updated] = await this.updateAll(kind, [{ record: stored, changes }], options)
    return updated as KindRecords[K] // there is one for each
  }

  /** The same for many records in one statement. Each was read whole in this transaction and is named once. */
  async updateAll<K extends Kind>(
    kind: K,
    updates: { record: KindRecords[K]; changes: Changes<K> }[],
    { keepUpdatedAt = false }: UpdateOptions = {},
  ): Promise<KindRecords[K][]> {
    if (updates.length === 0) return []
    if (updates.length > AT_ONCE)
      return inPortions(updates, some => this.updateAll(kind, some, { keepUpdatedAt }))
    const time = this.time.toISOString()
    const edited = updates.map(({ record, changes }) => {
      const { branch_id, deleted_at, ...data } = withoutIdentity(changes)
      const movesHome = branch_id !== undefined && KINDS[kind].everyBranch
      const base = {
        branch_id: movesHome ? branch_id : record.branch_id,
        deleted_at: deleted_at === undefined ? record.deleted_at : deleted_at && time,
        updated_at: keepUpdatedAt ? record.updated_at : time,
      }
      return { record, data, base, after: { ...record, ...data, ...base } }
    })
    const rows = edited.map(({ data, base, after }) => ({
      ...{ id: after.id, business_id: after.business_id, ...base, data },
      change_no: this.nextNumber(after.business_id),
      fingerprint: comparedLineOf(kind, after),
    }))
    // Each statement names its business, so that a cluster sends it to one machine.
    for (const businessId of new Set(rows.map(row => row.business_id))) {
      const written = await this.query<{ bytes: number }>(
        prepared(`update ${tableOf(kind)} stored set
         data = stored.data || new.data,
         branch_id = new.branch_id,
         deleted_at = new.deleted_at,
         updated_at = new.updated_at,
         change_no = new.change_no,
         changed_at = $2,
         fingerprint = new.fingerprint
       from jsonb_to_recordset($1) as new (id bigint, branch_id bigint, deleted_at timestamptz,
                                          updated_at timestamptz, change_no bigint, fingerprint text, data jsonb)
       where stored.business_id = $3 and stored.id = new.id
       returning pg_column_size(stored.data) as bytes`),
        [JSON.stringify(rows.filter(row => row.business_id === businessId)), this.time, businessId],
      )
      this.countRewritten(written)
    }
    for (const { record, after } of edited) {
      const before = this.changed.get(after.id)?.before ?? record
      this.changed.set(after.id, { kind, before, after } as Changed) // the compiler cannot see that all have this form
    }
    return edited.map(({ after }) => after as KindRecords[K]) // only fields of the kind were changed
  }

  /** For owners to hear of a new record that a change of another one has brought. */
  noteMade(kind: Kind, after: ShopRecord): void {
    this.changed.set(after.id, { kind, after })
  }

  takeChanged(): ReadonlyMap<number, Changed> {
    const taken = this.changed
    this.changed = new Map()
    return taken
  }

  /** The record stays, marked as deleted, so that every device hears of it. */
  delete<K extends Kind>(kind: K, record: Pick<RecordBase, 'business_id' | 'id'>): Promise<KindRecords[K]> {
    // Every kind has `deleted_at`; the compiler cannot see that through the generic type.
    return this.update(kind, record, { deleted_at: this.time.toISOString() } as Changes<K>)
  }

  /** Undoes what was done since `savepoint`. */
  async undo(savepoint: string): Promise<void> {
    this.known.clear()
    await this.query(`rollback to savepoint ${savepoint}`)
  }

  /** What each of many changes asks for and needs to be done only once for the same ids. */
  postpone(work: (records: RecordWriter, ids: number[]) => Promise<unknown>, ids: readonly number[]): void {
    const known = this.postponed.get(work) ?? new Set()
    for (const id of ids) known.add(id)
    this.postponed.set(work, known)
  }

  /** Does what was postponed: at the end of the transaction, or for whoever wants to read its result. */
  async finish(): Promise<void> {
    for (const [work, ids] of this.postponed) {
      this.postponed.delete(work)
      await work(this, [...ids])
    }
  }

  /** Gives the last numbers of the businesses written to. The time counts as used also where nothing was written. */
  storeCounters(): Map<number, number> {
    for (const [businessId, lastNo] of this.lastNumbers)
      this.send(prepared('update change_counters set last_no = $2, last_time = $3 where business_id = $1'), [
        businessId,
        lastNo,
        this.time,
      ])
    return new Map([...this.lastNumbers].filter(([businessId]) => this.written.has(businessId)))
  }

  /** That of the last change so far. */
  lastNumber(businessId: number): number {
    const last = this.lastNumbers.get(businessId)
    if (last === undefined) throw new Error(`Business ${businessId} is not locked by this transaction.`)
    return last
  }

  private nextNumber(businessId: number): number {
    const next = this.lastNumber(businessId) + 1
    this.lastNumbers.set(businessId, next)
    this.written.add(businessId)
    return next
  }
}

/** What a new row has beside its `data`. */
const COLUMNS = new Set([
  'kind',
  'id',
  'business_id',
  'branch_id',
  'local_id',
  'created_at',
  'updated_at',
  'deleted_at',
])

/** These never change; in an update they only say where it was made. A field without a value is not in the update. */
function withoutIdentity(changes: Record<string, unknown>): Record<string, unknown> {
  const { id, business_id, local_id, created_at, updated_at, created_by, ...rest } = changes
  return Object.fromEntries(Object.entries(rest).filter(([, value]) => value !== undefined))
}
