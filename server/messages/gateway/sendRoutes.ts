/*
 * Takes bills, single messages and campaigns from the shop's staff and puts them in the queue of
 * the branch's phone. Nothing is sent here: a request is checked, counted against the day's
 * allowance and stored by `queueOnce`, and the phone fetches the jobs over its socket. The request
 * key makes repeating safe, since the same key in the same branch gives the id that was made the
 * first time. Campaigns can later be paused, resumed or cancelled.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import {
  BILL_NOT_SYNCED,
  GATEWAY_PATH,
  LONGEST_MESSAGE,
  MOST_RECIPIENTS,
  WRONG_MESSAGE,
  WRONG_MOBILE,
  WRONG_NUMBERS,
} from '../../../common/messages/gateway'
import { readCents } from '../../../common/money'
import { requireSession } from '../../accounts/gate'
import { limitADay } from '../../http/dayLimit'
import type { Ground } from '../../http/ground'
import { publicOriginOf } from '../../http/originOf'
import { Refusal } from '../../http/refusal'
import { askedBranch, managed } from './access'
import { customerOf, findBillToSend, mobileOf, queueBill } from './bills'
import { addJobs, cancelUnsent, queueOnce, readJob } from './queue'

const request_key = z.string().min(8).max(100)
const message = z.string(WRONG_MESSAGE).trim().min(1, WRONG_MESSAGE).max(LONGEST_MESSAGE, WRONG_MESSAGE)
/**
 * What `mobileOf` gives is checked again: when it is not a string, the second schema refuses it
 * with the same text. The handlers therefore see converted numbers, not what was typed.
 */
const mobile = (fault: string) => z.string(fault).max(100, fault).transform(mobileOf).pipe(z.string(fault))

const billForm = z.object({
  sale_number: z.string(),
  local_id: z.string().optional(),
  phone: mobile(WRONG_MOBILE),
  expected_customer_name: z.string().trim().optional(),
  expected_total: z.number().optional(),
  request_key,
})
const messageForm = z.object({ phone: mobile(WRONG_MOBILE), message, request_key })
const campaignForm = z.object({
  name: z.string().trim().min(1).max(100),
  phones: z
    .array(mobile(WRONG_NUMBERS), WRONG_NUMBERS)
    .min(1, WRONG_NUMBERS)
    .max(MOST_RECIPIENTS, WRONG_NUMBERS),
  message,
  consent_confirmed: z.literal(true, 'Confirm that these recipients agreed to receive this message.'),
  request_key,
})
const statusForm = z.object({ status: z.enum(['active', 'paused', 'cancelled']) })

/** More than five phones send. Each stays in the list with its text. */
const MESSAGES_A_DAY = 200_000

export function sendRoutes(app: FastifyInstance, { config, database }: Ground): void {
  // One counter serves all the routes below, so bills, messages and campaigns share the allowance.
  const countMessages = limitADay(app, MESSAGES_A_DAY, 'messages')
  app.post(`${GATEWAY_PATH}/bills/send`, async (request, reply) => {
    const branch = await askedBranch(database, request, 'member')
    const form = billForm.parse(request.body)
    countMessages(requireSession(request), 1)
    // Carries a code besides the text, so that the till can tell a bill that is still on its way
    // from other conflicts.
    const notSynced = (message: string) =>
      reply.code(409).send({ success: false, detail: { code: BILL_NOT_SYNCED, message } })
    const bill = await findBillToSend(database, { ...form, ...branch })
    if (!bill) return notSynced('This bill has not reached the server yet. Please try again in a moment.')
    const { name } = await customerOf(database, bill.sale)
    const { expected_customer_name, expected_total = bill.sale.total_amount } = form
    // The till tells what it shows, and a difference means that its last change is not here yet.
    // With a stored total of 300, an expected 450 is answered with 409. A name or total that is
    // left out is not compared, and totals are compared as cents.
    if (
      (expected_customer_name || name) !== name ||
      readCents(expected_total) !== readCents(bill.sale.total_amount)
    )
      return notSynced(
        'The last change of this bill has not reached the server yet. Please try again in a moment.',
      )
    const to = { mobile: form.phone, name, origin: publicOriginOf(config, request) }
    // The callback runs only for a new key, in the transaction that locks the phone. The id it
    // gives is stored under the key and must therefore be the job's, as it is read right below.
    const id = await queueOnce(database, branch, form.request_key, (tx, phone) =>
      queueBill(tx, phone, bill, to),
    )
    // Read anew, so a repeated request gets the job as it stands now, perhaps already sent.
    return readJob(database, branch, id)
  })

  // Both paths do the same and differ in name only.
  for (const end of ['messages', 'test'])
    app.post(`${GATEWAY_PATH}/devices/:id/${end}`, async request => {
      const branch = await managed(database, request, 'phone')
      const form = messageForm.parse(request.body)
      countMessages(requireSession(request), 1)
      const id = await queueOnce(database, branch, form.request_key, (tx, phone) =>
        addJobs(tx, phone, { phones: [form.phone], message: form.message }),
      )
      return readJob(database, branch, id)
    })

  app.post(`${GATEWAY_PATH}/devices/:id/campaigns`, async request => {
    const branch = await managed(database, request, 'phone')
    const form = campaignForm.parse(request.body)
    // Counts the numbers as they were given, before duplicates are dropped.
    countMessages(requireSession(request), form.phones.length)
    // The campaign and its jobs are stored in one transaction, so a failure while adding jobs
    // leaves no empty campaign behind. Keys belong to the branch and not to a route, so a client
    // must take a fresh one for each new thing it makes.
    const id = await queueOnce(database, branch, form.request_key, async (tx, phone) => {
      const [campaign] = await tx.query<{ id: number }>(
        'insert into sms_campaigns (business_id, branch_id, name) values ($1, $2, $3) returning id',
        [branch.business_id, branch.branch_id, form.name],
      )
      if (!campaign) throw new Error('The campaign was not stored.')
      // The form has converted the numbers already, so two spellings that became the same text are
      // one recipient here.
      await addJobs(tx, phone, {
        phones: [...new Set(form.phones)],
        message: form.message,
        campaignId: campaign.id,
      })
      // Unlike the routes above, this one remembers the id of the campaign and not that of a job.
      return campaign.id
    })
    return { id }
  })

  app.patch(`${GATEWAY_PATH}/campaigns/:id`, async request => {
    const { id } = await managed(database, request, 'campaign')
    const { status } = statusForm.parse(request.body)
    await database.transaction(async tx => {
      // Cancelled is final: such a campaign matches no row, and a wish to resume or pause it ends
      // in the refusal below.
      const changed = await tx.query(
        `update sms_campaigns set status = $2 where id = $1 and status <> 'cancelled' returning id`,
        [id, status],
      )
      // Cancelling twice is no error, as this branch does not look at `changed`. The status and
      // the jobs change together or not at all.
      if (status === 'cancelled') await cancelUnsent(tx, 'campaign_id', id)
      else if (changed.length === 0) throw new Refusal(409, 'This campaign was cancelled.')
    })
    return { id, status }
  })
}
