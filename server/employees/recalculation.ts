/*
 * Pays stored timecards anew by the present terms of their employees, in two steps: a preview that
 * stores nothing, and a save that must bring the preview's token. Both run the same `plan`, which
 * selects the cards, works out their pay and hashes the selection with the versions of the records
 * behind it. If the save's own plan gives another token, nothing is written. Cards are read,
 * written and sent in portions throughout, so that a long selection is not held in memory whole.
 */
import { createHash } from 'node:crypto'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import {
  NO_EMPLOYEE_CHOSEN,
  NO_VALID_RANGE,
  OWNER_ONLY,
  type PayTotals,
  payTotalsOf,
  type RecalculationPreview,
  recalculateTimecard,
} from '../../common/payroll/recalculation'
import type { EmployeeFields } from '../../common/records/fields/employees'
import type { TimecardFields } from '../../common/records/fields/payroll'
import type { ShopRecord } from '../../common/records/kinds'
import { isCalendarDay } from '../../common/time/time'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import { presentAsker } from '../database/askers'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { pauses } from '../http/pauses'
import { Refusal } from '../http/refusal'
import { turnsOfEach } from '../http/turns'
import { readPortions } from '../records/portions'
import { findRecord, findRecords, rested } from '../records/read'
import { writeRecords } from '../records/write'
import { sendJson } from '../sync/reads'

const ADDRESS = '/api/v1/employees/attendance/bulk-edit'
/** The tills of the business wait for one portion at most. */
const CARDS_PER_PORTION = 500
/** Each looks through all cards of the selection. */
const takeTurn = turnsOfEach(1)

const id = z.number().int().positive()
/**
 * Days may be missing or null because 'all' needs none. For a range `askedSelection` insists on
 * both.
 */
const day = z.string().refine(isCalendarDay, NO_VALID_RANGE).nullish()
/**
 * Keys that are not listed are dropped in parsing. So the token and totals that come along with a
 * save do not enter the selection, which then hashes as it did for the preview.
 */
const selectionForm = z.object({
  business_id: id,
  branch_id: id,
  employee_ids: z.array(id).min(1, NO_EMPLOYEE_CHOSEN),
  period: z.enum(['all', 'range'], 'Choose all attendance or a date range'),
  start_date: day,
  end_date: day,
})
const tokenForm = z.object({ preview_token: z.string('Preview the calculation before saving') })

type Selection = z.infer<typeof selectionForm>
/** The server stores what devices wrote; the pay's rules read every field with suspicion. */
type Card = ShopRecord & Partial<TimecardFields>
type Employee = ShopRecord & EmployeeFields

/** The owner has saved attendance paid anew by each employee's present terms: first on paper, then for good. */
export async function recalculationRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  // All three routes go through this first. The form is checked before the membership, and any
  // role but owner gets a 403.
  async function askedSelection(request: FastifyRequest): Promise<Selection> {
    const selection = selectionForm.parse(request.body)
    const { business_id, branch_id, period, start_date, end_date } = selection
    const member = await requireMember(database, requireSession(request), business_id, branch_id)
    if (member.role !== 'owner') throw new Refusal(403, OWNER_ONLY)
    // Days sent along with 'all' are cleared, so they neither narrow the selection nor change its
    // token.
    if (period === 'all') return { ...selection, start_date: null, end_date: null }
    // Days are compared as text, which is right for year-first days with leading zeros:
    // '2026-02-28' comes before '2026-03-01'. Equal days are a valid range of one day.
    if (!start_date || !end_date || start_date > end_date) throw new Refusal(422, NO_VALID_RANGE)
    return selection
  }

  // Only the planning takes a turn, keyed by the asker. The writing of a save comes after the turn
  // has ended.
  const planInTurn = (selection: Selection) =>
    takeTurn(presentAsker(), async () => {
      await rested(selection.business_id)
      return plan(database, selection)
    })

  app.post(`${ADDRESS}/records`, async (request, reply) => {
    const portions = readPortions(database, SELECTED, selectedBy(await askedSelection(request)))
    return sendJson(reply, 'updated_records', portions)
  })

  app.post(`${ADDRESS}/preview`, async request => (await planInTurn(await askedSelection(request))).preview)

  app.post(`${ADDRESS}/recalculate`, async (request, reply) => {
    const selection = await askedSelection(request)
    const { preview_token } = tokenForm.parse(request.body)
    // Planned afresh, as nothing is kept from the preview but the token that the client sends
    // back.
    const { preview, ids, payAnew } = await planInTurn(selection)
    if (preview_token !== preview.preview_token)
      throw new Refusal(409, 'Attendance or pay settings changed. Preview again.')
    // Holds one set of totals for each portion, not the cards themselves.
    const saved: (typeof preview.after)[] = []
    // With 1200 ids the portions are 500, 500 and 200, each a write of its own, so that others get
    // their turn in between.
    for (let at = 0; at < ids.length; at += CARDS_PER_PORTION) {
      const portion: Card[] = await writeRecords(database, selection.business_id, async records => {
        // Read again under the lock: a time that was corrected just now must not get the pay of the one before.
        const some = ids.slice(at, at + CARDS_PER_PORTION)
        const cards = await findRecords(records, 'timecards', selection.business_id, some)
        // `payAnew` leaves out cards that were deleted since the plan or need no change, so a
        // portion may store fewer than it read.
        return records.updateAll('timecards', await payAnew(cards))
      })
      saved.push(payTotalsOf(portion))
    }
    // `before` is what the plan found, while `after` is added up from the cards as they were
    // stored.
    const rest = { before: preview.before, after: payTotalsOf(saved) }
    // A generator, so nothing is read until the answer is being sent, when every portion has been
    // written.
    const cards = readSaved(database, selection.business_id, ids)
    return sendJson(reply, 'updated_records', cards, record_count => ({ record_count, ...rest }))
  })
}

