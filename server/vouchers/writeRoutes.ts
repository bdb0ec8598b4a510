/*
 * Registers the routes that make gift vouchers, cancel and adjust them, and mark them as printed.
 * A request must hold the right for its route, and its body is parsed by one of the schemas below.
 * The change then happens inside a single writeRecords call, so reading and storing belong
 * together. Making and adjusting first look for an earlier request with the same request_id and,
 * if there is one, do not repeat the work. What is not allowed is thrown as a Refusal.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { readCents, toCents, toRupees } from '../../common/money'
import { adjustVoucher } from '../../common/vouchers/moves'
import { formatVoucherMoney, type GiftVoucher, MOST_VOUCHERS_IN_BATCH } from '../../common/vouchers/voucher'
import { requireSession } from '../accounts/gate'
import { limitADay } from '../http/dayLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { announceDeed } from '../push/deeds'
import { type RecordWriter, writeRecords } from '../records/write'
import { requireVoucherRight, VOUCHERS } from './access'
import {
  addMovements,
  findGenerated,
  generateVouchers,
  queryVouchers,
  readToday,
  storeVouchers,
} from './store'

const MOST_RUPEES = 99_999_999
const TOO_LARGE = 'This amount is too large for a voucher.'

const id = z.number().int().positive()
/**
 * Rounds by going through whole cents. It also serves discount_percent, where it keeps hundredths
 * of a percent.
 */
const toTwoDecimals = (value: number) => toRupees(toCents(value))
/**
 * Trimming comes first, so outer spaces do not count towards the limit. Missing, null and blank
 * input all end up as null.
 */
const text = z
  .string()
  .trim()
  .max(500, 'Please keep names and notes under 500 characters.')
  .nullish()
  .transform(typed => typed || null)
const terms = z.object({
  value: z
    .number()
    .min(0.01, 'Enter a voucher value greater than zero.')
    .max(MOST_RUPEES, TOO_LARGE)
    .transform(toTwoDecimals),
  expiry_date: z.iso.date().nullable().default(null),
  discount_percent: z.number().min(0).max(100).transform(toTwoDecimals).nullable().default(null),
  note: text,
  request_id: z.string().max(100).optional(),
})
const singleBody = terms.extend({ customer_name: text })
const bulkBody = terms.extend({ quantity: id.max(MOST_VOUCHERS_IN_BATCH), batch_name: text })
/**
 * A negative amount takes money off. Zero passes here and is refused later by requireAdjustable,
 * after the conversion to cents.
 */
const adjustBody = z.object({
  amount: z.number().min(-MOST_RUPEES, TOO_LARGE).max(MOST_RUPEES, TOO_LARGE),
  note: text,
  request_id: z.string().max(100).optional(),
})
/**
 * A missing or malformed batch_id becomes null instead of failing, so such a request gets the
 * message to choose vouchers. A malformed voucher_ids still fails.
 */
const markBody = z.object({
  printed: z.boolean().default(true),
  voucher_ids: z.array(id).default([]),
  batch_id: id.nullable().catch(null),
})
const idParams = z.object({ id: z.coerce.number().int() })

/**
 * Counts vouchers and not requests: a batch of 5,000 uses up a tenth of it.
 */
const VOUCHERS_A_DAY = 50_000

