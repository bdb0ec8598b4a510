/*
 * Lists the work on this device that the server does not have yet, split by what the signed-in
 * person may see. Own changes come with their records; bills outside the queue get a title and a
 * note; the work of others is reduced to a count for each shop. The outbox and the pending bills
 * are two separate sources, and each has its own test of ownership.
 */
import { formatRupeesCompact, toRupees } from '../../../common/money'
import { counted } from '../../../common/text/counted'
import { localBranches, localBusinesses } from '../../auth/businessList'
import { listPendingSales, type PendingSale, totalCentsOf } from '../../data/sales/pending/records'
import { readWriteScope } from '../../storage/database/scope'
import { businessOf, isOfBusiness, listOutbox, readOwnership } from '../../storage/outbox/outbox'
import { mostUrgent } from '../../storage/outbox/outboxPreview'
import { type NamedChange, withRecords } from './changedRecords'

interface WaitingWork {
  /** Those that the signed-in person may see. Of another shop than the one at hand they name it. */
  changes: (NamedChange & { shop?: string })[]
  /** How many of them were refused. */
  failed: number
  /** Bills that are in no queue yet, and the work of other people, of which only the place is named. */
  others: { title: string; note: string; end?: string }[]
}

export const NO_WORK: WaitingWork = { changes: [], failed: 0, others: [] }

/**
 * `limit` cuts only the list of changes. `failed` and the counts in `others` are taken from
 * everything that waits.
 */
export async function listWaitingWork(limit: number): Promise<WaitingWork> {
  const [isOwn, { business_id, user_id }, shopOf, placeOf] = await Promise.all([
    readOwnership(),
    readWriteScope(),
    readNames(localBusinesses, ({ business_name }) => business_name, 'another shop'),
    readNames(localBranches, ({ branch_name }) => branch_name, 'another branch'),
  ])
  const unsent = await listOutbox(['pending', 'error'])
  const own = unsent.filter(isOwn)
  // The cut to the most urgent comes before the records are looked up, so nothing is read for rows
  // that are not shown.
  const changes = (await withRecords(mostUrgent(own, limit))).map(change => {
    const isHere = isOfBusiness(change.entry, business_id)
    // The shop is set only on a change from elsewhere; its absence means the shop at hand.
    return isHere ? change : { ...change, shop: shopOf(businessOf(change.entry)) }
  })

  const bills = await listPendingSales()
  // Either is enough: a bill of this business, whoever made it, or one the person made in another
  // business.
  const isOwnBill = ({ saleData: { _scope } }: PendingSale) =>
    Number(_scope?.business_id) === business_id || Number(_scope?.id) === user_id
  // Counted by the name of the shop and not by its id, so all shops whose name is not known here
  // fall together under "another shop".
  const ofOthers = new Map<string, number>()
  const addOther = (businessId: unknown) => {
    const shop = shopOf(businessId)
    ofOthers.set(shop, (ofOthers.get(shop) ?? 0) + 1)
  }
  // Only the business id of a foreign entry is used, so no customer, amount or bill number of it
  // gets into the result.
  for (const entry of unsent) if (!isOwn(entry)) addOther(businessOf(entry))
  for (const bill of bills) if (!isOwnBill(bill)) addOther(bill.saleData._scope?.business_id)

  return {
    changes,
    failed: own.filter(({ status }) => status === 'error').length,
    others: [
      ...bills.filter(isOwnBill).map(bill => {
        const { _scope, sale_number } = bill.saleData
        const isHere = Number(_scope?.business_id) === business_id
        // Within the business the branch tells where the bill belongs; elsewhere the shop does.
        // Bill K9 of branch 3 becomes "Bill K9 · Galle".
        const place = isHere ? placeOf(_scope?.branch_id) : shopOf(_scope?.business_id)
        return {
          title: `Bill ${sale_number} · ${place}`,
          note: fateOf(bill),
          end: formatRupeesCompact(toRupees(totalCentsOf(bill))),
        }
      }),
      ...[...ofOthers].map(([shop, count]) => ({
        title: `${counted(count, 'change')} of ${shop}`,
        note: 'Saved on this device. They are sent when somebody who works there signs in here.',
      })),
    ],
  }
}

/**
 * A refusal does not undo the payment, so both texts begin with "Paid". The reason is put in as a
 * sentence of its own before the advice.
 */
function fateOf({ refusal }: PendingSale): string {
  if (refusal) return `Paid, but not booked yet: ${refusal} The till of that branch shows what to do.`
  return 'Paid, and saved on this device. It is sent as soon as the server knows what was sold.'
}

/** The device forgets them with the data of their shop once somebody from elsewhere uses it. */
async function readNames<T extends { id: number }>(
  list: () => Promise<T[]>,
  nameOf: (one: T) => string | null,
  unknown: string,
): Promise<(id: unknown) => string> {
  const names = new Map((await list()).map(one => [one.id, nameOf(one)]))
  // `Number` lets an id stored as text find its name. With `||` a missing id, a null name and an
  // empty one all end in the fallback.
  return id => names.get(Number(id)) || unknown
}
