/*
 * Tells a till which registers of its branch are open, and lets members with the right open a
 * closed register again or correct its counts. The three changing routes share one handler. Inside
 * writeRecords it reads the stored register, checks membership and right, and asks a Change
 * function for the new fields. It then stores those fields together with an entry in count_changes
 * that keeps the former values. A register opened again is announced only after writeRecords has
 * returned.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { formatRupeesCompact, readCents, toRupees } from '../../common/money'
import type { ShopRecord } from '../../common/records/kinds'
import { countFieldsOf } from '../../common/register/closeFields'
import { openingOf } from '../../common/register/registerCash'
import { firstText } from '../../common/text/cleanText'
import { idParams } from '../accounts/forms'
import { requireSession } from '../accounts/gate'
import { requireMember, requireRight } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { announceDeed } from '../push/deeds'
import { cashierOf } from '../push/notices'
import { isClosed } from '../records/effects/closeFigures'
import { findPersonName } from '../records/effects/firstSum'
import { bookCorrectedCount } from '../records/effects/lateTakings'
import { beforeRecall, expectedAtRecall, recalledWith, shownByCount } from '../records/effects/recalledCash'
import { findRecord, type RecordRow, toRecord } from '../records/read'
import { writeRecords } from '../records/write'
import { askedPlace } from '../sync/reads'

/** Far more than a branch has tills. All others wait while they are read and sent. */
const MOST_OPEN = 50
/**
 * Compared with the bytes of the newer rows alone, so the newest register is sent however large it
 * is. With rows of 1.5, 1 and 1 million bytes, the first two have 0 and 1.5 million before them
 * and pass; the third has 2.5 million and is left out.
 */
const MOST_OPEN_BYTES = 2_000_000

/** Every sale reads its register with all of them. */
const MOST_CORRECTIONS = 200

/**
 * The amount must survive the way to cents and back: 10.25 does, 10.255 does not.
 */
const countForm = z.object({
  cash_count: z.coerce
    .number()
    .min(0, 'The counted cash cannot be below zero.')
    .refine(
      count => toRupees(readCents(count)) === count,
      'Please enter the cash with at most two decimals.',
    ),
  note: z.string().trim().max(1000, 'This note is too long.').default(''),
})
/**
 * Read for all three changing routes, so the device fields may be missing: a correction does not
 * use them.
 */
const recallForm = countForm.extend({
  opened_device_id: z.string().max(200).nullish(),
  opened_device_name: z.string().max(300).nullish(),
})
type Recall = z.infer<typeof recallForm>

/** What tills ask about registers, and what the shop's office changes in those of past days. */
export async function registerRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  app.get('/api/v1/sync/cash_registers/pos_confirm', async request => {
    const { businessId, branchId } = askedPlace(request)
    // A cashier_id that is no whole number counts as not given instead of failing the request; the
    // person of the session then takes its place.
    const { cashier_id } = z
      .object({ cashier_id: z.coerce.number().int().optional().catch(undefined) })
      .parse(request.query)
    const rows = await database.query<RecordRow>(
      `select * from (
         select *, sum(octet_length(data::text)) over (order by id desc) - octet_length(data::text) as bytes_before
           from (select * from cash_registers
                  where business_id = $1 and branch_id = $2 and data->>'status' = 'open' and deleted_at is null
                  order by id desc limit ${MOST_OPEN}) newest
       ) measured
        where bytes_before < ${MOST_OPEN_BYTES} order by id desc`,
      [businessId, branchId],
    )
    const registers = rows.map(row => toRecord<'cash_registers'>(row))
    const cashierId = cashier_id ?? requireSession(request).person.id
    // Looked for among the rows just read, newest first, so of several open registers of one
    // cashier the one with the highest id is taken.
    const cashier_session = registers.find(register => Number(register.cashier_id) === cashierId) ?? null
    return { confirmed_at: new Date().toISOString(), cashier_session, registers }
  })

  // The right is checked, written into the history entry and decides about the limit of
  // corrections. The functions are constants declared further down, which works because this list
  // is built when registerRoutes is called, not while the module loads.
  const changes = [
    { method: 'POST', path: '/recall', right: 'recall', change: recall },
    { method: 'PATCH', path: '', right: 'edit', change: correctCount },
    { method: 'PATCH', path: '/recalled-cash', right: 'edit', change: correctRecalledCash },
  ] as const
  for (const { method, path, right, change } of changes)
    app.route({
      method,
      url: `/api/v1/cash-registry/:id${path}`,
      async handler(request) {
        const { id } = idParams.parse(request.params)
        const form = recallForm.parse(request.body)
        const session = requireSession(request)
        // Stays false when a repeated recall changes nothing, so the same opening is not announced
        // twice.
        let isTakenUp = false
        const register = await writeRecords(database, askedPlace(request).businessId, async records => {
          const stored = await findRecord(records, 'cash_registers', askedPlace(request).businessId, id)
          if (!stored || stored.deleted_at) throw new Refusal(404, 'Cash register not found')
          // Membership is checked for the branch stored in the register, not for the one the
          // request names.
          const member = await requireMember(records, session, stored.business_id, stored.branch_id)
          requireRight(member, 'cash_registry', right)
          const fields = change(stored, form, records.time.toISOString())
          // Null means that nothing is left to do: the register goes back as stored, without a new
          // history entry.
          if (!fields) return stored
          const { id: by } = session.person
          const by_name = await findPersonName(records, by)
          const no = records.lastNumber(stored.business_id) + 1
          const shown = shownByCount(stored, form.cash_count, fields)
          // The form is spread last, so what was sent wins over a field of the same name in shown.
          const made = { no, at: records.time.toISOString(), by, by_name, right, ...shown, ...form }
          // Former values of the close fields and of every field about to change. A field the
          // register did not have is noted as null.
          const before = Object.fromEntries(
            [...OF_CLOSE, ...Object.keys(fields)].map(name => [name, stored[name] ?? null]),
          )
          const earlier = Array.isArray(stored.count_changes) ? stored.count_changes : []
          // Entries of recalls count towards the limit too, but a recall itself is let through, so
          // the list can grow beyond it.
          if (right !== 'recall' && earlier.length >= MOST_CORRECTIONS)
            throw new Refusal(
              409,
              'This count was corrected too often. Its first corrections stay as they are.',
            )
          const changed = await records.update('cash_registers', stored, {
            ...fields,
            // The counts of the cashier stay readable, whatever the office makes of them.
            count_changes: [...earlier, { ...made, before }],
          })
          // Told apart by the function itself; the two other changes book nothing here. It needs
          // the register both before and after the update.
          if (change === correctCount) await bookCorrectedCount(records, stored, changed)
          isTakenUp = change === recall
          return changed
        })
        if (isTakenUp) {
          const { register_number, recall_counted_cash } = register
          const deed = [
            firstText(register_number),
            `counted ${formatRupeesCompact(recall_counted_cash)}`,
            `of ${cashierOf(register)}`,
          ]
          announceDeed(
            ground,
            register.business_id,
            session.person.id,
            'Cash register opened again',
            deed,
            'cashRegistry',
          )
        }
        return { register }
      },
    })
}

