import { buildFullSmsBillMessage } from '../../../common/messages/billText'
import { toGatewayPhone } from '../../../common/messages/gateway'
import type { ShopRecord } from '../../../common/records/kinds'
import { billLink } from '../../../common/sale/billLink'
import { firstText } from '../../../common/text/cleanText'
import { normalizeSmsPhone } from '../../../common/text/phone'
import { publicOrigin } from '../../../common/text/publicOrigin'
import { type Bill, findBill, withItems } from '../../bills/findBill'
import type { Config } from '../../config'
import type { Database, Queries } from '../../database/database'
import { findByLocalIds } from '../../records/localIds'
import { findRecord, type RecordRow, toRecord } from '../../records/read'
import { addJobs, type Branch, findPhone, type Phone } from './queue'

export const mobileOf = (typed: unknown) => toGatewayPhone(normalizeSmsPhone(firstText(typed)))

/** Two bills can share a number, so the number counts only for a bill that has no local id. */
export async function findBillToSend(
  queries: Queries,
  asked: Branch & { sale_number: string; local_id?: string },
): Promise<Bill | null> {
  const { business_id, branch_id, local_id } = asked
  const sale = local_id && (await findByLocalIds(queries, 'sales', business_id, [local_id])).get(local_id)
  const bill = local_id
    ? sale && (await withItems(queries, sale))
    : await findBill(queries, asked.sale_number, asked)
  return bill && bill.sale.branch_id === branch_id && !bill.sale.deleted_at ? bill : null
}

export async function customerOf(queries: Queries, sale: ShopRecord) {
  const id = Number(sale.customer_id)
  const saved = Number.isSafeInteger(id)
    ? await findRecord(queries, 'customers', sale.business_id, id)
    : undefined
  return {
    name: firstText(sale.customer_name, saved?.customer_name),
    mobile: mobileOf(firstText(sale.customer_phone, saved?.phone)),
  }
}

/** The link differs with the address under which a till knows this server. */
const withoutLink = (text: string) => text.replace(/(?<!\s)\s+-+\n.*\nhttp\S+$/, '')

/** A phone sends it as sixty parts. It also stays in the list of messages, and all tills wait while it is written. */
const LONGEST_BILL = 10_000
const MOST_LINES = 300
const LONGEST_NAME = 200

/** One message for each text and number: a bill that is on its way, or may have arrived, gives that message. */
export async function queueBill(
  tx: Queries,
  phone: Phone,
  { sale, items }: Bill,
  to: { mobile: string; name: string; origin: string },
): Promise<number> {
  const business = await findRecord(tx, 'businesses', sale.business_id, sale.business_id)
  const link = billLink(sale.sale_number, to.origin, sale.business_id)
  const write = (bill: Parameters<typeof buildFullSmsBillMessage>[0]) =>
    buildFullSmsBillMessage(bill, { link, timeZone: business?.timezone || undefined })
  // A customer's name comes with each of his bills.
  const named = { ...sale, customer_name: to.name.slice(0, LONGEST_NAME) }
  const whole = items.length <= MOST_LINES ? write({ ...named, items }) : ''
  const isSent = whole !== '' && whole.length <= LONGEST_BILL
  const notes = `All ${items.length} items stand on your receipt.`
  const message = isSent ? whole : write({ ...named, notes, items: [] }).slice(0, LONGEST_BILL)
  const earlier = await tx.query<{ id: number; message: string }>(
    `select id, message from sms_jobs
      where business_id = $1 and sale_id = $2 and phone = $3 and status not in ('failed', 'expired', 'cancelled')`,
    [sale.business_id, sale.id, to.mobile],
  )
  const same = earlier.find(job => withoutLink(job.message) === withoutLink(message))
  return same?.id ?? addJobs(tx, phone, { phones: [to.mobile], message, saleId: sale.id })
}

type Address = Pick<Config, 'publicUrl'>

/** Reads behind the tills, as devices do: no sale waits for it, and none is missed when the server ends in between. */
export async function queueAutomaticBills(database: Database, config: Address): Promise<void> {
  const behind = await database.query<Branch & { last_no: number }>(
    `select business_id, branch_id, last_no from sms_phones join change_counters using (business_id)
      where enabled and receipts_since is not null and receipts_change_no < last_no`,
  )
  for (const branch of behind) {
    const queue = (most: number) => database.transaction(tx => queueNewSales(tx, branch, config, most))
    await queue(BILLS_AT_ONCE)
      // Together they may be too long to be read.
      .catch(() => queue(1))
      .catch(error => console.error(`Automatic bills of branch ${branch.branch_id}`, error))
  }
}

/** The rest waits until the bills of the other branches have had their turn. */
const BILLS_AT_ONCE = 200

async function queueNewSales(
  tx: Queries,
  branch: Branch & { last_no: number },
  config: Address,
  most: number,
): Promise<void> {
  const phone = await findPhone(tx, branch, 'for update')
  if (!phone) return
  const [since] = await tx.query<{ change_no: number; time: Date; origin: string }>(
    'select receipts_change_no as change_no, receipts_since as time, receipts_origin as origin from sms_phones where id = $1',
    [phone.id],
  )
  if (!since) return
  // Changed ones too: the customer is often named right after the payment.
  const rows = await tx.query<RecordRow & { change_no: number }>(
    `select * from sales where business_id = $1 and branch_id = $2 and change_no > $3 and change_no <= $4
        and created_at >= $5 and deleted_at is null order by change_no limit $6`,
    [phone.business_id, phone.branch_id, since.change_no, branch.last_no, since.time, most],
  )
  const queued = await tx.query<{ sale_id: number }>(
    'select sale_id from sms_jobs where business_id = $1 and sale_id = any($2)',
    [phone.business_id, rows.map(row => row.id)],
  )
  const known = new Set(queued.map(job => job.sale_id))
  for (const row of rows) {
    if (known.has(row.id)) continue
    const sale = toRecord<'sales'>(row)
    // A bill that a till has given back to a restored server went out when it was made.
    if (sale.is_refund || sale.is_recovered || (sale.status || 'completed') !== 'completed') continue
    const { name, mobile } = await customerOf(tx, sale)
    if (mobile)
      await queueBill(tx, phone, await withItems(tx, sale), {
        mobile,
        name,
        origin: publicOrigin(config.publicUrl, since.origin),
      })
  }
  await tx.query(
    'update sms_phones set receipts_change_no = greatest(receipts_change_no, $2) where id = $1',
    [phone.id, rows.length < most ? branch.last_no : rows.at(-1)?.change_no],
  )
}
