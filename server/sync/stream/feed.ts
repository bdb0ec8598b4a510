import { setTimeout as sleep } from 'node:timers/promises'
import { sumOf } from '../../../common/money'
import { findFounder } from '../../accounts/people'
import type { Database } from '../../database/database'
import { fairTurns } from '../../http/turns'
import { CHANGES_CHANNEL } from '../../records/write'
import { Batch, type Progress } from './batch'
import { type Place, type Portion, type Position, readChanges } from './changes'
import type { StreamDevice } from './device'
import { Recent } from './recent'

/** Changes of one sale or push come close together and travel as one batch. */
const GATHER_MS = 50
/** A notice may be lost while the database restarts. */
const LOOK_EVERY_MS = 5000
/** No device asks for smaller batches. */
const MAX_CHANGES = 500
/** Sales wait while a longer portion is put into words, and it may go to a thousand devices. */
const LONG_LETTERS = 20_000
const LETTERS_A_MS = 50_000
const KEEP_LONG_MS = 5000
const MOST_KEPT_LETTERS = 50_000_000
const takeTurn = fairTurns(2)

/** What one process knows about a business whose devices are connected to it. */
interface Business {
  devices: Set<StreamDevice>
  lastNo: number
  heardNo: number
  /** By the number after which they begin. */
  portions: Recent<SharedPortion>
}

interface SharedPortion extends Portion {
  batchFor(branchId: number | null): Batch
  /** For whatever puts all of it into words: others are heard in between. */
  inTurn<Result>(work: () => Result | Promise<Result>): Promise<Result>
}

interface Missed {
  batch: Batch
  end: Position
}

/** Reads the changes of each business once, for all devices of this process that follow them. */
export class Feed {
  private readonly businesses = new Map<number, Business>()
  private readonly missed = new Recent<Missed>(8)
  private readonly clock = setInterval(() => this.look(), LOOK_EVERY_MS)

  constructor(private readonly database: Database) {}

  async open(): Promise<void> {
    await this.database.listen(CHANGES_CHANNEL, notice => {
      const [businessId, no] = notice.split(':').map(Number)
      if (businessId && no) this.hear(businessId, no)
    })
  }

  close(): void {
    clearInterval(this.clock)
  }

  join(device: StreamDevice): void {
    const { businessId } = device.place
    const business = this.businesses.get(businessId)
    if (business) business.devices.add(device)
    else
      this.businesses.set(businessId, {
        devices: new Set([device]),
        lastNo: 0,
        heardNo: 0,
        portions: new Recent(4),
      })
  }

  leave(device: StreamDevice): void {
    const { businessId } = device.place
    const business = this.businesses.get(businessId)
    business?.devices.delete(device)
    if (business?.devices.size === 0) this.businesses.delete(businessId)
  }

  hasMore(businessId: number, after: Position): boolean {
    return (this.businesses.get(businessId)?.lastNo ?? 0) > after.no
  }

  /** Devices that are up to date all ask for the same portion, which is read once. */
  read(businessId: number, start: Position): Promise<SharedPortion> {
    const portions = this.businesses.get(businessId)?.portions
    const read = async () => {
      const portion = await readChanges(this.database, { businessId, branchId: null }, start, MAX_CHANGES)
      const letters = sumOf(portion.changes, ({ json }) => json.length)
      const isLong = letters > LONG_LETTERS
      // All devices ask for it at once, and each of many businesses would keep megabytes.
      if (isLong) setTimeout(() => portions?.forget(start.no), KEEP_LONG_MS).unref()
      const founder = isLong ? await findFounder(this.database, businessId) : undefined
      return share(portion, { businessId, letters, founder })
    }
    return portions?.get(start.no, read) ?? read()
  }

  /** Devices that have missed the same changes, as after a night or an outage, get the same batches. */
  async readMissed(
    place: Place,
    start: Position,
    limit: number,
    { catchup_sent, catchup_total }: Omit<Progress, 'live'>,
  ): Promise<Missed> {
    const key = [place.businessId, place.branchId, start.no, limit, catchup_sent].join(':')
    const missed = await this.missed.get(key, async () => {
      const portion = await readChanges(this.database, place, start, limit)
      const sent = catchup_sent + portion.changes.length
      const progress = { live: portion.changes.length === 0, catchup_sent: sent, catchup_total }
      return { batch: new Batch(place, portion, progress), end: portion.end }
    })
    // Whoever is up to date now may have missed something a moment later.
    if (missed.batch.count === 0) this.missed.forget(key)
    return missed
  }

  private hear(businessId: number, no: number): void {
    const business = this.businesses.get(businessId)
    if (!business || no <= business.heardNo) return
    const isGathering = business.heardNo > business.lastNo
    business.heardNo = no
    if (isGathering) return
    setTimeout(() => {
      business.lastNo = business.heardNo
      for (const device of business.devices) device.wake()
    }, GATHER_MS)
  }

  private async look(): Promise<void> {
    if (this.businesses.size === 0) return
    const counters = await this.database
      .query<{ business_id: number; last_no: number }>(
        'select business_id, last_no from change_counters where business_id = any($1)',
        [[...this.businesses.keys()]],
      )
      // The database is away for a moment; the next look finds what this one missed.
      .catch(() => [])
    for (const { business_id, last_no } of counters) this.hear(business_id, last_no)
  }
}

function share(
  portion: Portion,
  { businessId, letters, founder }: { businessId: number; letters: number; founder: number | undefined },
): SharedPortion {
  const batches = new Map<number | null, Batch>()
  return {
    ...portion,
    batchFor(branchId) {
      const batch =
        batches.get(branchId) ??
        new Batch({ businessId, branchId }, portion, { live: true, catchup_sent: 0, catchup_total: 0 })
      if (batches.size * letters > MOST_KEPT_LETTERS) batches.clear()
      batches.set(branchId, batch)
      return batch
    },
    async inTurn(work) {
      if (letters <= LONG_LETTERS) return work()
      return takeTurn(String(founder), async () => {
        await sleep(letters / LETTERS_A_MS)
        return work()
      })
    },
  }
}
