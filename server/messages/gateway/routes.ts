/*
 * Serves the settings page of a branch's SMS phone and ties the gateway together. It registers the
 * routes for pairing and sending and the phone's socket, offers the apps for download, and reports
 * on the phone, its campaigns and its jobs. Changes to a phone run under the lock that queueing
 * takes as well, so neither sees the other half done. Beside the requests, a timer settles overdue
 * jobs and then queues automatic bills.
 */
import { createReadStream } from 'node:fs'
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { GATEWAY_PATH, LIMITS } from '../../../common/messages/gateway'
import { requireSession } from '../../accounts/gate'
import { listManagedBranches } from '../../accounts/managedBranches'
import { isUnreachable } from '../../database/database'
import type { Ground } from '../../http/ground'
import { originOf } from '../../http/originOf'
import { Refusal } from '../../http/refusal'
import { askedBranch, managed } from './access'
import { APPS, describeApp, findAppFile } from './appFiles'
import { queueAutomaticBills } from './bills'
import { settleOverdue } from './delivery'
import { pairingRoutes } from './pairingRoutes'
import { acceptPhones } from './phoneSocket'
import { cancelUnsent, findPhone, JOB_COLUMNS, withPhone } from './queue'
import { sendRoutes } from './sendRoutes'

const TEND_EVERY_MS = 2000

/**
 * Gives one text for all faults, be it a missing value, a fraction or a number out of range. A
 * maximum of 1000 is written as "1,000" in it.
 */
function limit({ label, min, max }: (typeof LIMITS)[keyof typeof LIMITS]) {
  const fault = `"${label}" must be a whole number from ${min} to ${max.toLocaleString('en-US')}.`
  return z.number(fault).int(fault).min(min, fault).max(max, fault)
}

/**
 * All fields may be left out; the handler fills the gaps from the stored phone.
 */
const phoneForm = z
  .object({
    paused: z.boolean(),
    enabled: z.boolean(),
    receipts_enabled: z.boolean(),
    interval_seconds: limit(LIMITS.interval_seconds),
    hourly_limit: limit(LIMITS.hourly_limit),
    daily_limit: limit(LIMITS.daily_limit),
  })
  .partial()

/** Text messages through a branch's own phone. */
export async function smsGatewayRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { config, database } = ground
  pairingRoutes(app, ground)
  sendRoutes(app, ground)
  acceptPhones(app, database)
  tendQueue(app, ground)

  app.get(`${GATEWAY_PATH}/contexts`, async request => ({
    contexts: await listManagedBranches(database, requireSession(request)),
    android_app: await describeApp(config.dataDir, APPS['android-apk']),
    windows_app: await describeApp(config.dataDir, APPS['windows-app']),
  }))

  // The keys of `APPS` are the ends of the paths, so a new entry there gets its download route
  // without a change here.
  for (const [end, offered] of Object.entries(APPS))
    app.get(`${GATEWAY_PATH}/${end}`, async (_request, reply) => {
      const file = await findAppFile(config.dataDir, offered)
      if (!file) throw new Refusal(404, 'This app has not been published on this server.')
      return reply.type(offered.type).send(createReadStream(file.path))
    })

  app.get(`${GATEWAY_PATH}/availability`, async request => {
    // A branch without a phone gets two times false rather than an error.
    const phone = await findPhone(database, await askedBranch(database, request, 'member'))
    return { connected: phone?.connected ?? false, paused: phone?.paused ?? false }
  })

  app.get(`${GATEWAY_PATH}/management`, async request => {
    const branch = await askedBranch(database, request, 'manager')
    // The columns, the table and the end become part of the SQL text, so they must be constants of
    // the code and never come from a request. Only the branch travels as parameters.
    const read = (columns: string, table: string, end = 'order by id desc limit 50') =>
      database.query(`select ${columns} from ${table} where business_id = $1 and branch_id = $2 ${end}`, [
        branch.business_id,
        branch.branch_id,
      ])
    // Four filtered counts come back as one row, with zeros when there are no jobs. That is why
    // the read below passes an empty `end`: ordering by id is an error beside plain aggregates.
    const counted = ['queued', 'sent', 'delivered', 'unknown'].map(
      status => `count(*) filter (where status = '${status}') as ${status}`,
    )
    return {
      device: (await findPhone(database, branch)) ?? null,
      campaigns: await read('id, name, status', 'sms_campaigns'),
      counts: (await read(counted.join(), 'sms_jobs', ''))[0],
      jobs: await read(JOB_COLUMNS, 'sms_jobs'),
    }
  })

  app.patch(`${GATEWAY_PATH}/devices/:id`, async request => {
    const branch = await managed(database, request, 'phone')
    const form = phoneForm.parse(request.body)
    await withPhone(database, branch, async (tx, phone) => {
      // What the form gives wins over what is stored. `findPhone` does not select `enabled` but
      // finds enabled phones only, so a missing value means true: { paused: true } pauses the
      // phone and leaves all else as it was.
      const { enabled = true, receipts_enabled, ...next } = { ...phone, ...form }
      await tx.query(
        `update sms_phones set enabled = $2, paused = $3, interval_seconds = $4, hourly_limit = $5, daily_limit = $6
          where id = $1`,
        [phone.id, enabled, next.paused, next.interval_seconds, next.hourly_limit, next.daily_limit],
      )
      // Saving other settings must not move the moment from which receipts count, so this runs
      // only when the switch really turns.
      if (receipts_enabled !== phone.receipts_enabled) {
        const [counter] = await tx.query<{ last_no: number }>(
          'select last_no from change_counters where business_id = $1',
          [phone.business_id],
        )
        // The `case` has no else, so switching off stores null, which `findPhone` reads as
        // receipts being disabled.
        await tx.query(
          `update sms_phones set receipts_since = case when $2 then date_trunc('milliseconds', now()) end,
                  receipts_origin = $3, receipts_change_no = $4 where id = $1`,
          [phone.id, receipts_enabled, originOf(request), counter?.last_no],
        )
      }
      // Disabling is how a phone is disconnected, and what it has not begun to send goes with it.
      if (enabled) return
      // A campaign that has gone out whole was not cancelled.
      await tx.query(
        `update sms_campaigns set status = 'cancelled'
          where id in (select campaign_id from sms_jobs where phone_id = $1 and status in ('queued', 'leased'))`,
        [phone.id],
      )
      // Must come after the campaigns: they are found by their queued or leased jobs, and this
      // leaves none of those.
      await cancelUnsent(tx, 'phone_id', phone.id)
    })
    return { success: true }
  })
}

/**
 * Repeats the upkeep of the queue until the server closes. The timer is unreferenced, so it does
 * not by itself keep the process running.
 */
function tendQueue(app: FastifyInstance, { config, database }: Ground): void {
  let running: Promise<void> | null = null
  const timer = setInterval(() => {
    // `??=` starts nothing while a round is under way. If one takes five seconds, the ticks in
    // between pass by and the next tick after its end starts a new one.
    running ??= settleOverdue(database)
      .then(() => queueAutomaticBills(database, config))
      .catch(error => {
        // An unreachable database would otherwise fill the log every two seconds. Whatever the
        // error, a later tick tries again.
        if (!isUnreachable(error)) console.error('The queue of text messages', error)
      })
      .finally(() => {
        running = null
      })
  }, TEND_EVERY_MS).unref()
  // The interval goes first so that no new round begins, and then the current one may finish.
  // Waiting cannot throw, since the round catches its own errors.
  app.addHook('onClose', async () => {
    clearInterval(timer)
    await running
  })
}