export async function voucherWriteRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const countVouchers = limitADay(app, VOUCHERS_A_DAY, 'vouchers')
  const { database } = ground
  async function requireToCome(businessId: number, day: string | null): Promise<void> {
    // ISO dates can be compared as text. Today itself is still allowed, and no date means no
    // check.
    if (day && day < (await readToday(database, businessId)))
      throw new Refusal(400, 'Expiry date cannot be in the past')
  }

  app.post(VOUCHERS, async request => {
    const businessId = await requireVoucherRight(database, request, 'create')
    const wanted = singleBody.parse(request.body)
    await requireToCome(businessId, wanted.expiry_date)
    const [voucher] = await writeRecords(database, businessId, async records => {
      const made = await findGenerated(records, businessId, wanted.request_id)
      return made.length > 0 ? made : generateVouchers(records, businessId, 1, wanted)
    })
    return { voucher }
  })

  app.post(`${VOUCHERS}/bulk`, async request => {
    const businessId = await requireVoucherRight(database, request, 'create')
    const { quantity, batch_name, ...wanted } = bulkBody.parse(request.body)
    countVouchers(requireSession(request), quantity)
    await requireToCome(businessId, wanted.expiry_date)
    return writeRecords(database, businessId, async records => {
      // A repeat has to return before the insert below, or it would leave a second batch without
      // vouchers.
      const made = await findGenerated(records, businessId, wanted.request_id)
      if (made.length > 0) return { vouchers: made }
      const [batch] = await records.query<{ id: number }>(
        `insert into gift_voucher_batches (business_id, name, face_value, expiry_date)
         values ($1, $2, $3, $4) returning id`,
        [businessId, batch_name, wanted.value, wanted.expiry_date],
      )
      return {
        vouchers: await generateVouchers(records, businessId, quantity, { ...wanted, batch_id: batch?.id }),
      }
    })
  })

  // Loads the voucher, applies `change` and stores the result in one write. The query is bound to
  // the business, so the id of another shop's voucher gives 404. The updated_at is renewed even if
  // `change` returns the voucher as it was.
  async function changeVoucher(
    request: FastifyRequest,
    change: (voucher: GiftVoucher, records: RecordWriter) => Promise<GiftVoucher>,
  ) {
    const businessId = await requireVoucherRight(database, request, 'cancel')
    return writeRecords(database, businessId, async records => {
      const [stored] = await queryVouchers(
        records,
        'select * from gift_vouchers where business_id = $1 and id = $2',
        [businessId, idParams.parse(request.params).id],
      )
      if (!stored) throw new Refusal(404, 'Gift voucher not found')
      const voucher = { ...(await change(stored, records)), updated_at: records.time.toISOString() }
      await storeVouchers(records, [voucher])
      return { voucher }
    })
  }

  // Only the status changes; the balance is left standing and no movement is added.
  app.post(`${VOUCHERS}/:id/cancel`, request =>
    changeVoucher(request, async voucher => ({ ...voucher, status: 'cancelled' })),
  )

  app.post(`${VOUCHERS}/:id/adjust`, async request => {
    let adjusted: string[] = []
    const answer = await changeVoucher(request, async (before, records) => {
      // Emptied at the start of the callback, so that text from an earlier run cannot remain if
      // the callback runs more than once.
      adjusted = []
      const { amount, note, request_id } = adjustBody.parse(request.body)
      const made = await records.query(
        'select from gift_voucher_movements where business_id = $1 and voucher_id = $2 and request_id = $3',
        [before.business_id, before.id, request_id],
      )
      // A repeated request_id leaves the balance alone. As `adjusted` is still empty, nothing is
      // announced for it either.
      if (made.length > 0) return before
      const cents = toCents(amount)
      requireAdjustable(before, cents)
      const voucher = adjustVoucher(before, cents)
      const by = { created_by: requireSession(request).person.id, created_at: records.time.toISOString() }
      await addMovements(records, [
        { voucher, type: 'adjust', amount: toRupees(cents), note, request_id, ...by },
      ])
      adjusted = [
        `Card ${before.serial_no}`,
        `now ${formatVoucherMoney(voucher.balance)}`,
        `was ${formatVoucherMoney(before.balance)}`,
      ]
      return voucher
    })
    const { business_id } = answer.voucher
    const { id } = requireSession(request).person
    // Announced only after the write has finished, so a refused adjustment is never reported.
    if (adjusted.length > 0)
      announceDeed(ground, business_id, id, 'Gift voucher adjusted', adjusted, 'giftVouchers')
    return answer
  })

  app.post(`${VOUCHERS}/mark-printed`, async request => {
    const { printed, voucher_ids, batch_id } = markBody.parse(request.body)
    // Without its mark a voucher can be printed a second time.
    const businessId = await requireVoucherRight(database, request, printed ? 'view' : 'reprint')
    if (voucher_ids.length === 0 && !batch_id) throw new Refusal(400, 'Choose the vouchers to mark.')
    // Named vouchers take precedence: the batch is then passed as null, which matches no row. Only
    // rows whose mark really changes are touched and returned, so marking twice keeps the first
    // printed_at and returns an empty list.
    const vouchers = await writeRecords(database, businessId, records =>
      queryVouchers(
        records,
        `update gift_vouchers set printed_at = case when $4 then $5::timestamptz end, updated_at = $5
          where business_id = $1 and (id = any($2) or batch_id = $3) and (printed_at is null) = $4 returning *`,
        [businessId, voucher_ids, voucher_ids.length > 0 ? null : batch_id, printed, records.time],
      ),
    )
    return { success: true, vouchers }
  })
}

function requireAdjustable({ status, balance }: GiftVoucher, cents: number): void {
  if (cents === 0) throw new Refusal(400, 'Enter a valid amount')
  if (status === 'cancelled') throw new Refusal(400, 'A cancelled voucher cannot be adjusted.')
  if (status === 'unsold')
    throw new Refusal(400, 'This voucher has not been sold yet, so it has no balance to adjust.')
  // Compared in cents to avoid rounding errors. Taking 300 from 250 gives 30000 > 25000 and is
  // refused, while taking exactly 250 is allowed and leaves 0.
  if (-cents > readCents(balance))
    throw new Refusal(400, `Only ${formatVoucherMoney(balance)} is left on this voucher`)
}
