/*
 * Serves the reading side of gift vouchers: lists, batches, CSV export, lookup by code, history
 * and the snapshot for devices that work offline. Each route takes the business id from the access
 * check and binds its query to it, so an id from another business finds nothing. Statuses in the
 * list, export and lookup are those of the business's current day, while the snapshot sends them
 * as stored. A device fetches the snapshot page by page, sending back the position it was given.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { hasPermission } from '../../common/staff/permissions'
import { compactVoucherCode, voucherDigest } from '../../common/vouchers/codes'
import { asOfDay, type GiftVoucher, withUseFlags } from '../../common/vouchers/voucher'
import { requireSession } from '../accounts/gate'
import { limitPerMinute } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { requireVoucherMember, requireVoucherRight, VOUCHERS } from './access'
import { listBatches, listVouchers, toCsv } from './lists'
import { findVouchersByCode, queryVouchers, readToday } from './store'

const whole = z.coerce.number().int().min(0)
const idParams = z.object({ id: whole })
/**
 * `catch` and `default` differ: a wrong status, limit or offset falls back quietly, while a search
 * that is too long or a bad batch id is refused. A limit of 5000 therefore becomes 100, not 1000.
 */
const listQuery = z.object({
  status: z.enum(['', 'unsold', 'active', 'redeemed', 'expired', 'cancelled']).catch(''),
  q: z.string().max(200).default(''),
  batch_id: whole.nullable().default(null),
  limit: whole.min(1).max(1000).catch(100),
  offset: whole.catch(0),
})
/**
 * An unreadable time falls back to 1970, so the device gets everything again instead of missing
 * changes.
 */
const snapshotQuery = z.object({
  since: z.iso.datetime().regex(/^[12]/).catch('1970-01-01T00:00:00.000Z'),
  after_id: whole.catch(0),
  limit: whole.min(1).max(1000).catch(1000),
})

/** Whoever knows the code of a voucher can spend it. Tills find one that is typed or scanned by its digest. */
const withoutCode = (voucher: GiftVoucher): GiftVoucher => ({
  ...voucher,
  code: voucherDigest(voucher.id, voucher.code),
})

/** No voucher has as many, unless somebody makes them. */
const MOST_MOVEMENTS = 1000

/** At each scan a till asks for all vouchers of its bill again. */
const LOOK_UPS_A_MINUTE = 2000

export async function voucherReadRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  // Made once for all requests, as it has to remember earlier calls.
  const mayLookUp = limitPerMinute(app, LOOK_UPS_A_MINUTE)
  // `void` drops the reply. A Fastify reply is thenable, so an async hook that returned it would
  // wait for a response that the handler has not sent yet.
  app.addHook('onRequest', async (_request, reply) => void reply.header('cache-control', 'no-store'))

  app.get(VOUCHERS, async request =>
    listVouchers(
      database,
      await requireVoucherRight(database, request, 'view'),
      listQuery.parse(request.query),
    ),
  )

  app.get(`${VOUCHERS}/batches`, async request => ({
    batches: await listBatches(database, await requireVoucherRight(database, request, 'view')),
  }))

  app.get(`${VOUCHERS}/batches/:id/export`, async (request, reply) => {
    const businessId = await requireVoucherRight(database, request, 'export')
    const vouchers = await queryVouchers(
      database,
      'select * from gift_vouchers where business_id = $1 and batch_id = $2 order by serial_no',
      [businessId, idParams.parse(request.params).id],
    )
    // A batch of another business looks the same as one that does not exist.
    if (vouchers.length === 0) throw new Refusal(404, 'This batch was not found.')
    const today = await readToday(database, businessId)
    return reply.type('text/csv; charset=utf-8').send(toCsv(vouchers.map(voucher => asOfDay(voucher, today))))
  })

  app.get<{ Params: { code: string } }>(`${VOUCHERS}/lookup/:code`, async request => {
    const businessId = await requireVoucherRight(database, request)
    // Counted per person and before the search, so codes that are not found use up the allowance
    // too.
    if (!mayLookUp(String(requireSession(request).person.id)))
      throw new Refusal(429, 'Too many voucher codes were tried. Please wait a minute.')
    const [voucher] = await findVouchersByCode(database, businessId, [
      compactVoucherCode(request.params.code),
    ])
    if (!voucher) throw new Refusal(404, 'Gift voucher not found')
    // The status is set to that of today first, because the use flags are worked out from the
    // voucher as it then stands.
    return { voucher: withUseFlags(asOfDay(voucher, await readToday(database, businessId))) }
  })

  // Newest first, so beyond the limit the oldest entries are the ones left out. An unknown voucher
  // gives an empty history, not a 404.
  app.get(`${VOUCHERS}/:id/history`, async request => ({
    history: await database.query(
      `select id, type, amount, balance_after, bill_number, note, created_at from gift_voucher_movements
        where business_id = $1 and voucher_id = $2 order by id desc limit ${MOST_MOVEMENTS}`,
      [await requireVoucherRight(database, request, 'view'), idParams.parse(request.params).id],
    ),
  }))

  /** What has changed since a device asked last, with the stored status. */
  app.get(`${VOUCHERS}/offline-snapshot`, async request => {
    const { since, after_id, limit } = snapshotQuery.parse(request.query)
    const { businessId, member } = await requireVoucherMember(database, request)
    // Without this right the snapshot still answers, but with digests in place of codes.
    const maySeeCodes = hasPermission(member.role, member.grants, 'gift_vouchers', 'view')
    // Vouchers written together share one `updated_at`, so the id breaks the tie: after voucher 7
    // the next page goes on with 8 of the same time. One row more than asked for shows whether
    // there is another page.
    const changed = await queryVouchers(
      database,
      `select * from gift_vouchers where business_id = $1 and (updated_at, id) > ($2, $3)
        order by updated_at, id limit $4`,
      [businessId, since, after_id, limit + 1],
    )
    // With a limit of 1000, up to 1001 rows are read and 1000 sent. The extra one is the first of
    // the next page.
    const vouchers = changed.slice(0, limit)
    const last = vouchers.at(-1)
    // Unsold vouchers go out as digests even to those who may see codes. An empty page gives back
    // the position just used, so the device can ask from there later.
    return {
      // Everybody can read what lies on a till.
      vouchers: vouchers.map(one => (maySeeCodes && one.status !== 'unsold' ? one : withoutCode(one))),
      next_since: last?.updated_at ?? since,
      next_after_id: last?.id ?? after_id,
      has_more: changed.length > limit,
    }
  })
}
