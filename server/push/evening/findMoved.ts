import { groupBy } from '../../../common/groupBy'
import { readCents, sumOf } from '../../../common/money'
import type { CashEntry } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import {
  isCardEntry,
  isOfEdit,
  isTakenElsewhere,
  readCashEntries,
  reasonOfEdit,
} from '../../../common/register/registerCash'
import { wasSoldAtRegister } from '../../../common/register/registers'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { isStillToCome } from '../../../common/sale/returnValue'
import { firstText } from '../../../common/text/cleanText'
import type { Queries } from '../../database/database'
import { isClosed } from '../../records/effects/closeFigures'
import type { Fields } from '../../records/effects/effects'
import { findPersonName } from '../../records/effects/firstSum'
import { findPartPayments } from '../../records/effects/heldBills'
import { isOfOrder, moveOf, sumsOfMoves } from '../../records/effects/intoDrawers'
import {
  changesOf,
  isWithin,
  type Row,
  type Span,
  type Stray,
  type Strays,
  WITH_CHANGES,
  withCash,
} from './strays'

/** What has left a drawer since another one took it for the same bill, or because that ended where it was taken. */
export interface Half {
  drawer: ShopRecord
  entry: CashEntry
  isEnd: boolean
}

export function halvesOf(drawer: ShopRecord, span: Span): Half[] {
  const isCounted = isClosed(drawer) && isWithin(span, drawer.closed_no)
  const outs = readCashEntries(drawer.cash_outs).filter(
    out => isCounted && !(out.late_no || out.bill_id || isCardEntry(out)) && isTakenElsewhere(out),
  )
  const ends = readCashEntries(drawer.ended_parts).filter(({ late_no }) =>
    late_no ? isWithin(span, late_no) : isCounted,
  )
  return [...ends, ...outs].map(entry => ({ drawer, entry, isEnd: ends.includes(entry) }))
}

/** Of each person: no till moves as much in a day. */
const MOST_HALVES = 1000

/** Among thousands that balance, nobody would see the one that does not: then owners hear who has told of so many. */
function withoutCrowds(halves: readonly Half[]) {
  const crowds: Stray[] = []
  const looked = [...groupBy(halves, ({ entry }) => entry.sent_by).values()].flatMap(own => {
    for (const { drawer, entry } of own.slice(MOST_HALVES, MOST_HALVES + 1))
      crowds.push({
        ...{ ...drawer, kind: 'cash_registers', cents: 0, sent_by: entry.sent_by },
        trouble: 'and others, between which more was moved than can be looked through',
      })
    return own.slice(0, MOST_HALVES)
  })
  return { looked, crowds }
}

/** It must have come into the other one, and once: nobody would miss it in either. */
export async function findMoved(queries: Queries, halves: readonly Half[], span: Span): Promise<Strays[]> {
  const [lacking, givenBack]: [Stray[], Stray[]] = [[], []]
  const { looked, crowds } = withoutCrowds(halves)
  for (const ofBranch of groupBy(looked, ({ drawer }) => drawer.branch_id).values()) {
    const [first] = ofBranch
    if (!first) continue
    // What went out tells more than the end.
    const known = ofBranch.toSorted((a, b) => Number(b.isEnd) - Number(a.isEnd))
    const moves = new Map(known.map(half => [moveOf(half.entry).join(), half]))
    const entries = [...moves.values()].map(({ entry }) => entry)
    const sums = await sumsOfMoves(queries, first.drawer, entries.map(moveOf))
    const bills = groupBy(await findEdited(queries, span, first.drawer, entries), one => one.reason)
    for (const [move, { drawer, entry }] of moves) {
      const sum = sums.get(move)
      if (!sum) continue
      const edited = bills.get(String(entry.reason)) ?? []
      const isOfEdit = moveOf(entry)[0] === 'reason'
      const cents = Math.max(
        sumOf(edited, bill => bill.dueCents) - (sum.left.get('cash') ?? 0),
        // From one open drawer into the next it could go for ever.
        isOfEdit ? sum.outCents - sumOf(edited, bill => bill.movedCents) : 0,
      )
      if (cents <= 0) continue
      // Then whoever has told of the payment has kept it.
      const [part] = sum.isTaken ? [] : await findPartPayments(queries, drawer, [moveOf(entry)[1]])
      const names: string[] = []
      for (const ender of sum.enders) names.push((await findPersonName(queries, Number(ender))) ?? 'somebody')
      const ended = names.length > 0 ? `, where ${names.join(' and ')} had ended it` : ''
      const found = edited.some(({ aheadCents }) => aheadCents >= cents) ? givenBack : lacking
      for (const sent_by of part?.sent_by ? [part.sent_by] : sum.claimants)
        found.push({
          ...{ ...drawer, kind: 'cash_registers', cents, sent_by },
          trouble: `"${firstText(entry.reason)}"${ended}`,
        })
    }
  }
  return [
    { title: 'Taken at another drawer, but in none', done: 'told', taken: lacking },
    // By bank, say, it may have been paid ahead, or never.
    { title: 'Given back for an online order', done: 'told', taken: givenBack },
    { title: 'Please check', done: 'told', taken: crowds },
  ]
}

