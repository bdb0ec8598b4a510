/*
 * Tests the gateway from the request for a message to the text on the phone. Each test gets its
 * own shop with a paired phone from `shopWithPhone`, then compares the statuses that the console
 * shows with what the phone has sent. Where time or a dying server matters, the test moves the
 * stored times or takes the phone's line and calls the delivery functions itself.
 */
import { randomUUID } from 'node:crypto'
import { expect, onTestFinished, test, vi } from 'vitest'
import { GATEWAY_PATH, type GatewayManagement } from '../../../common/messages/gateway'
import { pairGatewayPhone } from '../../../outside/gatewayPhone'
import { hire, newShop } from '../../accounts/testing'
import { pushingShop, type Sent, sale } from '../../sync/push/testing'
import { testServer, unique } from '../../testing'
import { queueAutomaticBills } from './bills'
import { allowSending, leaseNext, settleOverdue } from './delivery'

const SLOW = { timeout: 60_000 }
/**
 * The phone works on after a request is answered, so its results are polled for up to 20 seconds.
 */
const soon = <Value>(read: () => Value) => expect.poll(read, { timeout: 20_000 })

async function shopWithPhone() {
  const shop = await pushingShop()
  const { database } = shop.server
  const address = await shop.server.listen()
  const call = (method: 'GET' | 'POST' | 'PATCH', path: string, body?: object, by = shop.owner) =>
    by.call(method, GATEWAY_PATH + path, body)
  const { code } = (await call('POST', '/pairings', { ...shop.place, name: 'Counter' })).body
  const phone = await pairGatewayPhone(address, code)
  onTestFinished(phone.switchOff)
  const query = `?business_id=${shop.businessId}&branch_id=${shop.branchId}`
  const view = async (): Promise<GatewayManagement> => (await call('GET', `/management${query}`)).body
  const phoneId = Number((await view()).device?.id)
  const device = `/devices/${phoneId}`
  return {
    ...{ ...shop, address, code, phone, phoneId, device, query, call, view, database },
    // The console lists the newest first; turned round, the statuses stand in the order in which
    // the messages were made.
    statuses: async () => (await view()).jobs.map(job => job.status).reverse(),
    // A fresh key makes each call a new message. Two calls with the same key make one.
    text: (message: string, request_key = randomUUID()) =>
      call('POST', `${device}/messages`, { phone: '+94771234567', message, request_key }),
    // `more` comes last and so can replace the phone or add what the till expects.
    sendBill: ({ local_id, data }: Sent, more = {}, by = shop.owner) => {
      const bill = { ...shop.place, local_id, sale_number: data?.sale_number, phone: '077 123 4567' }
      return call('POST', '/bills/send', { ...bill, request_key: randomUUID(), ...more }, by)
    },
    // Makes all starts and leases of this phone older by `time`, as if it had passed. A negative
    // time puts them into the future.
    pass: (time: string) =>
      database.query(
        `update sms_jobs set started_at = started_at - $2::interval, leased_at = leased_at - $2::interval
          where phone_id = $1`,
        [phoneId, time],
      ),
    /** The phone's line, without the phone: as a server that is about to die holds it. */
    async takeLine() {
      // The real phone's line no longer matches, so it is offered nothing and the test alone
      // leases.
      await database.query(`update sms_phones set line = 'dying' where id = $1`, [phoneId])
      return { phoneId, id: 'dying' }
    },
  }
}

