import type { Database, Queries } from '../../database/database'
import { SILENCE_SECONDS } from './queue'

// A message goes queued → leased → sending → sent → delivered, or fails. The phone sends only after "sending" is
// stored here, and from then on the message is never handed out again: at worst it is "unknown", never sent twice.

/** One socket of one phone. */
export interface Line {
  phoneId: number
  id: string
}

const UNCERTAIN = 'The phone did not say whether this went out. Look at its sent messages.'

/** SQL for a message that its phone has left unfinished. */
const GIVE_UP = `status = case status when 'leased' then 'queued' else 'unknown' end,
                 error = case status when 'sending' then '${UNCERTAIN}' end`

const IS_DUE = `phone.id = $1 and phone.line = $2 and phone.enabled and not phone.paused and job.phone_id = phone.id
  and (job.campaign_id is null or (select status from sms_campaigns where id = job.campaign_id) = 'active')`

/** A clock that was put back must not silence the phone until it has caught up. */
const startedWithin = (time: string) =>
  `(select count(*) from sms_jobs where phone_id = $1 and started_at between now() - ${time} and now())`

/** The next message that the limits allow: bills, then single messages, then campaigns. */
export async function leaseNext(queries: Queries, line: Line) {
  const [job] = await queries.query<{ id: number; phone: string; message: string }>(
    `update sms_jobs set status = 'leased', leased_at = now()
      where status = 'queued' and id = (
        select job.id from sms_jobs job, sms_phones phone
         where ${IS_DUE} and job.status = 'queued'
           and not exists (select from sms_jobs where phone_id = $1 and status in ('leased', 'sending'))
           and ${startedWithin('make_interval(secs => phone.interval_seconds)')} = 0
           and ${startedWithin("interval '1 hour'")} < phone.hourly_limit
           and ${startedWithin("interval '24 hours'")} < phone.daily_limit
         order by job.sale_id is null, job.campaign_id is not null, job.id limit 1)
      returning id, phone, message`,
    [line.phoneId, line.id],
  )
  return job
}

/** True once for each message. One that was paused meanwhile waits again. */
export async function allowSending(queries: Queries, line: Line, jobId: number): Promise<boolean> {
  const started = await queries.query(
    `update sms_jobs job set status = 'sending', started_at = now() from sms_phones phone
      where ${IS_DUE} and job.id = $3 and job.status = 'leased' returning job.id`,
    [line.phoneId, line.id, jobId],
  )
  if (started.length > 0) return true
  await queries.query(
    `update sms_jobs set status = 'queued' where phone_id = $1 and id = $2 and status = 'leased'`,
    [line.phoneId, jobId],
  )
  return false
}

/** Reports may come late, twice and out of order; none takes a message back to where it was. */
const COMES_AFTER = {
  sent: ['sending', 'unknown'],
  delivered: ['sending', 'unknown', 'sent'],
  failed: ['leased', 'sending', 'unknown', 'sent'],
}

export async function takeReport(
  queries: Queries,
  line: Line,
  report: { type: keyof typeof COMES_AFTER; id: number; error?: string },
): Promise<void> {
  const error =
    report.type === 'failed' ? report.error?.slice(0, 300) || 'The phone could not send this.' : null
  await queries.query(
    'update sms_jobs set status = $3, error = $4 where phone_id = $1 and id = $2 and status = any($5)',
    [line.phoneId, report.id, report.type, error, COMES_AFTER[report.type]],
  )
}

const giveUpUnfinished = (tx: Queries, phoneId: number) =>
  tx.query(`update sms_jobs set ${GIVE_UP} where phone_id = $1 and status in ('leased', 'sending')`, [
    phoneId,
  ])

/** The newest socket of a phone is its line. Null for a token that no paired phone has. */
export function openLine(database: Database, tokenDigest: Buffer, id: string): Promise<Line | null> {
  return database.transaction(async tx => {
    const [phone] = await tx.query<{ id: number }>(
      'update sms_phones set line = $2, last_seen = now() where token_digest = $1 and enabled returning id',
      [tokenDigest, id],
    )
    if (!phone) return null
    await giveUpUnfinished(tx, phone.id)
    return { phoneId: phone.id, id }
  })
}

/** False when the phone was disconnected, or has another line by now. */
export async function keepLine(queries: Queries, line: Line): Promise<boolean> {
  const kept = await queries.query(
    'update sms_phones set last_seen = now() where id = $1 and line = $2 and enabled returning id',
    [line.phoneId, line.id],
  )
  return kept.length > 0
}

export function closeLine(database: Database, line: Line): Promise<void> {
  return database.transaction(async tx => {
    const closed = await tx.query(
      'update sms_phones set line = null where id = $1 and line = $2 returning id',
      [line.phoneId, line.id],
    )
    if (closed.length > 0) await giveUpUnfinished(tx, line.phoneId)
  })
}

/** For what no closing socket has settled: the phone hangs, or the server died. */
export async function settleOverdue(queries: Queries): Promise<void> {
  await queries.query(
    `update sms_jobs set ${GIVE_UP}
      where status in ('leased', 'sending') and greatest(leased_at, started_at) < now() - make_interval(secs => $1)`,
    [SILENCE_SECONDS],
  )
  // A long campaign may take its time; a bill of last week only puzzles the customer.
  await queries.query(
    `update sms_jobs set status = 'expired'
      where status = 'queued' and campaign_id is null and created_at < now() - interval '7 days'`,
  )
}
