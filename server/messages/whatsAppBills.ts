/*
 * Sends a bill to a customer over the WhatsApp account of an OpenClaw gateway, while the till
 * waits for the outcome. A request passes through the checks in order: membership, a configured
 * gateway, the branch's switch, a bill that matches what the till shows, and then the limits. Only
 * after these is the text built and sent. Nothing is queued or tried again here, so a failure goes
 * straight back to the till.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { buildFullWhatsAppBillMessage } from '../../common/messages/billText'
import { WHATSAPP_BILLS_PATH } from '../../common/messages/gateway'
import { readCents } from '../../common/money'
import { billLink } from '../../common/sale/billLink'
import { normalizeSmsPhone } from '../../common/text/phone'
import { requireSession } from '../accounts/gate'
import type { Config } from '../config'
import { limitPerMinute } from '../http/addressLimit'
import { limitADay } from '../http/dayLimit'
import type { Ground } from '../http/ground'
import { publicOriginOf } from '../http/originOf'
import { Refusal } from '../http/refusal'
import { findRecord } from '../records/read'
import { readBranchSwitches } from '../settings/switches'
import { askedBranch } from './gateway/access'
import { customerOf, findBillToSend } from './gateway/bills'

const BILLS_PER_MINUTE = 20
/** Of one founder: the account that sends them is everybody's. */
const BILLS_A_DAY = 2000
/** The till waits only a little longer, and then opens WhatsApp itself. */
const ANSWER_WITHIN_MS = 2_500

const billForm = z.object({
  sale_number: z.string(),
  local_id: z.string().optional(),
  phone: z.string().transform(normalizeSmsPhone).pipe(z.string().min(1, 'Enter a valid mobile number.')),
  expected_total: z.number().optional(),
})

/** Bills that go out by the WhatsApp account of an OpenClaw gateway, for branches that have switched it on. */
export async function whatsAppBillRoutes(app: FastifyInstance, { config, database }: Ground): Promise<void> {
  const mayGoOn = limitPerMinute(app, BILLS_PER_MINUTE)
  const countBills = limitADay(app, BILLS_A_DAY, 'bills by WhatsApp')

  app.post(WHATSAPP_BILLS_PATH, async request => {
    const branch = await askedBranch(database, request, 'member')
    // The number and the total are taken out, so that `asked` holds just what the bill is looked
    // up by.
    const { phone, expected_total, ...asked } = billForm.parse(request.body)
    if (!config.openClaw) throw new Refusal(503, 'This server has no OpenClaw gateway.')
    const switches = await readBranchSwitches(database, branch.business_id, branch.branch_id)
    if (!switches.openclaw_bill_server_relay)
      throw new Refusal(403, 'This branch does not send its bills through the server.')
    const bill = await findBillToSend(database, { ...asked, ...branch })
    const total = bill?.sale.total_amount
    // A till that names no total is not checked on it, because the stored total then stands on
    // both sides. A missing bill and a differing total get the same answer, since both mean that
    // the till is ahead of the server.
    if (!bill || readCents(expected_total ?? total) !== readCents(total))
      throw new Refusal(409, 'This bill has not reached the server yet.')
    // Asked after the checks above, so that refused requests do not use up the branch's minute.
    if (!mayGoOn(`${branch.branch_id}`))
      throw new Refusal(429, 'Too many bills at once. Please wait a minute.')
    // Counted before sending, so a bill that the gateway then fails to send counts as well.
    countBills(requireSession(request), 1)
    // Needed for its time zone alone. Without the record or with an empty zone, the builder of the
    // message gets undefined.
    const business = await findRecord(database, 'businesses', branch.business_id, branch.business_id)
    const message = buildFullWhatsAppBillMessage(
      { ...bill.sale, customer_name: (await customerOf(database, bill.sale)).name, items: bill.items },
      {
        link: billLink(bill.sale.sale_number, publicOriginOf(config, request), branch.business_id),
        timeZone: business?.timezone || undefined,
      },
    )
    // The normalized number has no plus sign: 077 123 4567 is sent to +94771234567.
    await sendByOpenClaw(config.openClaw, `+${phone}`, message)
    return { success: true }
  })
}

/**
 * A gateway can answer with status 200 and still report a failure in the body, so `ok` must be
 * literally true.
 */
const isDone = z.object({ ok: z.literal(true) })

async function sendByOpenClaw(
  { url, token }: NonNullable<Config['openClaw']>,
  target: string,
  message: string,
): Promise<void> {
  // A redirect counts as a failure, so the token and the bill go to no other address than the
  // configured one. That, a network error and the timeout all become null here and end in the one
  // refusal below.
  const answer = await fetch(`${url}/tools/invoke`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
    body: JSON.stringify({ tool: 'message', args: { action: 'send', channel: 'whatsapp', target, message } }),
    redirect: 'error',
    signal: AbortSignal.timeout(ANSWER_WITHIN_MS),
  }).catch(() => null)
  // The time limit still holds while the body is read, and a body that breaks off or is not JSON
  // becomes null too.
  const said: unknown = await answer?.json().catch(() => null)
  if (!answer?.ok || !isDone.safeParse(said).success)
    throw new Refusal(502, 'The OpenClaw gateway did not send the bill.')
}