test('a bill goes out once, however often and by whomever it is asked for', SLOW, async () => {
  const { phone, push, sendBill, statuses, ...shop } = await shopWithPhone()
  const bill = sale(0, 2, { customer_name: 'Nimal' })
  expect((await sendBill(bill)).body.detail.code).toBe('bill_not_synced')
  // The second sale has the same number but another total. The Rs. 300 below prove that the local
  // id chose the bill.
  await push([bill, sale(0, 9, { sale_number: bill.data?.sale_number })])
  // The stored bill names Nimal and comes to 300. A till that expects something else is told that
  // its bill has not arrived yet.
  for (const ahead of [{ expected_customer_name: 'Kamal' }, { expected_total: 450 }])
    expect((await sendBill(bill, ahead)).body.detail.code).toBe('bill_not_synced')

  const cashier = await hire(shop.server, shop.businessId, shop.branchId, 'cashier')
  // Two people, two request keys and two spellings of one number, at the same moment: both must
  // get the same message.
  const answers = await Promise.all([sendBill(bill), sendBill(bill, { phone: '+94771234567' }, cashier)])
  expect(answers[0].body.id).toBe(answers[1].body.id)
  await soon(statuses).toEqual(['delivered'])
  // A delivered message still counts as the one for this bill, so asking again makes no second.
  expect((await sendBill(bill)).body.status).toBe('delivered')
  expect(phone.texts).toEqual([
    { phone: '+94771234567', message: expect.stringContaining('Total: Rs. 300\n') },
  ])

  const stranger = (await newShop(shop.server)).owner
  // The cashier belongs to the branch but may not manage its phone; the stranger does not belong
  // to it at all.
  for (const by of [cashier, stranger]) {
    expect((await shop.call('PATCH', shop.device, { paused: true }, by)).status).toBe(403)
    expect((await shop.call('GET', `/management${shop.query}`, undefined, by)).status).toBe(403)
  }
  expect((await sendBill(bill, {}, stranger)).status).toBe(403)
  await expect(pairGatewayPhone(shop.address, shop.code)).rejects.toThrow('wrong or has expired')
})

test('a bill that no phone can send whole goes out without its lines', SLOW, async () => {
  const { phone, push, sendBill, statuses } = await shopWithPhone()
  const customer = { entity: 'customer', action: 'create', local_id: unique('customer') } as const
  // `queueBill` cuts the name to 200 characters, without which neither text could stay under 1000.
  const named = { ...customer, data: { customer_name: 'N'.repeat(19_000), phone: '0771234567' } }
  const { new_ids } = await push([named])
  const customer_id = new_ids[customer.local_id]
  const line = { product_name: 'Soap', quantity: 1, unit_price: 1, line_total: 1 }
  // One bill below and one above the 300 lines that `queueBill` writes out. The totals stay at
  // 150, as only the items are replaced.
  const bills = [1, 400].map(length => {
    const bill = sale(0, 1, { customer_id })
    const items = Array.from({ length }, (_, at) => ({ ...line, local_id: `${bill.local_id}-${at}` }))
    return { ...bill, data: { ...bill.data, items } }
  })
  await push(bills)
  for (const bill of bills) await sendBill(bill)
  await soon(statuses).toEqual(['delivered', 'delivered'])
  const [short = '', long = ''] = phone.texts.map(text => text.message)
  expect([short, long].map(text => text.includes('Soap'))).toEqual([true, false])
  expect(long).toContain('All 400 items stand on your receipt.')
  for (const text of [short, long]) {
    expect(text.length).toBeLessThan(1000)
    expect(text).toContain('Total: Rs. 150\n')
  }
})

test('answers that nobody has asked a phone for are no questions to the database', SLOW, async () => {
  const { database, phone, text, statuses } = await shopWithPhone()
  const asked = vi.spyOn(database, 'query')
  for (let count = 0; count < 40; count++) phone.answer()
  await text('one')
  await soon(statuses).toEqual(['delivered'])
  // Matches the query of `keepLine` only; `openLine` sets `line` before `last_seen`.
  const kept = asked.mock.calls.filter(([sql]) => /set last_seen = now\(\) where/.test(sql))
  expect(kept.length).toBeLessThan(5)
})