interface Edited {
  /** Under which drawers list its edits. */
  reason: string
  /** What drawers should have of its cash, by what the bill says. */
  dueCents: number
  /** How much its edits may have taken out of drawers. */
  movedCents: number
  /** How much less is paid for it now: it may have been paid ahead, by bank, say. */
  aheadCents: number
}

async function findEdited(
  queries: Queries,
  span: Span,
  { business_id, branch_id }: ShopRecord,
  entries: readonly CashEntry[],
): Promise<Edited[]> {
  const numbers = entries.filter(isOfEdit).map(({ reason }) => String(reason).slice(reasonOfEdit('').length))
  const bills = await queries.query<Row & Fields>(
    `select ${WITH_CHANGES}, deleted_at, data->>'cash_register_id' as cash_register_id,
            data->'is_undelivered' as is_undelivered
       from sales
      where business_id = $1 and branch_id = $2 and data->>'sale_number' = any($3)`,
    [business_id, branch_id, numbers],
  )
  const edited: Edited[] = []
  for (const bill of bills) {
    const reason = reasonOfEdit(bill.sale_number)
    const changes = [totalOf, cashOf].map(centsOf => changesOf(bill, centsOf))
    // A till that has not heard of an earlier edit starts from the first sum.
    const sumOfChanges = (changed: (cents: number) => number) =>
      Math.max(
        ...changes.map(all =>
          sumOf(all, ({ before, after }) =>
            Math.max(changed(after - before), changed(after - (all[0]?.before ?? 0))),
          ),
        ),
      )
    if (wasSoldAtRegister(bill)) {
      // A bill that was deleted meanwhile takes no edit, and one that a till has given back to the server lists none.
      const unlistedCents = bill.deleted_at || bill.is_recovered ? Math.abs(totalOf(bill)) : 0
      const movedCents = sumOfChanges(Math.abs) + unlistedCents
      // What one drawer takes the other one lacks.
      edited.push({ reason, dueCents: 0, movedCents, aheadCents: 0 })
      continue
    }
    // What an edit has raised first had to come in.
    const loweredBy = (centsOf: (row: Row) => number) => {
      const changes = changesOf(bill, centsOf)
      return Math.max(0, (changes[0]?.before ?? 0) - (changes.at(-1)?.after ?? 0))
    }
    const movedCents = sumOfChanges(cents => Math.max(0, -cents))
    // What was ordered online may have been paid otherwise.
    if (await isOfOrder(queries, bill)) {
      const dueCents = bill.deleted_at ? 0 : cashOf(bill)
      edited.push({ reason, dueCents, movedCents, aheadCents: loweredBy(paidCentsOf) })
    }
    // Of a new one nobody has heard that its money is in no drawer: there may have been none.
    else if (!isWithin(span, bill.created_no))
      edited.push({ reason, dueCents: -loweredBy(cashOf), movedCents, aheadCents: 0 })
  }
  return edited
}

const cashOf = (row: Row) => withCash(row).cents
const totalOf = (bill: Row) => readCents(bill.total_amount)

/** Nobody can give back what was still to come with the goods. */
const paidCentsOf = (bill: Row) =>
  sumOf(Object.entries(splitPaymentAmount(bill.payment_method, bill.total_amount)), ([method, amount]) =>
    isStillToCome(bill, method) ? 0 : readCents(amount),
  )