/** `lower` is what the index of days holds. */
const SELECTED = `kind = 'timecards' and business_id = $1 and branch_id = $2 and deleted_at is null
  and data->>'employee_id' = any($3) and lower(data->>'work_date') between $4 and $5`

/**
 * The order must match `$1` to `$5` in `SELECTED`. Employee ids become text because `->>` gives
 * text.
 */
const selectedBy = (selection: Selection): [number, ...unknown[]] => {
  const { business_id, branch_id, employee_ids, start_date, end_date } = selection
  // For 'all' the widest days stand in, so one query serves both periods. A card without a
  // `work_date` is selected by neither, since null is never between two values.
  const days = [start_date ?? '0000-01-01', end_date ?? '9999-12-31']
  return [business_id, branch_id, employee_ids.map(String), ...days]
}

/** Once more, in pieces: all of them in one answer can be hundreds of megabytes. */
async function* readSaved(queries: Queries, businessId: number, ids: number[]) {
  for (let at = 0; at < ids.length; at += CARDS_PER_PORTION)
    yield* readPortions(queries, `kind = 'timecards' and business_id = $1 and id = any($2)`, [
      businessId,
      ids.slice(at, at + CARDS_PER_PORTION),
    ])
}

/**
 * Reads but never writes, so the preview can use it as it is. Only the ids of the cards are
 * fetched at first, and their contents follow in portions.
 */
async function plan(queries: Queries, selection: Selection) {
  const { business_id, employee_ids } = selection
  const [cards, found, business] = await Promise.all([
    queries.query<{ id: number }>(
      `select id from records where ${SELECTED} order by id`,
      selectedBy(selection),
    ),
    findRecords(queries, 'employees', business_id, employee_ids),
    findRecord(queries, 'businesses', business_id, business_id),
  ])
  // Cards of a deleted employee find no terms and are skipped. Sorting by id keeps the token the
  // same in whatever order the records were read.
  const present = found.filter(({ deleted_at }) => !deleted_at).sort((a, b) => a.id - b.id)
  const employees = new Map<number, Employee>(present.map(employee => [employee.id, employee]))
  const pause = pauses()
  // Gives an update only for a card that is not deleted, has a present employee and gets changes
  // from `recalculateTimecard`. The others are left out silently, which is what `skipped_count`
  // counts.
  async function payAnew(some: Card[]) {
    const updates = []
    for (const record of some) {
      // The id in a card may be stored as text, while the map is keyed by numbers.
      const employee = !record.deleted_at && employees.get(Number(record.employee_id))
      const changes = employee && recalculateTimecard(record, employee, business?.timezone ?? null)
      if (changes) updates.push({ record, changes })
      // A card may list thousands of pieces.
      await pause()
    }
    return updates
  }

  // Just what the token and the counts need, so that each portion's full cards can be let go.
  const payable: Pick<Card, 'id' | 'updated_at' | 'employee_id'>[] = []
  const [before, after]: [PayTotals[], PayTotals[]] = [[], []]
  for (let at = 0; at < cards.length; at += CARDS_PER_PORTION) {
    const some = cards.slice(at, at + CARDS_PER_PORTION).map(card => card.id)
    const updates = await payAnew(await findRecords(queries, 'timecards', business_id, some))
    payable.push(
      ...updates.map(({ record: { id, updated_at, employee_id } }) => ({ id, updated_at, employee_id })),
    )
    // Both totals cover the same cards. Skipped ones enter neither, so the two can be compared
    // directly.
    before.push(payTotalsOf(updates.map(({ record }) => record)))
    after.push(payTotalsOf(updates.map(({ changes }) => changes)))
  }
  payable.sort((a, b) => a.id - b.id)
  // Nothing to store, and a save that is sent twice finds its own changes and is refused.
  const versions = [...payable, ...present].map(record => [record.id, record.updated_at])
  // In numbers: two cards selected, one of them still open, give a `record_count` of 1 and a
  // `skipped_count` of 1. The token holds the selection as it was sent, so the same employees
  // listed in another order give another token.
  const preview: RecalculationPreview = {
    record_count: payable.length,
    employee_count: new Set(payable.map(card => Number(card.employee_id))).size,
    skipped_count: cards.length - payable.length,
    before: payTotalsOf(before),
    after: payTotalsOf(after),
    preview_token: createHash('sha256')
      .update(JSON.stringify([selection, versions]))
      .digest('hex'),
  }
  // `payAnew` goes along so that a save uses the very employees whose versions its token was
  // checked against, while the cards are read again.
  return { preview, ids: payable.map(card => card.id), payAnew }
}