test('a phone that dies sends nothing twice, and each status is true', SLOW, async () => {
  const { phone, text, statuses, pass, view } = await shopWithPhone()
  phone.next('diesBeforeSending')
  const key = randomUUID()
  await Promise.all([text('one', key), text('one', key)])
  await soon(async () => (await view()).device?.connected).toBe(false)
  // The message was only leased when the socket closed, so it waits again instead of becoming
  // unknown.
  expect(await statuses()).toEqual(['queued'])

  phone.next('diesAfterSending')
  await phone.connect()
  await soon(statuses).toEqual(['unknown'])
  // The interval between messages is over now, so only the status `unknown` keeps the message from
  // being leased again.
  await pass('1 minute')
  await phone.connect()
  await soon(statuses).toEqual(['delivered'])

  // A late report: `sent` may follow only `sending` or `unknown`, so the delivered message stays
  // as it is.
  phone.send({ type: 'sent', id: (await view()).jobs[0]?.id })
  phone.next('fails')
  await text('two')
  await soon(statuses).toEqual(['delivered', 'failed'])
  expect(phone.texts.map(one => one.message)).toEqual(['one'])
})

test(
  'what a dead server had allowed is held for review; what it had only offered goes out',
  SLOW,
  async () => {
    const { phone, text, statuses, pass, takeLine, database } = await shopWithPhone()
    // Taken before the messages exist, or the phone itself could lease them first.
    const line = await takeLine()
    await text('allowed')
    await text('offered')
    const id = Number((await leaseNext(database, line))?.id)
    // The second call finds the message no longer leased, so leave to send is given once.
    expect([await allowSending(database, line, id), await allowSending(database, line, id)]).toEqual([
      true,
      false,
    ])
    // Long enough for the message to be overdue and for the interval to let the next one through.
    await pass('1 minute')
    await settleOverdue(database)
    await leaseNext(database, line)
    expect(await statuses()).toEqual(['unknown', 'leased'])

    phone.switchOff()
    // A new line puts the leased message back into the queue, while the unknown one stays for a
    // person to look at.
    await phone.connect(await (await testServer()).listen())
    await soon(statuses).toEqual(['unknown', 'delivered'])
    expect(phone.texts.map(one => one.message)).toEqual(['offered'])
  },
)

test('bills go first, and pauses and all three limits hold', SLOW, async () => {
  const { call, device, text, push, sendBill, pass, database, ...shop } = await shopWithPhone()
  const line = await shop.takeLine()
  async function sendsAfter(time: string) {
    await pass(time)
    const job = await leaseNext(database, line)
    if (!job || !(await allowSending(database, line, job.id))) return null
    // Stands in for the phone's report: while a message is `sending`, `leaseNext` gives no other.
    await database.query(`update sms_jobs set status = 'sent' where id = $1`, [job.id])
    return job.message.slice(0, 4)
  }
  expect((await call('PATCH', device, { interval_seconds: 0 })).status).toBe(422)
  await call('PATCH', device, { interval_seconds: 300, hourly_limit: 2, daily_limit: 3, paused: true })
  // The first two are one number in two spellings, so the campaign makes three messages, not four.
  const phones = ['0771111111', '+94771111111', '0772222222', '0773333333']
  const bulk = { name: 'Sale', phones, message: 'Bulk', consent_confirmed: true, request_key: randomUUID() }
  expect((await call('POST', `${device}/campaigns`, { ...bulk, consent_confirmed: false })).status).toBe(422)
  await call('POST', `${device}/campaigns`, bulk)
  // The same key again gives the campaign that is already there.
  const campaign = `/campaigns/${(await call('POST', `${device}/campaigns`, bulk)).body.id}`
  await text('Text')
  const bill = sale(0, 1)
  await push([bill])
  await sendBill(bill)

  expect(await sendsAfter('0')).toBe(null)
  await call('PATCH', device, { paused: false })
  const sent = []
  // The waits add up. After 1 minute the interval of 300 seconds holds, after 6 it is over. At 12
  // minutes two starts lie within the hour, the most allowed; at 72 both are older. Two hours
  // later three starts lie within the day, which is the daily limit.
  for (const time of ['0', '1 minute', '5 minutes', '6 minutes', '1 hour', '2 hours'])
    sent.push(await sendsAfter(time))
  expect(sent).toEqual(['Bill', null, 'Text', null, 'Bulk', null])
  // The clock ran ahead until now.
  expect(await sendsAfter('-40 days')).toBe('Bulk')
  await call('PATCH', campaign, { status: 'paused' })
  // The limits have room again, so it is the paused campaign that holds its last message back.
  expect(await sendsAfter('1 day')).toBe(null)

  // Disconnecting cancels what still waits, here the third campaign message, and leaves sent ones
  // alone.
  await call('PATCH', device, { enabled: false })
  expect(await shop.statuses()).toEqual(['sent', 'sent', 'cancelled', 'sent', 'sent'])
  expect((await shop.view()).campaigns).toMatchObject([{ status: 'cancelled' }])
  expect(await shop.phone.connect()).toBe(false)
})

