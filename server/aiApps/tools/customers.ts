/*
 * Lets an AI app look up what customers owe and book what they have paid. Neither tool is offered
 * unless the grant has `allow_multi_manage`, and the member's own right is asked for on each call
 * as well. Both answer with the same few fields of a customer, so nothing else in the record
 * reaches the app.
 */
import { z } from 'zod'
import { formatBusinessDateYmd } from '../../../common/time/time'
import { requireRight } from '../../accounts/rights'
import { Refusal } from '../../http/refusal'
import { findRecord, type RecordRow, toRecord } from '../../records/read'
import { id, request_key, rupees, type Toolbox, words } from './toolbox'
import { findRepeated, pick, writeAt } from './workplace'

const SHOWN = ['id', 'customer_name', 'phone', 'current_balance']

export function offerCustomers({ offer, grant, localId }: Toolbox): void {
  if (!grant.allow_multi_manage) return

  offer('find_customer_balances', {
    about: 'Finds up to 50 customers by name or phone, with what each owes.',
    does: 'looks up',
    takes: { query: words },
    async run({ query }, { database, place, member }) {
      requireRight(member, 'customers', 'view')
      // Name and phone are searched as one text with a space between. `concat` skips a missing
      // value where `||` would give null, so a customer without a phone is still found by name. No
      // branch is asked for: customers are read for the whole business.
      const rows = await database.query<RecordRow>(
        `select * from customers where business_id = $1 and deleted_at is null
            and strpos(lower(concat(data->>'customer_name', ' ', data->>'phone')), lower($2)) > 0 order by id limit 50`,
        [place.business_id, query],
      )
      return rows.map(row => pick(toRecord(row), SHOWN))
    },
  })

  offer('add_customer_payment', {
    about:
      'Books what a customer has paid towards the balance. It goes into no cash drawer or ledger account.',
    does: 'changes',
    takes: {
      customer_id: id,
      amount: rupees.positive().multipleOf(0.01),
      payment_method: z.enum(['Cash', 'Card', 'Bank Transfer']),
      notes: words.optional(),
      request_key,
    },
    run({ request_key, ...payment }, at) {
      requireRight(at.member, 'customers', 'add_payment')
      return writeAt(at, async writer => {
        const { records, create } = writer
        await findRepeated(
          writer,
          'customer_payments',
          localId(request_key),
          pick(payment, ['customer_id', 'amount']),
        )
        // Called twice. Before the write it refuses a missing or deleted customer and gives the
        // name that is stored with the payment; after it, it gives the balance for the answer.
        async function read() {
          const customer = await findRecord(records, 'customers', at.place.business_id, payment.customer_id)
          if (!customer || customer.deleted_at)
            throw new Refusal(404, `There is no customer ${payment.customer_id}.`)
          return customer
        }
        const { customer_name } = await read()
        // The day in the shop's timezone, which near midnight can differ from the day of the
        // server.
        const payment_date = formatBusinessDateYmd(new Date(), at.timezone)
        await create('customer_payments', localId(request_key), { ...payment, customer_name, payment_date })
        // Stands between the payment and the second `read`, whose `current_balance` is the answer.
        // Keep this order.
        await records.finish()
        return pick(await read(), SHOWN)
      })
    },
  })
}
