import { formatRupeesCompact, toCents, toRupees } from '../../common/money'
import { counted } from '../../common/text/counted'
import { formatBusinessDateYmd, getBusinessTimeZone } from '../../common/time/time'
import type { Database } from '../database/database'
import type { Ground } from '../http/ground'
import { fairTurns } from '../http/turns'
import { listRecords } from '../records/read'
import { sumToday } from '../sales/today'
import { LIVE_SUBSCRIPTIONS, listRecipients, type Notice, OF_MANAGERS, tellRecipients } from './deliver'
import { lookThrough } from './evening/lookThrough'
import { toNotice } from './notices'

const SENT_FROM = '21:30'
/** Each may take a gigabyte. Whoever has many businesses waits for his own, however long their evenings take. */
const takeTurn = fairTurns(2)
/** The next minute looks at the clock again, and they still wait. */
const waiting = new Set<number>()

/** Looks at the clock every minute, until the returned function is called. */
export function startDailyTotals(ground: Ground): () => void {
  const timer = setInterval(
    () => sendDailyTotals(ground).catch(error => console.error('daily totals', error)),
    60_000,
  )
  return () => clearInterval(timer)
}

interface Evening {
  id: number
  timezone: string | null
  day: string | null
  last_no: number
  reached_no: number | null
  looked_no: number | null
  /** Its first days are looked through from the beginning. The past of an older shop is not, once its owner wants notices. */
  is_young: boolean
}

/** Tells the businesses whose evening has come, each once a day, also when the server was down at half past nine. */
export async function sendDailyTotals(
  ground: Ground,
  now = new Date(),
  look: typeof lookThrough = lookThrough,
): Promise<void> {
  const { database } = ground
  const reached = await database.query<{ business_id: number; founder: number }>(
    `select member.business_id, min(coalesce(people.founder_id, people.first_id, people.id)) as founder
       from ${LIVE_SUBSCRIPTIONS} ${OF_MANAGERS} group by member.business_id`,
  )
  const founderOf = new Map(reached.map(row => [row.business_id, String(row.founder)]))
  const businesses = await database.query<Evening>(
    `select id, data->>'timezone' as timezone, day, last_no, reached_no, looked_no,
            created_at > now() - interval '1 week' as is_young
       from businesses join change_counters using (business_id) left join daily_total_notices using (business_id)
      where deleted_at is null and business_id = any($1)`,
    [reached.map(row => row.business_id)],
  )
  // Thousands of businesses lie in few time zones, and all sales wait while a clock is made for each, every minute.
  const clocks = new Map<string, { today: string; time: string }>()
  function clockIn(timeZone: string) {
    const known = clocks.get(timeZone) ?? {
      today: formatBusinessDateYmd(now, timeZone),
      time: now.toLocaleTimeString('en-GB', { timeZone }),
    }
    clocks.set(timeZone, known)
    return known
  }
  async function tell({ id, timezone, day, last_no, reached_no, looked_no, is_young }: Evening) {
    const timeZone = getBusinessTimeZone(timezone)
    const { today, time } = clockIn(timeZone)
    if (day === today || time < SENT_FROM) return
    if (waiting.has(id)) return
    waiting.add(id)
    // On a free day, tills without a network may still have a part of the day before. The next evening looks at that.
    const isFree = last_no === reached_no
    const notices = await takeTurn(founderOf.get(id) ?? '', async () => {
      const claimed = await database.query(
        `insert into daily_total_notices as sent (business_id, day, reached_no, looked_no) values ($1, $2, $3, $4)
         on conflict (business_id) do update set day = $2, reached_no = $3, looked_no = $4
          where sent.day < $2 returning day`,
        [id, today, last_no, isFree ? looked_no : (reached_no ?? (is_young ? 0 : last_no))],
      )
      if (claimed.length === 0) return []
      const stray =
        reached_no === null || isFree ? [] : await look(database, [id, looked_no ?? reached_no, reached_no])
      return [...stray, ...(await totalsOf(database, id, timeZone))]
    }).finally(() => waiting.delete(id))
    if (notices.length > 0) await tellRecipients(ground, await listRecipients(database, id), notices)
  }
  await Promise.all(businesses.map(tell))
}

async function totalsOf(database: Database, business_id: number, timezone: string): Promise<Notice[]> {
  const branches = await listRecords(database, 'branches', business_id)
  const sums = await sumToday(
    database,
    branches.map(({ id, branch_name }) => ({
      business_id,
      branch_id: id,
      branch_name,
      business_name: '',
      timezone,
    })),
  )
  return sums.map(({ branch_name, bill_count, total_sales }) => {
    const average = bill_count > 0 && toRupees(toCents(total_sales / bill_count))
    const parts = [
      branch_name,
      counted(bill_count, 'sale'),
      formatRupeesCompact(total_sales),
      average !== false && `average ${formatRupeesCompact(average)}`,
    ]
    return toNotice(['daily_totals', 'Daily totals', 'reports', parts], '')
  })
}