/** What the next close writes anew. */
const OF_CLOSE = ['closing_cash', 'closed_no', 'counted_at']

/**
 * Computes the fields to write and writes nothing itself. Null stands for a request already
 * fulfilled; a register in the wrong state is refused by throwing.
 */
type Change = (register: ShopRecord, form: Recall, now: string) => Record<string, unknown> | null

/**
 * Reckoned in cents, since 0.3 - 0.1 in plain numbers gives 0.19999999999999998, but 30 - 10 cents
 * gives 0.2.
 */
const difference = (a: unknown, b: unknown) => toRupees(readCents(a) - readCents(b))
const sum = (a: unknown, b: unknown) => toRupees(readCents(a) + readCents(b))

/** Takes a closed register up again with what is in its drawer now. Asked for twice, it happens once. */
const recall: Change = (register, form, now) => {
  const { cash_count, opened_device_id, opened_device_name } = form
  // A repeat is known by the same amount from the same device. With another amount or device, a
  // register that is open is refused with 409.
  const isSame =
    register.recalled_at &&
    register.recall_counted_cash === cash_count &&
    register.opened_device_id === opened_device_id
  if (!isClosed(register) && isSame) return null
  if (!isClosed(register)) throw new Refusal(409, 'This cash register is open already.')
  // Not what its device says: it would expect less for good.
  const expectedNow = sum(register.expected_balance, register.cash_after_close)
  // With 500 expected at the close, 50 added after it and 540 counted, recalledWith receives 540
  // and 550. The register then goes on from 540, so expected_balance does not carry the missing 10
  // into the next close. It stands after the spread and therefore wins over a field of that name
  // from recalledWith.
  return {
    status: 'open',
    closed_at: null,
    closed_uncounted: false,
    recalled_at: now,
    recall_counted_cash: cash_count,
    ...recalledWith(register, cash_count, expectedNow),
    expected_balance: cash_count,
    opened_device_id,
    opened_device_name,
  }
}

/**
 * Corrects the count made at the recall while the register is still open.
 */
const correctRecalledCash: Change = (register, { cash_count }) => {
  if (isClosed(register) || !register.recalled_at)
    throw new Refusal(409, 'Only a register that was taken up again has such a count.')
  // Moves the running balance by the error alone, so what came in since the recall is kept. If 540
  // was counted, 700 is expected by now and the right count was 530, the change is -10 and 690 is
  // expected.
  const change = difference(cash_count, register.recall_counted_cash)
  // recalledWith is given the register as beforeRecall restores it, but with the closing_cash it
  // holds now.
  const closed = { ...beforeRecall(register), closing_cash: register.closing_cash }
  return {
    recall_counted_cash: cash_count,
    ...recalledWith(closed, cash_count, expectedAtRecall(register)),
    expected_balance: sum(register.expected_balance, change),
  }
}

/**
 * Counts a closed register anew against its unchanged expected_balance. The note replaces
 * closing_notes, and one left out arrives as an empty text and clears them.
 */
const correctCount: Change = (register, { cash_count, note }, now) => {
  if (!isClosed(register)) throw new Refusal(409, 'This cash register is still open.')
  // For a register closed without a count this is the first one, so the mark goes and the time is
  // set. Otherwise the spread of false adds nothing and counted_at stays.
  return {
    ...countFieldsOf(cash_count, register.expected_balance, openingOf(register)),
    ...(Boolean(register.closed_uncounted) && { closed_uncounted: false, counted_at: now }),
    closing_notes: note,
  }
}
