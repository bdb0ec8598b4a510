import type { GatewayDevice, GatewayJob } from '../../../common/messages/gateway'
import type { Database, Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'

export interface Branch {
  business_id: number
  branch_id: number
}

export type Phone = GatewayDevice & Branch

/** A phone that was silent for longer is gone, or the server that held its socket is. */
export const SILENCE_SECONDS = 45
export const JOB_COLUMNS = 'id, status, phone, created_at, message, error'

export async function findPhone(queries: Queries, branch: Branch, lock: '' | 'for update' = '') {
  const [phone] = await queries.query<Phone>(
    `select id, business_id, branch_id, name, sim, paused, last_seen, interval_seconds, hourly_limit, daily_limit,
            receipts_since is not null as receipts_enabled,
            line is not null and last_seen > now() - make_interval(secs => $3) as connected
       from sms_phones where business_id = $1 and branch_id = $2 and enabled ${lock}`,
    [branch.business_id, branch.branch_id, SILENCE_SECONDS],
  )
  return phone
}

/** Whatever queues for a phone does so one after another, so that two at once see each other. */
export function withPhone<Result>(
  database: Database,
  branch: Branch,
  work: (tx: Queries, phone: Phone) => Promise<Result>,
): Promise<Result> {
  return database.transaction(async tx => {
    const phone = await findPhone(tx, branch, 'for update')
    if (!phone)
      throw new Refusal(409, 'No phone is paired with this branch. Pair one in SMS Gateway settings.')
    return work(tx, phone)
  })
}

/** Gives the id of what was made, by this request or by the same one before. */
export function queueOnce(
  database: Database,
  branch: Branch,
  requestKey: string,
  make: (tx: Queries, phone: Phone) => Promise<number>,
): Promise<number> {
  const key = [branch.business_id, branch.branch_id, requestKey]
  return withPhone(database, branch, async (tx, phone) => {
    const [earlier] = await tx.query<{ made_id: number }>(
      'select made_id from sms_requests where business_id = $1 and branch_id = $2 and request_key = $3',
      key,
    )
    if (earlier) return earlier.made_id
    const id = await make(tx, phone)
    await tx.query('insert into sms_requests values ($1, $2, $3, $4)', [...key, id])
    return id
  })
}

interface NewJobs {
  phones: string[]
  message: string
  saleId?: number
  campaignId?: number
}

/** Gives the id of the first. */
export async function addJobs(tx: Queries, phone: Phone, jobs: NewJobs): Promise<number> {
  const [first] = await tx.query<{ id: number }>(
    `insert into sms_jobs (business_id, branch_id, phone_id, phone, message, sale_id, campaign_id)
     select $1, $2, $3, unnest($4::text[]), $5, $6, $7 returning id`,
    [phone.business_id, phone.branch_id, phone.id, jobs.phones, jobs.message, jobs.saleId, jobs.campaignId],
  )
  if (!first) throw new Error('No message was queued.')
  return first.id
}

export async function readJob(queries: Queries, { business_id }: Branch, id: number) {
  const [job] = await queries.query<GatewayJob>(
    `select ${JOB_COLUMNS} from sms_jobs where business_id = $1 and id = $2`,
    [business_id, id],
  )
  return job
}

/** What the phone has begun to send cannot be called back. */
export async function cancelUnsent(tx: Queries, of: 'phone_id' | 'campaign_id', id: number): Promise<void> {
  await tx.query(
    `update sms_jobs set status = 'cancelled' where ${of} = $1 and status in ('queued', 'leased')`,
    [id],
  )
}