test('only new completed sales with a mobile number are sent by themselves, each once', SLOW, async () => {
  const { server, call, device, push, view, database, sendBill, businessId } = await shopWithPhone()
  const to = (last: number, more = {}) => sale(0, 1, { customer_phone: `077000000${last}`, ...more })
  // Made before automatic bills were switched on, so it must not go out.
  await push([to(1)])
  // With the phone paused, the messages stay in the queue, where the test can count them.
  await call('PATCH', device, { receipts_enabled: true, paused: true })
  const [bill, unnamed] = [to(2), sale(0, 1)]
  await push([bill, unnamed, to(3, { is_refund: true }), to(4, { created_at: '2020-01-01T00:00:00.000Z' })])
  await push([to(6, { is_recovered: true })])
  // Both runs want the same phone row `for update`, so the second waits and then finds the bill
  // already dealt with.
  await Promise.all([
    queueAutomaticBills(database, server.config),
    queueAutomaticBills(database, server.config),
  ])
  const linkOf = async () => (await view()).jobs[0]?.message.match(/\S+\/b\/\S+/)?.[0]
  // This server is asked at localhost.
  expect(await linkOf()).toBeUndefined()
  server.config.publicUrl = 'https://pos.example.lk'
  // The text now ends in a link, but `withoutLink` leaves that out of the comparison, so no second
  // message is made.
  await sendBill(bill, { phone: '0770000002' })
  const edit = ({ local_id }: Sent, data: Sent['data']): Sent => ({
    entity: 'sale',
    action: 'update',
    local_id,
    data,
  })
  // The first bill changes but has its message already. The other gets its number only now and is
  // sent for the first time.
  await push([bill, edit(bill, { notes: 'Later' }), edit(unnamed, { customer_phone: '0770000005' })])
  await queueAutomaticBills(database, server.config)
  expect(await linkOf()).toBe(`https://pos.example.lk/b/${unnamed.data?.sale_number}?${businessId}`)
  expect((await view()).jobs.map(job => job.phone)).toEqual(['+94770000005', '+94770000002'])
})

test('a day of bills that come at once is sent bit by bit, and none is left out', SLOW, async () => {
  const { server, call, device, push, database, businessId } = await shopWithPhone()
  await call('PATCH', device, { receipts_enabled: true, paused: true })
  // More than the 200 that one run takes from a branch. All go to one number, yet each sale gets
  // its own message.
  await push(Array.from({ length: 250 }, () => sale(0, 1, { customer_phone: '0770000002' })))
  const queued = async () => {
    await queueAutomaticBills(database, server.config)
    return (await database.query('select from sms_jobs where business_id = $1', [businessId])).length
  }
  // Each poll is another run: the first can queue 200, the next the remaining 50.
  await expect.poll(queued).toBe(250)
})
