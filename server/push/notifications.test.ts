/*
 * Drives the notices of a shop from end to end: records are pushed as a till would send them, and
 * the texts that reach a subscribed phone are compared with the expected ones. Many tests share
 * one setup, in which the server's outgoing requests go to a push service inside this process, so
 * that each browser object collects its own messages. Telling may go on after a push has been
 * answered, which is why results are polled and not read at once. The evening tests give the daily
 * run made-up days, one further with each call, while the records keep real times. Their first
 * evening is often passed before the records in question arrive, and further ones at the end show
 * that something is told once.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, onTestFinished, test, vi } from 'vitest'
import { formatNumericDate } from '../../common/time/dateDisplay'
import { formatBusinessDateYmd } from '../../common/time/time'
import { createPushService } from '../../outside/pushService'
import { hashSecret } from '../accounts/passwords'
import { joinBusiness, lockPerson } from '../accounts/people'
import { openSession } from '../accounts/sessions'
import { acceptInvitation, type Caller, callerOf, hire, newPerson, newShop } from '../accounts/testing'
import { askFor, presentAsker } from '../database/askers'
import { askersFor } from '../http/addressLimit'
import { writeRecords } from '../records/write'
import { openOnlineShop, orderOf } from '../shopfront/testing'
import { pushingShop, type Sent, sale } from '../sync/push/testing'
import { unique } from '../testing'
import { sendDailyTotals } from './dailyTotals'
import { announceDeed, tellManagers } from './deeds'
import { listRecipients, MOST_QUEUES, tellRecipients } from './deliver'
import { eveningNotices, NOT_FOUND } from './evening/eveningNotices'
import { lookThrough } from './evening/lookThrough'

const PATH = '/api/v1/notifications'
/**
 * Passed to expect.poll, which asks again until the expectation holds or these 15 seconds are
 * over. A check that something is not told needs another sign that the telling is over, as a poll
 * for a later notice gives.
 */
const PATIENCE = { timeout: 15_000 }

/**
 * Builds a shop whose server sends its outgoing requests to service.take, so that a notice for a
 * browser made by the same service ends up in the messages of that browser. The phone that comes
 * back is already subscribed for the owner. Tests that need more devices call phoneOf, since a
 * browser of another service would not be reached.
 */
async function shopWithPhone() {
  const service = createPushService()
  const shop = await pushingShop({}, { fetchPublic: service.take })
  // Subscribes through the person's own call, so the device belongs to whoever is passed in and to
  // the session of that caller. The status is checked here because a refused subscription would
  // otherwise only show much later, as a notice that does not come.
  const phoneOf = async (person: Caller) => {
    const browser = service.newBrowser()
    expect((await person.call('POST', `${PATH}/subscribe`, browser.subscription)).status).toBe(200)
    return browser
  }
  return { ...shop, phoneOf, phone: await phoneOf(shop.owner) }
}

/**
 * Gives each new record a local_id of its own. Pushing the same object a second time therefore
 * repeats the same record, while another call makes another one. Tests on repeated pushes rely on
 * that difference, and spreading the result with another action gives an edit or a deletion of the
 * same record.
 */
const create = (entity: string, data: Record<string, unknown>): Sent => ({
  entity,
  action: 'create',
  local_id: unique(entity),
  data,
})

// Four people beside the owner subscribe, and each is left out for another reason: the first admin
// has not asked for sales, the cashier does not run the business, the session of the second admin
// has ended, and the last owns another shop. Only a customer, told without being asked for,
// reaches the first admin.
test('a sale is told once, to those who run the business and want to hear of it', async () => {
  const { owner, server, businessId, branchId, push, addProduct, phone, phoneOf } = await shopWithPhone()
  const staff = await Promise.all(
    (['admin', 'cashier', 'admin'] as const).map(role => hire(server, businessId, branchId, role)),
  )
  // The order matters below: the first of these is the admin whose preferences stay untouched, and
  // slice(1) turns sales on for the rest. The owner of the other shop comes last.
  const people = [...staff, (await newShop(server)).owner]
  const [admin, ...others] = await Promise.all(people.map(phoneOf))
  for (const person of [owner, ...people.slice(1)])
    await person.call('PUT', `${PATH}/preferences`, { sales: true })
  // The second admin has asked for sales and has a subscribed device, so only the ended session
  // keeps the notices from him.
  await server.database.query('update sessions set ended_at = now() where person_id = $1', [
    staff[2]?.person.id,
  ])

  const soap = await addProduct()
  const bill = sale(soap, 2, { sale_number: '4711', payment_method: 'cash', cashier_name: 'Nimal' })
  // The bill goes out alone and is waited for before the next push. Two pieces at 150 make the Rs.
  // 300 of the notice.
  await push([bill])
  await expect.poll(() => phone.messages, PATIENCE).toHaveLength(1)
  // 25 hours before now, at 3,600,000 ms an hour. The owner hears of sales, yet this one is
  // missing from the expected list, as is the first bill when it comes again in the same push. The
  // customer behind them shows that the push has been worked through.
  const stale = sale(soap, 1, { created_at: new Date(Date.now() - 25 * 3_600_000).toISOString() })
  await push([bill, stale, create('customer', { customer_name: 'Asha' })])

  await expect
    .poll(() => phone.messages, PATIENCE)
    .toMatchObject([
      {
        notification_type: 'sales',
        body: 'Bill 4711 · Rs. 300 · 1 item · cash · by Nimal',
        url: '?page=reports',
      },
      { notification_type: 'new_customers', title: 'New customer · shop main branch' },
    ])
  // toMatchObject wants arrays of the same length, so this also proves that no notice of the sale
  // came to him.
  await expect.poll(() => admin?.messages, PATIENCE).toMatchObject([{ notification_type: 'new_customers' }])
  expect(others.flatMap(({ messages }) => messages)).toEqual([])
})

// The server runs in the process of the test, so a timer in the test notices when the server keeps
// the event loop busy. With 50,000 more employees and 2,000 bills that each name another cashier,
// the work would block for long if it were done in one go.
test('thousands of bills in a shop of very many staff are told in steps', { timeout: 60_000 }, async () => {
  const { owner, server, businessId, push, phone } = await shopWithPhone()
  await owner.call('PUT', `${PATH}/preferences`, { sales: true })
  const employee = create('employee', { full_name: 'Kamala' })
  await push([employee])
  // Multiplies what employees the shop has by 50,000 inside the database, which is much quicker
  // than pushing them. Each copy gets its own local_id and a name of more than 150 characters, so
  // that names cannot be looked up cheaply by being few, short or alike.
  await server.database.query(
    `insert into records (kind, business_id, branch_id, local_id, created_at, updated_at, created_no, change_no, changed_at, data)
     select kind, business_id, branch_id, local_id || n, created_at, updated_at, created_no, change_no, changed_at,
            data || jsonb_build_object('full_name', repeat('x', 150) || n)
       from records, generate_series(1, 50000) n where kind = 'employees' and business_id = $1`,
    [businessId],
  )
  // A different name of over 150 characters on each of the 2,000 bills means that no answer for
  // one cashier serves for the next. The bills carry no goods, so the time goes into telling and
  // not into stock.
  const bills = Array.from({ length: 2000 }, (_, n) =>
    sale(0, 1, { cashier_name: 'y'.repeat(150) + n, items: [] }),
  )
  // Keeps the longest gap between two runs of a timer that is due each millisecond. If some work
  // holds the loop for 400 ms, the next run comes 400 ms late and longest becomes about 400, above
  // the bound of 300.
  let [longest, since] = [0, performance.now()]
  const timer = setInterval(() => {
    longest = Math.max(longest, performance.now() - since)
    since = performance.now()
  }, 1)
  onTestFinished(() => clearInterval(timer))
  await push(bills)
  // More than 50 notices have to arrive first. Without that the gap could be read before the
  // telling has really begun, and would prove little.
  await expect.poll(() => phone.messages.length, { timeout: 30_000 }).toBeGreaterThan(50)
  expect(longest).toBeLessThan(300)
})

// Two shops push one after the other: the first sends a thousand suppliers, the second a single
// one. The owner of the second has to hear of his without waiting behind the crowd, and the first
// owner gets fewer than 250 messages, the last of which says that much more has happened.
test('what nobody can read any more is told as one, and others hear at once', async () => {
  const [many, one] = [await shopWithPhone(), await shopWithPhone()]
  const customers = Array.from({ length: 1000 }, () => create('supplier', { supplier_name: 'Perera' }))
  await many.push(customers)
  await one.push([create('supplier', { supplier_name: 'Silva' })])
  await expect.poll(() => one.phone.messages, PATIENCE).toHaveLength(1)
  await expect
    .poll(() => many.phone.messages.at(-1), PATIENCE)
    .toMatchObject({ title: 'Much more has happened' })
  expect(many.phone.messages.length).toBeLessThan(250)
})

// Three hundred renames of one employee in a single push, made by an admin so that the owner is to
// be told. The number of queries on push_subscriptions has to stay below five instead of growing
// with the number of edits.
test('for all that somebody renames in one push the devices of the owners are read once', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'admin')
  const employee = create('employee', { full_name: 'Kamala' })
  await push([employee])
  await expect.poll(() => phone.messages, PATIENCE).toHaveLength(1)
  // The spy is set only after the notice of the new employee has arrived, so the reads for that
  // one are not counted. It still passes each query on to the database.
  const query = vi.spyOn(server.database, 'query')
  const rename = (n: number): Sent => ({ ...employee, action: 'update', data: { full_name: `Kamala ${n}` } })
  await push(
    Array.from({ length: 300 }, (_, n) => rename(n)),
    { by },
  )
  // The closing notice is the sign that the crowd has been dealt with. Counting the queries before
  // it arrives would give too small a number.
  await expect.poll(() => phone.messages.at(-1), PATIENCE).toMatchObject({ title: 'Much more has happened' })
  expect(
    query.mock.calls.filter(([sql]) => JSON.stringify(sql).includes('push_subscriptions')).length,
  ).toBeLessThan(5)
})

// A deed is handed over as a promise, and here that promise fails. The failure has to be logged
// exactly once and must not surface as an unhandled rejection, which by default ends a Node
// process.
test('what cannot be read to tell of it ends no server', async () => {
  const { server, businessId } = await shopWithPhone()
  const [faults, log] = [vi.fn(), vi.spyOn(console, 'error').mockReturnValue()]
  process.on('unhandledRejection', faults)
  onTestFinished(() => void process.off('unhandledRejection', faults))
  // The promise has failed already when announceDeed gets it. Node reports an unhandled rejection
  // only after the running code and its microtasks are through, so a handler attached within that
  // call still comes in time.
  const deed = Promise.reject(new Error('The database has gone'))
  announceDeed(server, businessId, 0, 'Staff account', deed, 'staff')
  // The log entry has to come first. Only then has the failure passed through the code, and the
  // check that no fault was reported means something.
  await expect.poll(() => log.mock.calls.length, PATIENCE).toBe(1)
  expect(faults).not.toHaveBeenCalled()
})

// Each round subscribes one more device and pushes 205 suppliers with names of 18,000 characters,
// while the host of the devices does not answer. What piles up for them may be short notices but
// not the records behind them, so the heap has to stay nearly level.
test('a device that hears late keeps nothing in memory but its notices', async () => {
  let end = () => {}
  // Stands for a host that does not answer while the test runs. The rejection comes only when the
  // test is over, so that whatever still waits on it can end and does not outlive the test.
  const atTheEnd = new Promise<never>((_, reject) => {
    end = () => reject(new Error('late'))
  })
  const late = () => atTheEnd
  onTestFinished(() => end())
  const { owner, push } = await pushingShop({}, { fetchPublic: late })
  // Makes gc available without starting the process with that flag. It takes effect for contexts
  // created later, which is why heldBytes fetches the function from a new one.
  setFlagsFromString('--expose-gc')
  // Waits half a second so that work under way can finish, then forces a collection, so that
  // heapUsed counts what is really held and not rubbish that has not been swept up yet.
  const heldBytes = async () => {
    await sleep(500)
    runInNewContext('gc')()
    return process.memoryUsage().heapUsed
  }
  const service = createPushService()
  const long = 'x'.repeat(18_000)
  const tell = async () => {
    await owner.call('POST', `${PATH}/subscribe`, service.newBrowser().subscription)
    // The leading sign lies beyond Latin-1, so V8 needs two bytes for each character of such a
    // name. One full copy of the names of four rounds would come to 4 × 205 × 18,000 × 2, about
    // 29.5 million bytes, nearly the whole bound of 30 million.
    await push(Array.from({ length: 205 }, (_, n) => create('supplier', { supplier_name: `…${n}${long}` })))
  }
  // One round goes ahead of the first measurement, so that what is set up once, such as caches and
  // compiled code, is not taken for growth.
  await tell()
  const before = await heldBytes()
  for (let n = 0; n < 4; n++) await tell()
  expect((await heldBytes()) - before).toBeLessThan(30e6)
})

// Three rounds of 40 devices make 120 in all, each new one naming the device that it replaces, and
// the host answers none of them. Replacing a device must not free its place while its request
// still hangs, so the requests have to stop at MOST_QUEUES.
test('somebody whose devices are ever new ones keeps only so many waiting for their host', async () => {
  let end = () => {}
  const atTheEnd = new Promise<never>((_, reject) => {
    end = () => reject(new Error('late'))
  })
  onTestFinished(() => end())
  const fetchPublic = vi.fn(() => atTheEnd)
  const { owner, push } = await pushingShop({}, { fetchPublic })
  const service = createPushService()
  let former: { endpoint: string }[] = []
  // The counter says how many devices there have been so far. After each round the requests must
  // have reached that number or the limit, whichever is smaller, so the next round starts only
  // when the present one really waits.
  for (let told = 40; told <= 120; told += 40) {
    const devices = Array.from({ length: 40 }, () => service.newBrowser().subscription)
    // In the first round former is empty, so oldEndpoint is undefined and nothing is replaced.
    // Later the device of the same place in the round before is named.
    for (const [n, device] of devices.entries())
      await owner.call('POST', `${PATH}/subscribe`, { ...device, oldEndpoint: former[n]?.endpoint })
    former = devices
    await push([create('supplier', { supplier_name: `Perera ${told}` })])
    await expect
      .poll(() => fetchPublic.mock.calls.length, PATIENCE)
      .toBeGreaterThanOrEqual(Math.min(told, MOST_QUEUES))
  }
  // The poll above ends as soon as the limit is reached. This pause gives a request too many the
  // time to show itself before the exact count.
  await sleep(500)
  expect(fetchPublic).toHaveBeenCalledTimes(MOST_QUEUES)
})

// Three things in turn: which asker the notices run under, that a person who has used up his own
// turns does not delay them, and that telling a device does not wait for one who is telling it
// already.
test('an owner hears in turns of his own, whoever has done it, and nobody waits for a device that others tell', async () => {
  const service = createPushService()
  const askers: string[] = []
  let isLate = false
  let end = () => {}
  const atTheEnd = new Promise<void>(resolve => {
    end = resolve
  })
  onTestFinished(() => end())
  // Notes under whom each request to the host is made before it may hang. Once isLate is set, it
  // waits until the end of the test and only then passes the request on.
  const fetchPublic: typeof service.take = async (...asked) => {
    askers.push(presentAsker())
    if (isLate) await atTheEnd
    return service.take(...asked)
  }
  const { server, owner, businessId, branchId, push } = await pushingShop({}, { fetchPublic })
  await owner.call('POST', `${PATH}/subscribe`, service.newBrowser().subscription)
  const guest = await newPerson(server)
  await owner.call('POST', `/api/v1/branches/branches/${branchId}/access/invite`, {
    query: guest.person.email,
    role: 'staff',
  })
  await acceptInvitation(guest, branchId)
  await push([create('expense', { amount: 5000, description: 'Milk' })], { by: guest })
  // Two notices are due: that the guest has come in, and his expense. Both have to run under the
  // name of the owner who hears them and not of the guest who caused them.
  await expect.poll(() => askers.length, PATIENCE).toBe(2)
  expect(new Set(askers)).toEqual(new Set([`notices of person ${owner.person.id}`]))

  // The same server, but with the recording fetchPublic stated outright, since the calls below go
  // past the requests of a client and straight to the functions that tell.
  const ground = { ...server, fetchPublic }
  // Runs in the name of the guest, whose eight queries of three seconds each compete for the turns
  // he has. The notice for the owner must be out within 2.5 seconds, sooner than even the first of
  // them can end. Their failures are swallowed, because their results do not matter here.
  askFor(askersFor(guest.person, null), () => {
    for (let n = 0; n < 8; n++) server.database.query('select pg_sleep(3)').catch(() => {})
    tellManagers(ground, businessId, { title: 'News', body: '0' })
  })
  await expect.poll(() => askers.length, { timeout: 2500 }).toBe(3)

  isLate = true
  const tell = async (body: string) =>
    tellRecipients(ground, await listRecipients(server.database, businessId), [{ title: 'News', body }])
  const first = vi.fn()
  void tell('1').then(first)
  // The first telling has to have reached the host before the second starts, otherwise the two
  // could change places and the check at the end would prove nothing.
  await expect.poll(() => askers.length, PATIENCE).toBe(4)
  // It would be kept for as long as that device is told of something.
  await tell('2')
  // The second telling has returned by now while the first is still stuck at the host, which shows
  // that the second did not wait for it.
  expect(first).not.toHaveBeenCalled()
})

// A character outside the basic plane takes two UTF-16 units. Cut between them, each half is no
// valid character and PostgreSQL refuses it in jsonb, so a careless cut could make a rename or an
// alert fail. A sign that reverses the direction of writing must not get into a notice either.
test('a sign that is cut in two keeps neither a notice nor a new name away, and none turns a notice round', async () => {
  const { push, addProduct, owner } = await shopWithPhone()
  const app = { device_id: 'phone' }
  // The first call makes the device known to the app's list of alerts. The pushes come after it,
  // so what they cause is collected for this device.
  expect((await owner.call('POST', `${PATH}/app-alerts`, app)).status).toBe(200)
  // After 99 letters the emoji fills units 100 and 101, so a cut after 100 units falls right into
  // its middle.
  const long = `${'x'.repeat(99)}😀 and more`
  const product = await addProduct({ product_name: long })
  const rename: Sent = {
    entity: 'product',
    action: 'update',
    entity_id: product,
    data: { product_name: 'Tea' },
  }
  const expense = (description: string) =>
    create('expense', { amount: 5000, description, expense_date: daysFromNow(0).slice(0, 10) })
  // One push holds all three cases: a product whose former name is the long one, an expense
  // described by it, and one whose description ends in the sign that turns writing round. No
  // errors means that none of them was refused.
  expect((await push([rename, expense(long), expense('milk\u202e')])).errors).toEqual([])
  // With an empty list of shown alerts nothing is acknowledged, so the call can be repeated and
  // still gives the same alerts. The poll and the check behind it depend on that.
  const alerts = async () =>
    JSON.stringify((await owner.call('POST', `${PATH}/app-alerts`, { ...app, shown: [] })).body)
  await expect.poll(alerts, PATIENCE).toContain('milk')
  // The sum behind it would be read from its end.
  expect(await alerts()).not.toContain('\u202e')
})

// An admin gets 250 further devices and the owner subscribes last of all. If a limit on devices
// were filled in the order of their rows, the owner would fall out; his single message shows that
// he does not.
test('admins with hundreds of devices keep no notice from the owner', async () => {
  const { owner, server, businessId, branchId, push, phone, phoneOf } = await shopWithPhone()
  const admin = await hire(server, businessId, branchId, 'admin')
  await phoneOf(admin)
  // Copies the admin's one subscription with a number behind the endpoint, which makes 251
  // devices. They are written straight into the table, as that many subscriptions by request would
  // take long.
  await server.database.query(
    `insert into push_subscriptions
     select endpoint || no, person_id, session_id, p256dh, auth from push_subscriptions, generate_series(1, 250) no
      where person_id = $1`,
    [admin.person.id],
  )
  // He has just signed in on it.
  await server.database.query('delete from push_subscriptions where person_id = $1', [owner.person.id])
  await owner.call('POST', `${PATH}/subscribe`, phone.subscription)
  await push([create('customer', { customer_name: 'Asha' })])
  await expect.poll(() => phone.messages, PATIENCE).toHaveLength(1)
})

// The owner turns sales off, yet online orders still reach him. The same order sent again is
// silent, a changed quantity is told as a change, and the totals agree with 150 for a piece and
// 350 on top: 2 pieces give 650, 4 give 950 and 1 gives 500.
test('an online order is told once, and who completes it or takes back its bill, whatever was chosen for sales', async () => {
  const service = createPushService()
  const { owner, ask, show, manage, server, businessId, branchId } = await openOnlineShop(
    {},
    { fetchPublic: service.take },
  )
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const phone = service.newBrowser()
  await owner.call('POST', `${PATH}/subscribe`, phone.subscription)
  await owner.call('PUT', `${PATH}/preferences`, { sales: false })
  const order = orderOf(await show(), 2)
  // Keeps everything else of the order, including what identifies it, so it counts as a change of
  // the first order and not as a new one.
  const more = { ...order, items: order.items.map(item => ({ ...item, quantity: 4 })) }
  for (const sent of [order, order, more, orderOf(order.items[0]?.product_id ?? 0, 1)])
    await ask('/orders', sent)
  const told = (number: number, total: string, title = 'New online order') => ({
    title,
    body: `Order #${number} · LKR ${total}`,
    url: '?page=shopfront',
  })
  await expect
    .poll(() => phone.messages, PATIENCE)
    .toMatchObject([told(1, '650'), told(1, '950', 'Online order changed'), told(2, '500')])

  // Empties the array in place. The browser goes on adding to the same array, so the next
  // expectation sees only what comes from here on.
  phone.messages.length = 0
  // The list has the newest order first, hence the second before the first.
  const [second, first] = (await manage('GET', 'orders')).body
  // No caller is given here, unlike for the cashier below, and no notice of this cancellation is
  // expected.
  await manage('PATCH', `orders/${second.id}/status`, { status: 'cancelled' })
  // The cashier confirms and then cancels twice. Only one notice may follow: confirming is silent,
  // and cancelling what is cancelled already changes nothing.
  for (const status of ['confirmed', 'cancelled', 'cancelled'])
    await manage('PATCH', `orders/${first.id}/status`, { status }, cashier)
  const total = `950 · by ${cashier.person.username}`
  await expect.poll(() => phone.messages, PATIENCE).toMatchObject([told(1, total, 'Online order cancelled')])

  phone.messages.length = 0
  await ask('/orders', orderOf(order.items[0]?.product_id ?? 0, 1))
  const [third] = (await manage('GET', 'orders')).body
  // Completed is sent twice as well. The notice adds that no till was paid, and by whom it was
  // completed.
  for (const status of ['confirmed', 'completed', 'completed'])
    await manage('PATCH', `orders/${third.id}/status`, { status }, cashier)
  await expect
    .poll(() => phone.messages, PATIENCE)
    .toMatchObject([
      told(3, '500'),
      told(3, `500 · not paid at a till · by ${cashier.person.username}`, 'Online order completed'),
    ])
})

// Six changes are pushed, then the very same six again, and the list must not grow. Each line
// checks category and text together, so a notice in the wrong category fails even if its words are
// right.
test('what happens in a shop is told in its category, and an edit that comes again is not', async () => {
  const { owner, server, businessId, branchId, push, addProduct, phone } = await shopWithPhone()
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const told = () => phone.messages.map(({ notification_type, body }) => `${notification_type}: ${body}`)
  const supplier = create('supplier', { supplier_name: 'Lanka Soap', supplier_code: 'S1' })
  const register = create('cash_register', {
    register_number: 'REG-0001',
    status: 'open',
    opening_balance: 500,
  })
  // One piece at 150, paid by customer credit. It is told as a credit sale with the customer in
  // front instead of as a plain sale.
  const credit = sale(await addProduct(), 1, {
    sale_number: '7',
    customer_name: 'Asha',
    payments: [{ method: 'credit_sale', amount: 150 }],
  })
  // The time is taken when the edit is made and not when it is pushed. Both pushes of the list
  // therefore carry the same client_timestamp, as with a till that sends again because no answer
  // came.
  const edit = (of: Sent, data: Record<string, unknown>): Sent => ({
    ...of,
    action: 'update',
    data,
    client_timestamp: new Date().toISOString(),
  })
  const by = `by ${owner.person.username}`
  const changes = [
    supplier,
    create('supplier_bill', {
      supplier_local_id: supplier.local_id,
      bill_number: 'Bill-07',
      bill_amount: 1200.5,
    }),
    register,
    credit,
    edit(credit, { items: credit.data?.items, total_amount: 140 }),
    edit(register, { status: 'closed', closing_cash: 490, difference: -10 }),
  ]
  await push(changes)
  // The six notices must be there before the repetition. Otherwise it could not be told whether a
  // notice comes from the first push or from the second.
  await expect.poll(told, PATIENCE).toHaveLength(6)
  await push(changes)
  // The name in the data is not the one that is told: the notice names the cashier whose call it
  // was. The owner types the same charge first and hears nothing of his own, which leaves seven
  // lines.
  const charge = { event_type: 'charge', name: 'Bag', amount: 5, cashier_name: 'Somebody else' }
  // Whoever typed it himself needs no notice.
  for (const typist of [owner, cashier]) await typist.call('POST', `${PATH}/pos-event`, charge)
  await expect
    .poll(told, PATIENCE)
    .toEqual([
      'new_suppliers: Lanka Soap · S1',
      `supplier_bills: Bill-07 · Rs. 1,200.50 · Lanka Soap · ${by}`,
      `cash_register_opened: REG-0001 · opening cash Rs. 500 · ${by}`,
      `credit_sales: Asha · Rs. 150 · Bill 7 · ${by}`,
      `edited_bills: Bill 7 · now Rs. 140 · was Rs. 150 · 1 item · ${by}`,
      expect.stringMatching(/^cash_register_closed: REG-0001 .*cash Rs. 490/),
      `charges: Bag · Rs. 5 · by ${cashier.person.username}`,
    ])
})

// A bill of 10 pieces for 1,500 is lowered step by step by a cashier. The record keeps what stood
// there first, with later states in a list of edits, and a history that the till sends along
// cannot replace it.
test('a paid bill that becomes a smaller one keeps what stood there, and the owner hears of it', async () => {
  const { push, addProduct, phone, server, businessId, branchId, stored } = await shopWithPhone()
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const soap = await addProduct()
  const bill = sale(soap, 10, { sale_number: '7', paid_amount: 1500 })
  // Sends total, subtotal and payments that agree with each other, so the bill looks sound after
  // each edit. What is in more is spread last and can therefore override any of them. The check
  // for errors makes sure that a refused edit is not mistaken for one that left no trace.
  const edit = async (total_amount: number, more = {}) => {
    const payments = [{ method: 'cash', amount: total_amount }]
    const data = { total_amount, subtotal: total_amount, paid_amount: total_amount, payments, ...more }
    // However late it comes.
    const client_timestamp = daysFromNow(-2)
    expect(
      await push([{ ...bill, action: 'update', client_timestamp, data }], { by: cashier }),
    ).toMatchObject({
      errors: [],
    })
  }
  const by = cashier.person.username
  // The state before the first edit, as it has to be kept. The name of the editor comes from the
  // account that sent the edit; the edit itself does not carry one.
  const first = { total_amount: 1500, paid_amount: 1500, payments: bill.data?.payments, edited_by_name: by }
  await push([bill])
  await edit(100)
  const [sold] = await stored('sales')
  expect(sold).toMatchObject({ total_amount: 100, is_edited_sale: true, original_bill_data: first })
  expect(sold?.original_bill_data).toMatchObject({ items: [{ product_name: 'Soap', quantity: 10 }] })
  // Nor does a made-up story take its place.
  await edit(90, { original_bill_data: { total_amount: 90, payments: [], edited_at: 'today' } })
  expect(await stored('sales')).toMatchObject([
    { original_bill_data: { ...first, edits: [{ total_amount: 1500 }, { total_amount: 100 }] } },
  ])
  // More goods for the same money.
  await edit(90, { items: [{ product_id: soap, product_name: 'Pin', quantity: 40, line_total: 90 }] })
  // The last edit calls the goods Pin, but they are told by the product they point to: 40 pieces
  // against 10 before gives 30 × Soap added. In the second line, Rs. 1,400 is the step from 1,500
  // down to 100.
  await expect
    .poll(() => phone.messages.map(({ body }) => body), PATIENCE)
    .toEqual([
      `Bill 7 · now Rs. 100 · was Rs. 1,500 · by ${by}`,
      `Bill 7 · now Rs. 90 · was Rs. 100 · Rs. 1,400 cash given back at another till · by ${by}`,
      `Bill 7 · now Rs. 90 · 1 item · added 30 × Soap · by ${by}`,
    ])
})

// Each row names one way to alter a finished bill, the data of that edit, and where needed how the
// bill was paid before; cash is the default. In the row on less cash, 9 and 291 become 8 and 292,
// so the total stays 300 and only the split gives it away.
test.each([
  ['voided', { status: 'void' }],
  ['called a card sale', { payment_method: 'card' }],
  ['said to be paid less in cash', { payment_method: { cash: 8, card: 292 } }, { cash: 9, card: 291 }],
  ['charged to another customer', { customer_id: 8 }],
  ['owed less', { payments: [{ method: 'credit_sale', amount: 300, amount_applied: 1 }] }, 'credit_sale'],
  ['given other goods', { items: [{ product_name: 'Rice', quantity: 1, line_total: 1 }] }],
  ['said to have earned less', { gross_profit: -1_000_000 }],
  ['said to have been reduced', { discount_amount: 85_000 }],
  ['taxed otherwise', { tax_amount: 0 }],
  ['nobody’s any more', { notes: 'Refund for sale 1' }],
  ['called a refund', { refund_original_sale_id: 7, is_refund: true }],
  ["put in a colleague's name", { cashier_id: 9 }],
  ['called that of a colleague', { cashier_name: 'Kamala' }],
])('a finished bill that is %s keeps what stood there', async (_name, data, payment_method = 'cash') => {
  // No push service is needed, because only the stored record is examined.
  const { push, addProduct, stored } = await pushingShop()
  const till = {
    status: 'completed',
    payment_method,
    register_number: 'REG-1',
    customer_id: 7,
    cashier_id: 8,
    cashier_name: 'Nimal',
    gross_profit: 90,
    tax_amount: 10,
  }
  const payments = [{ method: payment_method, amount: 300 }]
  const bill = sale(await addProduct(), 2, { ...till, payments })
  await push([bill])
  // Sends all values of the till again with one new customer name. As nothing that matters is
  // different, the bill must get the name without being marked as edited and without a kept
  // original.
  await push([{ ...bill, action: 'update', data: { ...till, customer_name: 'Asha' } }])
  expect(await stored('sales')).toMatchObject([{ customer_name: 'Asha' }])
  expect((await stored('sales'))[0]).not.toHaveProperty('original_bill_data')
  // Only now comes the edit of the row. The bill has to be marked, and the original must still
  // hold the values of the till from before.
  await push([{ ...bill, action: 'update', data }])
  expect(await stored('sales')).toMatchObject([{ is_edited_sale: true, original_bill_data: till }])
})

// Four bills of 150 for Asha, two on credit and two in cash. Owners hear at once how an edit
// changes who owes or how it was paid. The evening repeats what still lies open, here 200 for bill
// 3 after its last edit, and 150 each for bills 0 and 2, together 500.
test('a debt that an edit takes away is told with who owed it, and in the evening where nobody owes it now', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const passEvening = eveningsOf(server)
  const asha = create('customer', { customer_name: 'Asha' })
  const owed = ['credit_sale', 'credit_sale', 'cash', 'cash'].map((payment_method, n) =>
    sale(0, 1, {
      ...{ sale_number: `${n}`, payment_method, payments: [{ method: payment_method, amount: 150 }] },
      ...{ customer_local_id: asha.local_id, customer_name: 'Asha', items: [] },
    }),
  )
  await passEvening()
  await push([asha, ...owed], { by })
  for (const _ of [1, 2]) await passEvening()
  // One edit each for bills 0, 1 and 2: the debtor is removed, the debt becomes a card payment
  // with a discount, and cash becomes a word that is no known way to pay. After the second edit
  // nobody owes that bill wrongly, so the evening leaves it out.
  const edits = [
    { customer_local_id: null, customer_id: null },
    { payment_method: 'card', discount_amount: 50 },
    { payment_method: 'settled' },
  ]
  // What it was before them is not known any more.
  for (let n = 0; n < 50; n++)
    await push([{ ...owed[3], entity: 'sales', action: 'update', data: { total_amount: 151 + n } }], { by })
  await push(
    edits.map((data, n) => ({ ...owed[n], entity: 'sales', action: 'update', data })),
    { by },
  )
  for (const _ of [1, 2]) await passEvening()
  const { username } = by.person
  // Leaves out the many notices on bill 3, whose total climbs from 151 to 200 in 50 pushes, and
  // keeps the edits of the other three bills and the line of the evening.
  const told = () =>
    phone.messages
      .map(({ body }) => String(body))
      .filter(body => /^Bill [012] · now|nobody|settled/.test(body))
  await expect
    .poll(told, PATIENCE)
    .toEqual([
      `Bill 0 · now Rs. 150 by credit sale of nobody · was Rs. 150 by credit sale of Asha · by ${username}`,
      `Bill 1 · now Rs. 150 by card of Asha · discount Rs. 50 · was Rs. 150 by credit sale of Asha · by ${username}`,
      `Bill 2 · now Rs. 150 by settled · was Rs. 150 by cash · by ${username}`,
      `Rs. 500 · sent by ${username} · Bill 3 edited 50 times, Bill 0 on credit that nobody owes, Bill 2 paid by "settled", which no drawer expects`,
    ])
})

// Records can name a person by id, by local id, by phone and by written name, and these may
// disagree. The notice has to name the one on whose account the money is booked. Each row of the
// table pairs the expected start of the notice with the change or changes that lead to it.
test('the owner hears on whom money is booked, whomever else a record names', async () => {
  const { server, businessId, branchId, push, stored, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'manager')
  // The names are chosen to mislead. Asha has the full name of Ravi, two suppliers share a name
  // while one of them is inactive, and one customer is off the lists.
  const people = [
    create('customer', { customer_name: 'Asha', full_name: 'Ravi', phone: '0771111111' }),
    create('customer', { customer_name: 'Ravi', phone: '0772222222', opening_balance: 900 }),
    create('employee', { full_name: 'Nimal' }),
    create('supplier', { supplier_name: 'Lanka Soap' }),
    create('customer', { customer_name: 'Sunil', is_active: false }),
    create('supplier', { supplier_name: 'Lanka Soap', is_active: false, created_at: '2024-01-02T06:00:00Z' }),
  ]
  const passEvening = eveningsOf(server)
  const { new_ids } = await push(people)
  const [asha, ravi, nimal, soap, sunil, other] = people.map(one => new_ids[String(one.local_id)])
  // A bill of 100 on credit without payments or goods. Data comes last, so a row can replace any
  // of these values.
  const bill = (sale_number: string, data: object) =>
    sale(0, 1, {
      sale_number,
      total_amount: 100,
      payment_method: 'credit_sale',
      payments: [],
      items: [],
      ...data,
    })
  const [sold, bare] = ['sold', 'bare'].map(one => bill(one, { payment_method: 'cash' })) as [Sent, Sent]
  const refund = create('refund', {
    refund_number: 'R1',
    amount: 100,
    payment_method: 'cash',
    local_sale_id: sold.local_id,
  })
  // The local id leads to Nimal by his server id, while the written name says Kamala. Rows that
  // use this expect Nimal.
  const lent = { employee_local_id: `recover_employees_${nimal}`, employee_name: 'Kamala' }
  const income = {
    type: 'Income',
    date: '2026-01-02',
    payment_method: 'Cash',
    to_account_local_id: 'bank',
    status: 'Completed',
  }
  // biome-ignore format: one to a line, as a table
  const cases: [told: string, ...changes: Sent[]][] = [
    ['Asha · Rs. 100 · Bill number', bill('number', { customer_phone: '0771111111', customer_name: 'Ravi' })],
    ['Nimal · Rs. 100 · Bill staff', bill('staff', { employee_id: nimal, customer_id: asha, customer_name: 'Asha' })],
    ['Sunil who is inactive · Rs. 100 · Bill hidden', bill('hidden', { customer_id: sunil, customer_name: 'Sunil' })],
    ['Bill bare · now Rs. 100 by credit sale of nobody · was Rs. 100 by cash', bare, { ...bare, action: 'update', data: { payment_method: 'credit_sale' } }],
    ['Bill sold · now Rs. 100 by credit sale of Asha · was Rs. 100 by cash', sold, { ...sold, action: 'update', data: { payment_method: 'credit_sale', customer_phone: '0771111111' } }],
    ['Ravi · Rs. 200 · card', create('customer_payment', { customer_local_id: `recover_customers_${ravi}`, customer_name: 'Asha', amount: 200, payment_method: 'card' })],
    ['Ravi · Rs. 300 · cash', create('transaction', { ...income, customer_id: ravi, supplier_id: soap, amount: 300 })],
    ['R1 · Rs. 100 · of bill sold · Rs. 100 off the debt of Ravi · at the till of', refund, bill('back', { total_amount: -100, is_refund: true, refund_id: refund.local_id, customer_id: ravi })],
    ['Salary · Rs. 40 · Nimal', create('expense', { category: 'Salary', amount: 40, supplier_id: soap, ...lent })],
    ['Nimal · Rs. 50', create('employee_loan', { total_amount: 50, ...lent })],
    ['Supplier Payment · Rs. 70 · Lanka Soap (on no list)', create('expense', { category: 'Supplier Payment', amount: 70, supplier_id: other })],
    // With two blanks it is another category.
    ["Supplier  Payment · Rs. 75 · Lanka Soap (on nobody's account)", create('expense', { category: 'Supplier  Payment', amount: 75, supplier_id: soap })],
    ['Nimal (not in your lists) · Rs. 60 · 2024-01-02', create('salary_payment', { advance_payment: 60, employee_name: 'Nimal', created_at: '2024-01-02T06:00:00Z' })],
  ]
  // Passed before the cases are pushed, so that the later evenings have a starting point. It also
  // brings the one message beyond the six for the people that the next line waits for.
  await passEvening()
  await expect.poll(() => phone.messages, PATIENCE).toHaveLength(people.length + 1)
  phone.messages.length = 0
  // All rows go in one push and in their order, so the notices can be compared with the table from
  // top to bottom. An error in any row would otherwise only look like a missing notice.
  expect(
    await push(
      cases.flatMap(([, ...changes]) => changes),
      { by },
    ),
  ).toMatchObject({ errors: [] })
  // Cuts off who has done it, at the word by or right behind the words on the till, since the
  // table does not hold the names of accounts.
  const told = () => phone.messages.map(({ body }) => String(body).split(/(?<= at the till of)| · by /)[0])
  await expect.poll(told, PATIENCE).toEqual(cases.map(([body]) => body))
  // The balances prove that the notices tell the truth about the booking. Asha owes two bills of
  // 100. Ravi starts with 900 and loses 200, 300 and the 100 of the refund, which leaves 300.
  // Sunil owes his one bill.
  const balances = (await stored('customers')).map(one => [one.customer_name, one.current_balance])
  expect(balances).toEqual([
    ['Asha', 200],
    ['Ravi', 300],
    ['Sunil', 100],
  ])
  // The evening adds the bill that reached Asha only through the phone number and the one that
  // nobody owes, 100 each.
  for (const _ of [1, 2]) await passEvening()
  const evening = phone.messages.map(({ body }) => body).filter(body => /does not name/.test(String(body)))
  expect(evening).toEqual([
    `Rs. 200 · sent by ${by.person.username} · Bill number on credit of Asha, whom it does not name, Bill bare on credit that nobody owes`,
  ])
})

// The mate sells a lamp and makes a token for it, then somebody else swaps the lamp on that bill
// for a radio, and the mate spends the token on bill A2. The evening must name the one who edited
// bill A1 and not the mate, whose bill is right.
test('nobody is blamed for a token whose goods a colleague has taken off their bill', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const [by, mate] = [
    await hire(server, businessId, branchId, 'cashier'),
    await hire(server, businessId, branchId, 'cashier'),
  ]
  // Each call makes a line with an id of its own. The line that comes back on A2 is therefore tied
  // to the sale by its token and not by the id of the line.
  const lineOf = (product_name: string) => ({
    ...{ local_id: unique('line'), product_name, quantity: 1, unit_price: 900, line_total: 900 },
  })
  const cash = { total_amount: 900, payments: [{ method: 'cash', amount: 900 }] }
  const [lamp, radio, fan] = ['Lamp', 'Radio', 'Fan'].map(lineOf)
  const bought = sale(0, 1, { sale_number: 'A1', ...cash, items: [lamp] })
  const products = [{ ...lamp, sale_item_local_id: lamp?.local_id }]
  const token = {
    token_id: 'EXCH-2',
    token_number: '#AC',
    amount: 900,
    local_sale_id: bought.local_id,
    products,
  }
  const back = { ...lineOf('Lamp'), line_total: -900, is_exchange_return: true, exchange_token_id: 'EXCH-2' }
  const passEvening = eveningsOf(server)
  await passEvening()
  await push([bought, create('exchange_token', token)], { by: mate })
  await push([{ ...bought, action: 'update', data: { items: [radio] } }], { by })
  // The fan at 900 and the returned lamp at minus 900 cancel out, so nothing is paid and the token
  // covers the whole bill.
  const taken = { sale_number: 'A2', total_amount: 0, payments: [], is_exchange: true, items: [fan, back] }
  await push([sale(0, 1, taken)], { by: mate })
  for (const _ of [1, 2]) await passEvening()
  expect(phone.messages.map(({ body }) => String(body)).filter(body => /A2/.test(body))).toEqual([
    `Rs. 900 · last edited by ${by.person.username} · Bill A1 whose token has paid for bill A2`,
  ])
})

// Both bills are on credit and both get the same phone number. The first already names Asha by her
// id, so the number says nothing new. The second was tied to Ravi by his number alone, and the new
// number hands his debt to Asha.
test('a number that is added to a paid bill on credit is no edit, and one that moves its debt is told', async () => {
  const { push, stored, phone } = await shopWithPhone()
  const people = [{ customer_name: 'Asha' }, { customer_name: 'Ravi', phone: '0772222222' }]
  const [asha, ravi] = people.map(data => create('customer', data))
  const credit = { payment_method: 'credit_sale', payments: [{ method: 'credit_sale', amount: 150 }] }
  const his = { customer_local_id: asha?.local_id, customer_name: 'Asha', customer_phone: null }
  const bills = [his, { customer_phone: '0772222222' }].map(data => sale(0, 1, { ...credit, ...data }))
  const change = (one: Sent | undefined, data: Record<string, unknown>): Sent => ({
    ...{ entity: one?.entity ?? '', local_id: one?.local_id, action: 'update', data },
    client_timestamp: new Date().toISOString(),
  })
  const phoned = { customer_phone: '0771111111' }
  await push([asha, ravi, ...bills].flatMap(one => one ?? []))
  // Asha gets the number first and the bills follow in the same push. The other way round the
  // number would lead to nobody when the bills are read.
  await push([
    change(asha, { phone: '0771111111' }),
    ...bills.map((bill, n) => change(bill, n ? phoned : { ...his, ...phoned })),
  ])
  const told = () =>
    phone.messages.flatMap(({ title, body }) => (/edited/.test(String(title)) ? String(body) : []))
  await expect
    .poll(told, PATIENCE)
    .toEqual([
      expect.stringContaining('now Rs. 150 by credit sale of Asha · was Rs. 150 by credit sale of Ravi'),
    ])
  // Neither bill is marked as edited, although the debt of one has moved. The last push shows that
  // both still accept a real edit, without errors or conflicts.
  expect((await stored('sales')).map(one => one.is_edited_sale)).toEqual([undefined, undefined])
  // Both can still be put right.
  const edit = { total_amount: 100, original_bill_data: { edited_at: new Date().toISOString() } }
  expect(await push(bills.map(bill => change(bill, edit)))).toMatchObject({ errors: [], conflicts: [] })
})

// Forty-four bills rise by one rupee each and hide among them one that falls from 10,000 to 100.
// That one has to be named both at once and in the evening, with the 9,900 taken off it.
test('no crowd of edits hides the one that takes money away', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const passEvening = eveningsOf(server)
  await passEvening()
  // The x closes each number, so that a search for one bill does not also match a longer number.
  // Only the last bill, with n at 44, is worth 10,000.
  const bills = Array.from({ length: 45 }, (_, n) =>
    sale(0, 1, { sale_number: `B${n}x`, total_amount: n === 44 ? 10_000 : 100, items: [] }),
  )
  await push(bills, { by })
  const client_timestamp = daysFromNow(-1.1)
  const edit = (bill: Sent | undefined, data: Record<string, unknown>) =>
    ({ ...bill, action: 'update', client_timestamp, data }) as Sent
  const small = bills.slice(0, 44).map(bill => edit(bill, { total_amount: 101 }))
  const [soap, sum] = [{ items: [{ product_name: 'Soap', quantity: 1 }] }, { total_amount: 100 }]
  // The large bill is edited twice in the same push, first only in its goods and then in its sum.
  // The notice must still compare with the 10,000 and not stop at the harmless first edit.
  await push([...small, edit(bills[44], soap), edit(bills[44], sum)], { by })
  const told = () => phone.messages.map(({ body }) => body).join('\n')
  await expect.poll(told, PATIENCE).toContain('Bill B44x · now Rs. 100 · was Rs. 10,000')
  phone.messages.length = 0
  for (const _ of [1, 2]) await passEvening()
  expect(told()).toContain(`Rs. 9,900 · taken off by ${by.person.username} · Bill B44x was Rs. 10,000`)
})

// One long push with a record of nearly each kind, and one ordered list of the expected texts.
// toEqual compares the whole list, so a notice too many, one too few or two in the wrong order all
// fail.
test('returns, held bills, expenses and what concerns the staff are told with their figures', async () => {
  const { owner, push, addProduct, phone } = await shopWithPhone()
  const by = `by ${owner.person.username}`
  const soap = await addProduct()
  const bill = sale(soap, 2, { sale_number: '7' })
  const employee = create('employee', { full_name: 'Nimal', employee_code: 'E1', position: 'Cashier' })
  const customer = create('customer', { customer_name: 'Asha' })
  // Income from a customer by bank transfer. It is told as a payment of his debt just like a
  // customer_payment, and so are its change from 30 to 500 and its deletion.
  const transfer = create('transaction', {
    ...{ type: 'Income', date: '2026-01-02', status: 'Completed', payment_method: 'Bank Transfer' },
    ...{ to_account_local_id: 'bank', customer_local_id: customer.local_id, amount: 30 },
  })
  const his = { employee_local_id: employee.local_id }
  const goods = [{ product_id: soap, quantity: 1, unit_price: 150, line_total: 150 }]
  // Some records get fixed local ids in place of the unique ones so that others in the push can
  // refer to them, such as the receipt to the refund or the edits to the expense. The time of
  // 02:30 UTC becomes 8:00 in the notice, as Colombo is five and a half hours ahead.
  await push([
    bill,
    {
      ...create('refund', {
        local_sale_id: bill.local_id,
        refund_number: 'REF-1',
        amount: 150,
        reason: 'Broken',
        payment_method: { gift_voucher: 50, credit_sale: 100 },
        items: goods,
      }),
      local_id: 'broken',
    },
    create('exchange_token', {
      token_id: unique('EXCH'),
      token_number: '#AB',
      amount: 150,
      products: goods,
      original_bill_number: '7',
      status: 'pending',
    }),
    // One of another sum.
    sale(soap, 1, {
      ...{ sale_number: '8', total_amount: -151, refund_original_sale_number: '7', items: [] },
      refund_id: 'broken',
    }),
    create('held_bill', { cart: goods, total: 150, notes: 'Red cap' }),
    { ...create('expense', { category: 'Tea', amount: 80 }), local_id: 'tea' },
    { entity: 'expense', action: 'update', local_id: 'tea', data: { amount: 800 } },
    { entity: 'expense', action: 'update', local_id: 'tea', data: { cash_register_id: 'REG-9' } },
    employee,
    create('timecard', {
      ...his,
      work_date: '2026-01-05',
      status: 'clocked_in',
      clock_in: '2026-01-05T02:30:00.000Z',
    }),
    create('employee_loan', { ...his, principal_amount: 1000, total_amount: 1100, installment_count: 2 }),
    create('employee_dayoff', {
      ...his,
      dayoff_type: 'leave',
      start_date: '2026-01-06',
      end_date: '2026-01-06',
    }),
    create('salary_payment', { ...his, advance_payment: 500 }),
    customer,
    create('customer_payment', {
      customer_local_id: customer.local_id,
      customer_name: 'Asha',
      amount: 20,
      payment_method: 'bank_transfer',
    }),
    transfer,
    { ...transfer, action: 'update', data: { amount: 500 } },
    { ...transfer, action: 'delete', data: {} },
    { entity: 'expense', action: 'delete', local_id: 'tea', data: {} },
    ...[{ supplier_id: 7, supplier_name: 'Mills' }, {}].map(whose =>
      create('bank_account_profile', {
        account_details: { account_number: '222', account_holder_name: 'Piyal', ...whose },
      }),
    ),
  ])
  // The amount of the expense is carried along from step to step: 80, then now 800 was 80, then
  // the drawer alone changes, and its deletion names 800. Of the two bank accounts at the end only
  // the one for a supplier is told.
  await expect
    .poll(
      () => phone.messages.map(({ notification_type, body }) => `${notification_type}: ${body}`),
      PATIENCE,
    )
    .toEqual([
      expect.stringMatching(
        /^refunds: REF-1 · Rs. 150 · of bill 7 · Broken · credit sale \+ gift voucher · at the till of shop-owner/,
      ),
      `exchange_tokens: Token #AB · Rs. 150 · 1 item · from bill 7 · ${by}`,
      `refunds: Bill 8 · Rs. 151 cash · of bill 7 · ${by}`,
      `held_bills: Rs. 150 · 1 item · Red cap · ${by}`,
      `expenses: Tea · Rs. 80 · ${by}`,
      expect.stringMatching(/^expenses: Tea · now Rs. 800 · was Rs. 80 · by shop-owner/),
      expect.stringMatching(/^expenses: Tea · now Rs. 800 cash REG-9 · was Rs. 800 cash · by shop-owner/),
      'new_employees: Nimal · E1 · Cashier',
      expect.stringMatching(/^employee_clock: Nimal · in at 8:00.AM · at the till of shop-owner/),
      `employee_loans: Nimal · Rs. 1,100 · principal Rs. 1,000 · 2 installments · ${by}`,
      'employee_dayoffs: Nimal · leave · 2026-01-06',
      expect.stringMatching(/^salary_paid: Nimal · Rs. 500 · \d{4}-.* · by shop-owner/),
      expect.stringMatching(/^new_customers: Asha/),
      `credit_payments: Asha · Rs. 20 · bank transfer · ${by}`,
      `credit_payments: Asha · Rs. 30 · bank transfer · ${by}`,
      expect.stringMatching(/^credit_payments: Asha · now Rs. 500 · was Rs. 30 · by shop-owner/),
      expect.stringMatching(/^credit_payments: Asha · Rs. 500 · bank transfer · by shop-owner/),
      expect.stringMatching(/^expenses: Tea · Rs. 800 · cash REG-9 · by shop-owner/),
      `new_suppliers: account 222 of Piyal · for Mills · ${by}`,
    ])
})

// Creating, deleting and bringing back go in one push. Setting deleted_at to null is an update by
// its form, but as the account can be paid into again it is told like a new one.
test('a bank account of a supplier that comes back is told as a new one', async () => {
  const { push, phone } = await shopWithPhone()
  const account_details = { account_number: '222', account_holder_name: 'Piyal', supplier_name: 'Mills' }
  const account = create('bank_account_profile', { account_details })
  await push([
    account,
    { ...account, action: 'delete', data: {} },
    { ...account, action: 'update', data: { deleted_at: null } },
  ])
  const told = () => phone.messages.map(({ title }) => String(title).split(' · ')[0])
  await expect.poll(told, PATIENCE).toEqual(['New bank account', 'Bank account deleted', 'New bank account'])
})

// The receipts arrive before the refunds they belong to. Both refunds are of 100, but the second
// receipt pays out 200. Where the sums agree the receipt alone is told; where they differ the
// refund is told as well, which gives three notices.
test('a refund that had to wait for its bill is told once, by its receipt', async () => {
  const { push, phone } = await shopWithPhone()
  const returns = [100, 200].map(cents => {
    const refund = create('refund', { refund_number: `R${cents}`, amount: 100 })
    const names = { sale_number: `B${cents}`, refund_id: refund.local_id, refund_original_sale_number: '7' }
    const receipt = sale(0, 1, { ...names, total_amount: -cents, payment_method: 'cash', items: [] })
    return [{ ...receipt, local_id: `${refund.local_id}-receipt` }, refund] as const
  })
  // The receipts go first and in a push of their own, so that they are stored before anything is
  // known of their refunds.
  await push(returns.map(([receipt]) => receipt))
  await push(returns.map(([, refund]) => refund))
  const told = () => phone.messages.map(({ body }) => String(body).split(' · of bill')[0]?.split(' · at')[0])
  await expect
    .poll(told, PATIENCE)
    .toEqual(['Bill B100 · Rs. 100 cash', 'Bill B200 · Rs. 200 cash', 'R200 · Rs. 100 · cash'])
})

// A record can carry the name of somebody other than its sender. Some claimed names stand alone,
// as the sender's own and Nimal's do, while others have the till of the sender added, so that a
// made-up name cannot hide who sent it.
test('what is sent in the name of a colleague says who has sent it, and a token tells all that it may pay', async () => {
  const { server, businessId, branchId, push, phone, addProduct } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const colleague = await hire(server, businessId, branchId, 'cashier')
  const { person: mate } = colleague
  const soap = await addProduct()
  const refund = (sale_number: string, data: Record<string, unknown>) =>
    sale(soap, 1, {
      ...{ sale_number, total_amount: -10, refund_original_sale_number: '7', items: [], ...data },
    })
  const drawer = create('cash_register', { register_number: 'REG-1', status: 'open', opening_balance: 10 })
  // The drawer carries the id of the mate, whose account is linked to the employee Kamala, and her
  // name. She pushes it herself first, and when the other cashier closes it later the notice says
  // whose drawer it was.
  Object.assign(drawer.data ?? {}, { cashier_id: mate.id, employee_name: 'Kamala' })
  const kamala = create('employee', { full_name: 'Kamala', linked_user_id: mate.id })
  const old = { payment_method: 'credit_sale', customer_name: 'Ravi', created_at: daysFromNow(-2) }
  // The credit sale of two days ago is marked as given back after a loss and comes from the owner;
  // it brings no notice. The similar one in the next push comes from the cashier without that mark
  // and is told despite its age.
  await push([
    kamala,
    create('employee', { full_name: 'Nimal' }),
    // He gives it back to a server that has lost it.
    sale(soap, 1, { ...old, is_recovered: true }),
  ])
  await push([drawer], { by: colleague })
  // The cases differ in small things: a different case and a blank behind the name, a full stop,
  // and a name of 200 letters, which is cut to 40. The token says amount 0 but paid_amount 9,000,
  // and the larger figure is told, since that is what it may pay.
  await push(
    [
      refund('1', { cashier_name: by.person.username }),
      refund('2', { cashier_name: 'Nimal' }),
      refund('3', { cashier_name: 'kamala ' }),
      refund('made up', { cashier_name: 'Nimal.' }),
      sale(soap, 1, {
        ...{ sale_number: 'old', payment_method: 'credit_sale', is_refund: true },
        ...{ customer_name: 'Asha', employee_id: 7, employee_name: 'Ravi' },
        created_at: daysFromNow(-2),
      }),
      create('cash_register', {
        ...{ register_number: 'REG-2', status: 'closed', closing_cash: 5, created_at: daysFromNow(-2) },
      }),
      refund('4', { cashier_name: 'K'.repeat(200), created_by: mate.id }),
      { ...drawer, action: 'update', data: { status: 'closed', closing_cash: 5 } },
      create('exchange_token', { token_number: '5', products: [], amount: 0, paid_amount: 9000 }),
    ],
    { by },
  )
  const sender = `at the till of ${by.person.username}`
  // Notices that begin with the two employees are filtered out, as they only say that these were
  // entered. Drawer REG-2 is told twice because it arrives already closed: once opened, once
  // closed with a difference of 5, as 5 was counted and nothing was sold.
  await expect
    .poll(
      () => phone.messages.map(({ body }) => body).filter(body => !/^(Kamala|Nimal)/.test(String(body))),
      PATIENCE,
    )
    .toEqual([
      'REG-1 · opening cash Rs. 10 · by Kamala',
      `Bill 1 · Rs. 10 cash · of bill 7 · by ${by.person.username}`,
      'Bill 2 · Rs. 10 cash · of bill 7 · by Nimal',
      `Bill 3 · Rs. 10 cash · of bill 7 · by kamala ${sender}`,
      `Bill made up · Rs. 10 cash · of bill 7 · by Nimal. ${sender}`,
      `Bill 4 · Rs. 10 cash · of bill 7 · by ${'K'.repeat(40)} ${sender}`,
      expect.stringMatching(`cash Rs. 5 .* by ${by.person.username}, drawer of Kamala$`),
      `Token 5 · Rs. 9,000 · 0 items · by ${by.person.username}`,
      `Ravi · Rs. 150 · Bill old · by ${by.person.username}`,
      `REG-2 · by ${by.person.username}`,
      `REG-2 · sales Rs. 0 · cash Rs. 5 · difference Rs. 5 · by ${by.person.username}`,
    ])
})

// An order is completed online and its bill then refunded in cash, though no drawer ever got the
// money. The refund has to say so. The names of ways to pay are told with the code behind them, so
// that one called Cash does not pass for cash.
test('owners hear of a refund that no till was paid for, and of who makes or renames a way to pay', async () => {
  const service = createPushService()
  const shop = await openOnlineShop({}, { fetchPublic: service.take })
  const { server, businessId, branchId, owner, push, show, ask, manage, stored } = shop
  const phone = service.newBrowser()
  const by = await hire(server, businessId, branchId, 'cashier')
  await ask('/orders', orderOf(await show(), 2))
  const [{ id }] = (await manage('GET', 'orders')).body
  for (const status of ['confirmed', 'completed']) await manage('PATCH', `orders/${id}/status`, { status })
  const [bill] = await stored('sales')
  // Whoever keeps the rest was not paid for it.
  const rupee = { local_id: 'rupee', amount: 1, reason: `Edited bill #${bill?.sale_number}` }
  // Entries that would make the bill look paid at a till: one rupee of cash under its number, and
  // its full amount among takings that are not cash. The refund is still told as one that no till
  // was paid for.
  const ordered = { ...rupee, amount: bill?.total_amount, method: bill?.payment_method }
  // The phone subscribes only now, after the order and its completion, so their notices do not get
  // into the list.
  await owner.call('POST', `${PATH}/subscribe`, phone.subscription)
  const lists = { cash_ins: [rupee], other_takings: [ordered] }
  await push([create('cash_register', { register_number: 'REG-1', ...lists })])
  await expect.poll(() => phone.messages, PATIENCE).toHaveLength(1)
  const key = create('pos_v3_payment_methods', { method_code: 'frimi', method_name: 'Cash' })
  const back = { refund_number: 'R1', amount: 300, payment_method: 'cash', sale_id: bill?.id }
  await push([create('refund', back), key, { ...key, action: 'update', data: { method_name: 'Card' } }], {
    by,
  })
  const who = by.person.username
  await expect
    .poll(
      () => phone.messages.map(({ title, body }) => `${String(title).split(' · ')[0]}: ${body}`),
      PATIENCE,
    )
    .toEqual([
      expect.stringMatching('Cash register opened: REG-1'),
      `Refund: R1 · Rs. 300 · of bill ${bill?.sale_number}, an online order that no till was paid for · cash · at the till of ${who}`,
      `New payment method: "Cash" for frimi · by ${who}`,
      `Payment method changed: Card · now "Card" for frimi · was "Cash" for frimi · by ${who}`,
    ])
})

// There are 39 suppliers ahead, so the refund is the 40th record and its receipt the 41st. If
// records are told in portions, the two can fall into different ones and must still be seen as one
// event. The 42 records give 41 messages.
test('a refund that comes in another portion than its receipt is told once', async () => {
  const { push, phone } = await shopWithPhone()
  const refund = create('refund', { refund_number: 'R1', amount: 100, payment_method: 'cash' })
  const receipt = { total_amount: -100, is_refund: true, refund_id: refund.local_id, items: [], payments: [] }
  const supplier = () => create('supplier', { supplier_name: 'Lanka Soap' })
  await push([...Array.from({ length: 39 }, supplier), refund, sale(0, 1, receipt), supplier()])
  await expect.poll(() => phone.messages, PATIENCE).toHaveLength(41)
  expect(phone.messages.filter(({ title }) => String(title).startsWith('Refund'))).toHaveLength(1)
})

// Goes through the ways in which cash leaves a drawer: entries of cash out, part payments given
// back, expenses, and takings moved to another way to pay. Each is told once with who did it and
// whose drawer it was, also when the drawer is closed or the time given is days old.
test('cash that leaves a drawer is told with who took it and whose drawer it was, and so is who opens one again', async () => {
  const { server, businessId, branchId, push, phone, stored } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'manager')
  const out = (local_id: string, amount: number, reason: string) => ({ local_id, amount, reason })
  // A part payment of 200 lies in the drawer, and its ending names no amount of its own. The
  // notice takes the 200 from the part, which it finds by the id before the ending.
  const [part, end] = [out('part', 200, 'Paid on a bill not finished here'), { local_id: 'part-ended' }]
  const drawer = create('cash_register', {
    ...{ register_number: 'REG-1', status: 'open', employee_name: 'Kamala', cash_ins: [part] },
  })
  const change = (data: object): Sent => ({ ...drawer, action: 'update', data: { ...data } })
  await push([drawer])
  const moved = [out('a', 5000, 'Bank deposit'), out('b', 40, 'Edited bill #7')]
  const reason = 'Part payment given back'
  // Of the second its drawer knows nothing yet.
  const given = [{ ...end, reason }, out('later-ended', 90, reason)]
  const paid = { category: 'Tea', amount: 80, cash_register_id: 'REG-1' }
  // The 40 for an edited bill is not told as cash out, and the 90 carries its own amount because
  // the drawer knows no such part. The expense in the same push is told as an expense and not once
  // more as cash out.
  await push([change({ cash_outs: moved, ended_parts: given }), create('expense', paid)], { by })
  // Older tills give entries no name.
  for (const amount of [300, 4000])
    await push([change({ cash_outs: [{ amount, reason: 'Change', created_at: '2026-01-02' }] })], { by })
  // Only the negative entry is told, with its sign dropped: 70 given back. The 60 that came in is
  // no loss and stays silent.
  const back = { ...out('c', -70, 'Edited bill #8'), method: 'card' }
  const takings = change({ other_takings: [back, out('d', 60, 'Edited bill #9')] })
  // Its time is only what its device says.
  await push([{ ...takings, client_timestamp: daysFromNow(-3) }], { by })
  // Closes the drawer and repeats the entries of before. They were told already, so only the
  // closing itself may bring a notice.
  await push([change({ cash_outs: moved, status: 'closed', closing_cash: 10 })], { by })
  // Waiting between the pushes fixes the order of the messages, which the list at the end compares
  // exactly.
  await expect.poll(() => JSON.stringify(phone.messages), PATIENCE).toContain('closed')
  await push([change({ other_takings: [{ ...back, local_id: 'e', amount: -80 }] })], { by })
  await expect.poll(() => JSON.stringify(phone.messages), PATIENCE).toContain('Rs. 80 · card')
  const [{ id } = {}] = await stored('cash_registers')
  const path = `/api/v1/cash-registry/${id}/recall?business_id=${businessId}&branch_id=${branchId}`
  // The string is only a short way to loop twice. Opening the drawer again is answered with 200
  // both times but told once, as the second call finds it open.
  for (const _ of 'ab') expect((await by.call('POST', path, { cash_count: 10 })).status).toBe(200)
  const { username } = by.person
  const whose = `by ${username}, drawer of Kamala`
  await expect
    .poll(() => phone.messages.slice(1).map(({ title, body }) => `${title}: ${body}`), PATIENCE)
    .toEqual([
      `Cash out · shop main branch: Rs. 5,000 · Bank deposit · REG-1 · ${whose}`,
      `Cash out · shop main branch: Rs. 200 · Part payment given back · REG-1 · ${whose}`,
      `Cash out · shop main branch: Rs. 90 · Part payment given back · REG-1 · ${whose}`,
      `Expense · shop main branch: Tea · Rs. 80 · ${whose}`,
      `Cash out · shop main branch: Rs. 300 · Change · REG-1 · ${whose}`,
      `Cash out · shop main branch: Rs. 4,000 · Change · REG-1 · ${whose}`,
      `Takings given back or moved · shop main branch: Rs. 70 · card · Edited bill #8 · REG-1 · ${whose}`,
      expect.stringMatching('Cash register closed'),
      `Takings given back or moved · shop main branch: Rs. 80 · card · Edited bill #8 · REG-1 · ${whose}`,
      `Cash register opened again: REG-1 · counted Rs. 10 · of Kamala · by ${username}`,
    ])
})

// A bill that holds nothing but the return on a token pays the money out and is a refund in all
// but name. Each row gives a way of paying and the words expected for it; the last is a split
// written as JSON, where 1 and 149 make the 150.
test.each([
  ['cash', 'Rs. 150 cash'],
  ['credit_sale', 'Rs. 150 off the debt of Asha'],
  ['{"card":1,"cash":149}', 'Rs. 150 · Rs. 1 card + Rs. 149 cash'],
])('a token that pays for no new goods is told as a refund, by %s', async (payment_method, way) => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const line = { local_id: unique('line'), product_name: 'Soap', quantity: 1, line_total: 150 }
  const bought = sale(0, 1, { items: [line] })
  const products = [{ ...line, sale_item_local_id: line.local_id }]
  const token = {
    token_id: 'EXCH-1',
    token_number: '#AB',
    amount: 150,
    local_sale_id: bought.local_id,
    products,
  }
  await push([bought, create('exchange_token', token)])
  const back = { ...line, local_id: unique('line'), line_total: -150, is_exchange_return: true }
  const items = [{ ...back, exchange_token_id: 'EXCH-1' }]
  const paidOut = {
    sale_number: '8',
    total_amount: -150,
    payment_method,
    customer_name: 'Asha',
    is_exchange: true,
  }
  // No refund flag is set and the bill is dated two days back. The token on its only line is
  // enough to tell it as a refund for that token.
  await push([sale(0, 1, { ...paidOut, payments: [], items, created_at: daysFromNow(-2) })], { by })
  await expect
    .poll(() => phone.messages.find(one => one.notification_type === 'refunds'), PATIENCE)
    .toMatchObject({
      body: `Bill 8 · ${way} · for token #AB · by ${by.person.username}`,
    })
})

// Two records are built to fail. One makes a query reject, the other holds a payment method whose
// toString is a number, so turning it into text would throw. The refund and the customer still
// have to be told, and one notice asks to tell support of what was left out.
test('nothing that one record holds keeps the others from being told', async () => {
  const { server, push, phone } = await shopWithPhone()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => log.mockRestore())
  const { query } = server.database
  vi.spyOn(server.database, 'query').mockImplementation((sql, params) =>
    params?.includes(777) ? Promise.reject(new Error('too much')) : query(sql, params),
  )
  await push([
    create('expense', { category: 'Tea', amount: 80, supplier_id: 777 }),
    create('refund', { refund_number: 'R1', amount: 5, payment_method: '{"cash":{"toString":1}}' }),
    create('customer', { customer_name: 'Asha' }),
  ])
  await expect
    .poll(() => phone.messages.map(({ body }) => body), PATIENCE)
    .toEqual([
      expect.stringContaining('R1 · Rs. 5 · cash'),
      'Asha',
      expect.stringContaining('Please tell support'),
    ])
})

// The app has no push subscription: it asks for alerts and says in shown which ones it has
// displayed. Until an alert is acknowledged that way it comes again, so a lost answer loses
// nothing.
test('the Android app fetches each alert once, also after a lost answer, and only its own', async () => {
  const { owner, server, businessId, branchId, push, phone } = await shopWithPhone()
  const admin = await hire(server, businessId, branchId, 'admin')
  const fetchAs = async (person: Caller, shown: number[] = []) =>
    (await person.call('POST', `${PATH}/app-alerts`, { device_id: 'phone-1', shown })).body.alerts
  // The first call answers with nothing and makes the phone known for the owner. Only what happens
  // later is collected for it.
  expect(await fetchAs(owner)).toEqual([])
  await owner.call('PUT', `${PATH}/preferences`, { expenses: false })
  const customer = create('customer', { customer_name: 'Asha' })
  await push([create('expense', { category: 'Tea', amount: 80 }), customer, customer])
  // The owner has turned expenses off, and the customer is in the push twice. One message on the
  // phone shows that the telling is through before the app asks.
  await expect.poll(() => phone.messages, PATIENCE).toHaveLength(1)

  const [alert, ...others] = await fetchAs(owner)
  expect(alert).toMatchObject({ body: 'Asha', notification_type: 'new_customers', url: '?page=customers' })
  expect(others).toEqual([])
  // Asks again without acknowledging, as after an answer that got lost, and gets the same alert.
  // The later call with its id then finds nothing left.
  expect(await fetchAs(owner)).toEqual([alert])
  // The next person at a shared phone.
  expect(await fetchAs(admin, [alert.id])).toEqual([])
  expect(await fetchAs(owner, [alert.id])).toEqual([])

  // Ends the alerts of the owner on this phone. The admin, who asked from the same device before,
  // goes on getting his own.
  await owner.call('DELETE', `${PATH}/app-alerts?device_id=phone-1`)
  await push([create('customer', { customer_name: 'Nimal' })])
  await expect.poll(() => fetchAs(admin), PATIENCE).toHaveLength(1)
  expect(await fetchAs(owner)).toEqual([])
})

// After one customer come 103 expenses, and 102 alerts are left. The customer is still the first
// of them, though a plain cut of the oldest would have dropped it, and one alert says that there
// were many.
test('a crowd of alerts leaves those of other kinds, and says that there were more', async () => {
  const { owner, push } = await shopWithPhone()
  const fetchAlerts = async () =>
    (await owner.call('POST', `${PATH}/app-alerts`, { device_id: 'phone-1', shown: [] })).body.alerts
  await fetchAlerts()
  await push([create('customer', { customer_name: 'Asha' })])
  await expect.poll(fetchAlerts, PATIENCE).toHaveLength(1)
  await push(Array.from({ length: 103 }, (_, n) => create('expense', { category: 'Tea', amount: n })))
  await expect.poll(fetchAlerts, PATIENCE).toHaveLength(102)
  const told = (await fetchAlerts()).map(({ title }: { title: string }) => title.split(' · ')[0])
  expect(told.slice(0, 2)).toEqual(['New customer', 'Expense'])
  expect(told).toContain('Many notifications')
})

// Before half past nine nothing goes out. The two calls after it run at the same moment, and still
// only one message comes, so the claim to send must be settled between them. One and two pieces at
// 150 make 450, or 225 on average.
test('the totals of the day go out once, from half past nine', async () => {
  const { server, push, addProduct, phone } = await shopWithPhone()
  const soap = await addProduct()
  await push([sale(soap, 1), sale(soap, 2)])
  // Builds a moment on the business day of today in Colombo, with its offset written out, so that
  // the result does not depend on the time zone of the machine.
  const at = (time: string) => new Date(`${formatBusinessDateYmd(new Date(), 'Asia/Colombo')}T${time}+05:30`)
  await sendDailyTotals(server, at('21:29'))
  expect(phone.messages).toEqual([])
  await Promise.all([sendDailyTotals(server, at('21:30')), sendDailyTotals(server, at('21:31'))])
  expect(phone.messages).toMatchObject([{ body: 'shop main branch · 2 sales · Rs. 450 · average Rs. 225' }])
})

/**
 * Fractions and negative numbers are fine: -0.5 is twelve hours ago. Tests further up use it too,
 * which works because their bodies run after the whole module has been evaluated. A table given to
 * test.each above this line could not, since it is built at once.
 */
const daysFromNow = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()

/** Not in a process of its own, whose start would take longer than the tests. */
const lookHere: typeof lookThrough = (database, span) => eveningNotices(database, ...span)

/** Something comes in on each day but a free one. */
function eveningsOf(server: Parameters<typeof sendDailyTotals>[0]) {
  // Counts the evenings that were passed. The first call uses today and each further one the next
  // day, at 21:30 in Colombo. Each test that needs evenings makes its own counter, and calls must
  // follow one another, as the count goes up before the work is done.
  let days = 0
  return async (look = lookHere, { isFree = false } = {}) => {
    const day = formatBusinessDateYmd(daysFromNow(days++), 'Asia/Colombo')
    // Raises the change counter of the shops that already have a notice of totals, so that the day
    // looks as if something had come in. With isFree this is left out, and the day passes as one
    // on which the shop was closed.
    if (!isFree)
      await server.database.query(
        'update change_counters set last_no = last_no + 1 where business_id in (select business_id from daily_total_notices)',
      )
    await sendDailyTotals(server, new Date(`${day}T21:30+05:30`), look)
  }
}

// The drawer was opened two days ago and its close, dated yesterday, arrives only after a free
// day. Until then the shop sent nothing at all, so the missing count is no ground for a notice
// that the drawer was not counted.
test('what a till could not send before a free day accuses nobody on that', async () => {
  const { server, push, phone } = await shopWithPhone()
  const passEvening = eveningsOf(server)
  await passEvening()
  const opened = { opened_at: daysFromNow(-2), created_at: daysFromNow(-2), opening_balance: 0 }
  const drawer = create('cash_register', { register_number: 'REG-1', ...opened })
  await push([drawer])
  await passEvening()
  await passEvening(lookHere, { isFree: true })
  const closed = { status: 'closed', closed_at: daysFromNow(-1), closing_cash: 0, close_postings: {} }
  await push([{ ...drawer, action: 'update', data: closed }])
  await passEvening()
  expect(phone.messages.filter(({ title }) => /Not counted/.test(String(title)))).toEqual([])
})

// Here the real lookThrough is used, which works in a process of its own, with limits on memory
// and time. Reaching a limit must give NOT_FOUND in place of an error, and the loop of the server
// must stay free in the meantime.
test('an evening that takes too much time or memory holds up nobody, and its owner hears of it', async () => {
  const { server, businessId, push, phone } = await shopWithPhone()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => log.mockRestore())
  const passEvening = eveningsOf(server)
  // Wraps lookThrough with the given limits, for this shop alone; others get an empty result. The
  // share of time in which the event loop was busy is measured around the call, and the bound of
  // 0.8 would break if the work were done in this process.
  const within =
    (limits?: Parameters<typeof lookThrough>[2]): typeof lookThrough =>
    async (database, span) => {
      // The shops of other tests have their evening, too.
      if (span[0] !== businessId) return []
      const before = performance.eventLoopUtilization()
      const notices = await lookThrough(database, span, limits)
      // The start of a process is work, too, on a busy machine more than half of this time.
      expect(performance.eventLoopUtilization(before).utilization).toBeLessThan(0.8)
      return notices
    }
  await passEvening()
  await push([
    create('cash_register', { register_number: 'REG-1', opened_at: daysFromNow(0) }),
    sale(0, 1, { sale_number: 'nowhere', cash_register_id: 'REG-2' }),
  ])
  await passEvening()
  await push([create('refund', { refund_number: '1' })])
  await passEvening(within())
  // Writes 300,000 empty items into the stored refund directly, past any check of a push. With
  // only 32 MB allowed on the next evening, reading it has to fail.
  await server.database.query('update refunds set data = $2 where business_id = $1', [
    businessId,
    JSON.stringify({ items: Array(300_000).fill({}) }),
  ])
  await passEvening(within({ mostMb: 32 }))
  // The notices of the evening are those without a type. The first comes from the evening with the
  // usual limits, the second from the one that ran out of memory.
  const told = phone.messages.filter(({ notification_type }) => !notification_type)
  expect(told).toMatchObject([{ body: expect.stringContaining('Bill nowhere') }, NOT_FOUND])
  // One millisecond is too short even to start a process, so this shows the limit on time by
  // itself.
  expect(await lookThrough(server.database, [businessId, 0, 1e9], { mostMs: 1 })).toEqual([NOT_FOUND])
})

// The look for one shop hangs until the test releases it. The other shop must get its second
// message meanwhile, which shows that the evenings of the shops do not run strictly one behind the
// other.
test('an evening that takes long holds up no other', async () => {
  const [slow, other] = [await shopWithPhone(), await shopWithPhone()]
  const passEvening = eveningsOf(other.server)
  await passEvening()
  let end = (_found: []) => {}
  const found = new Promise<[]>(resolve => {
    end = resolve
  })
  // Not awaited here, as it can only end once the slow shop has been released at the bottom.
  const passed = passEvening(async (_database, [businessId]) => (businessId === slow.businessId ? found : []))
  await expect.poll(() => other.phone.messages, PATIENCE).toHaveLength(2)
  end([])
  await passed
})

// Bills, payments and ledger entries that point to no existing drawer or account are told a day
// after they came, in one line for each sender. The sum is 10,000 + 500.50 + 200 + 100 + 20 + 7 +
// 6 + 3 = 10,836.50, largest first.
test('money that lies in no drawer or account a day after it came is told once, with who has sent it', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const passEvening = eveningsOf(server)
  const bill = (sale_number: string, total_amount: number, fields = {}) =>
    sale(0, 1, { sale_number, total_amount, payment_method: 'cash', ...fields })
  const payment = (customer_name: string, amount: number, fields = {}) =>
    create('customer_payment', { customer_name, amount, payment_method: 'Cash', ...fields })
  // An entry of income into an account that does not exist. Completed counts in either spelling,
  // while the one that is still pending brought no money and is left out.
  const entry = (customer_name: string, fields: object) =>
    create('transaction', {
      ...{ type: 'Income', date: '2026-01-02', payment_method: 'Cash', to_account_local_id: 'nobody' },
      ...{ customer_name, customer_local_id: customer_name, ...fields },
    })
  const drawer = (register_number: string) =>
    create('cash_register', { register_number, opened_at: daysFromNow(0) })
  await passEvening()
  // The shop has no drawer yet, so money cannot be expected to lie in one. These evenings must say
  // nothing of it.
  await push([bill('before any drawer', 1)], { by: cashier })
  for (const _ of [1, 2]) await passEvening()

  // A real order is needed so that the bill whose local id carries its number looks like one made
  // for that order. The rest of that id is invented, and the bill is told like the others.
  const [order] = await server.database.query<{ id: number }>(
    `insert into shop_orders (business_id, order_number, order_source, agreed) values ($1, 1, 'web', '{}') returning id`,
    [businessId],
  )
  await push([drawer('REG-1')])
  const old = { created_at: daysFromNow(-2) }
  // Two of these are not to be told: the bill in REG-1, which exists, and the one in REG-2, whose
  // drawer arrives one evening later. Such a delay is what the day of grace is for.
  await push(
    [
      bill('nowhere', 10_000, { cash_register_id: 'REG-NOBODY' }),
      bill('undated', 500.5, old),
      { ...bill('ordered', 7), local_id: `shop-order-${order?.id}-made-up` },
      bill('by card', 3, { ...old, payment_method: 'card' }),
      bill('in its drawer', 30, { cash_register_id: 'REG-1' }),
      bill('of another till', 40, { cash_register_id: 'REG-2' }),
      payment('Asha', 20, { cash_register_id: 'REG-9' }),
      payment('Ravi', 6),
      entry('Kamal', { amount: 100, status: 'Completed' }),
      entry('Saman', { amount: 200, status: 'completed' }),
      entry('Piyal', { amount: 400, status: 'Pending' }),
    ],
    { by: cashier },
  )
  // Neither of these two pushes by the owner may show up: a bill given back after a loss, and a
  // payment that he sent himself.
  await push([bill('given back', 90, { created_at: '2020-01-01T04:00:00.000Z', is_recovered: true })])
  await push([payment('Nimal', 50)])
  await passEvening()
  await push([drawer('REG-2')])
  for (const _ of [1, 2, 3]) await passEvening()
  const told = phone.messages.filter(({ title }) => title === 'Money in no drawer · shop main branch')
  const bills =
    'Bill nowhere, Bill undated, Payment of Saman, Payment of Kamal, Payment of Asha, Bill ordered, Payment of Ravi, Bill by card'
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 10,836.50 · sent by ${cashier.person.username} · ${bills}`,
  ])
})

// Cash that belongs to a closed drawer is told if its count cannot have held it, because the count
// came earlier or is too low. The sales are pushed only after the drawers are closed, as from a
// till that was offline.
test('cash that no count has held is told once, and what an offline till sold before a count that held it is not', async () => {
  const { server, businessId, branchId, owner, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const passEvening = eveningsOf(server)
  // Empties the phone, lets two evenings pass and gives back only the notices on money in no
  // count. Two are needed because things are told a day after they came.
  const toldOf = async () => {
    phone.messages.length = 0
    for (const _ of [1, 2]) await passEvening()
    return phone.messages
      .filter(({ title }) => String(title).startsWith('Money in'))
      .map(({ title, body }) => `${title}: ${body}`)
  }
  const sell = (sale_number: string, total_amount: number, cash_register_id: string, days: number) =>
    sale(0, 1, {
      ...{ sale_number, total_amount, cash_register_id },
      ...{ payment_method: 'cash', created_at: daysFromNow(days) },
    })
  const open = (register_number: string, days: number) =>
    push([
      {
        ...create('cash_register', { register_number, opened_at: daysFromNow(days), opening_balance: 100 }),
        local_id: register_number,
      },
    ])
  // What is in known stands for what the till itself expected when it closed. It is compared with
  // the sales that arrive later, so that a count can show that it already held them.
  const close = (local_id: string, days: number, closing_cash: number, known = {}) => {
    const data = { status: 'closed', closed_at: daysFromNow(days), closing_cash, ...known }
    return push([{ entity: 'cash_register', action: 'update', local_id, data }])
  }
  await passEvening()
  for (const number of ['REG-OLD', 'REG-OLDER']) {
    await open(number, -60)
    await close(number, -59.5, 100)
  }
  for (const number of ['REG-EARLY', 'REG-SHARED', 'REG-AWAY']) await open(number, -0.5)
  const known = { expected_balance: 100, total_sales_count: 0 }
  await close('REG-SHARED', -0.2, 5080, known)
  await close('REG-AWAY', -0.2, 100, known)
  // REG-SHARED was counted at 5,080 against an opening of 100, so the sale of 5,000 lies in it and
  // 20 are missing; that is not told. REG-AWAY was counted before its sale. REG-OLDER held only
  // its opening 100, so the 700 sold while it was open were not in it.
  await push(
    [
      sell('now', 10_000, 'REG-OLD', 0),
      sell('then', 700, 'REG-OLDER', -59.8),
      sell('early', 50, 'REG-EARLY', -0.3),
      // 20 are missing.
      sell('held', 5000, 'REG-SHARED', -0.3),
      sell('sold on', 40, 'REG-AWAY', -0.1),
    ],
    { by },
  )
  // The two names differ on purpose: the cashier sent the bills, while the drawers were closed by
  // the owner, who makes the pushes without a sender.
  const line = (sum: string, number: string, bill: string) =>
    `Money in no count · shop main branch: Rs. ${sum} · ${number} · sent by ${by.person.username}, closed by ${owner.person.username} · Bill ${bill}`
  expect(await toldOf()).toEqual([
    line('10,000', 'REG-OLD', 'now'),
    line('700', 'REG-OLDER', 'then'),
    line('40', 'REG-AWAY', 'sold on'),
  ])
  // REG-EARLY was still open, which is why its 50 were not told before. It is now closed at a time
  // that lies ahead of the sale, so they lie in no count. The evenings after this bring nothing
  // new.
  await close('REG-EARLY', -0.49, 100)
  await push([sell('again', 5, 'REG-OLD', 0)], { by })
  expect(await toldOf()).toEqual([line('5', 'REG-OLD', 'again'), line('50', 'REG-EARLY', 'early')])
  expect(await toldOf()).toEqual([])
})

// The drawer is counted as right with 800 in it, and afterwards entries arrive by which cash had
// left it before or after. Told are 85,000, 300, 300, 70 and 20, together 85,690. A part that
// another drawer took in and one that became part of a bill are left out.
test('cash that leaves a closed drawer is told, unless it lies in another one or is part of a bill', async () => {
  const { server, businessId, branchId, push, phone, stored } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const passEvening = eveningsOf(server)
  await passEvening()
  // Fields such as sent_by and late_no are sent along as if the device knew them, and the notice
  // still names the account that pushed. More is spread last, so the id can be replaced.
  const out = (amount: number, reason: string, days: number, more = {}) => ({
    ...{
      local_id: `${reason} out`,
      amount,
      reason,
      created_at: daysFromNow(days),
      sent_by: 1,
      late_no: 1,
      ...more,
    },
  })
  const part = (local_id: string, amount: number) =>
    out(amount, 'Paid on a bill not finished here', -0.4, { local_id })
  // Names the part by its id and claims 500 each time. For the part of 300 the notice says 300, so
  // the amount comes from the part and not from its ending.
  const ended = (part: string, reason: string) => out(500, reason, -0.3, { local_id: `${part}-ended` })
  const drawer = {
    ...create('cash_register', {
      register_number: 'REG-1',
      opened_at: daysFromNow(-0.5),
      opening_balance: 0,
    }),
    local_id: 'REG-1',
  }
  const change = (data: object): Sent => ({ ...drawer, action: 'update', data: { ...data } })
  const cash_ins = [part('sold', 500), part('pocketed', 300)]
  await push([drawer, change({ cash_ins, cash_outs: [out(0, 'in time', -0.4)] })])
  // 500 and 300 were paid in and 800 counted. The difference of 0 is checked, as only a count that
  // was right gives the later entries their meaning.
  await push([change({ status: 'closed', closed_at: daysFromNow(-0.1), closing_cash: 800 })])
  expect(await stored('cash_registers')).toMatchObject([{ difference: 0 }])
  const paid = { cash_register_id: 'REG-1', payment_method: 'cash', items: [{ item_code: 'CHARGE' }] }
  // Bill 2 of 500 matches the part that was sold, so that ending is covered. The part in REG-2
  // covers the other ending. Bill 1 of 85,000 does not excuse the 85,000 taken to the bank, which
  // the count should have lacked.
  await push(
    [
      sale(0, 1, { sale_number: '1', total_amount: 85_000, ...paid, created_at: daysFromNow(-0.2) }),
      sale(0, 1, { sale_number: '2', total_amount: 500, ...paid, created_at: daysFromNow(-0.3) }),
      create('cash_register', {
        ...{ register_number: 'REG-2', opened_at: daysFromNow(-0.5), cash_ins: [part('elsewhere', 500)] },
        ...{ status: 'closed', closed_at: daysFromNow(0), closing_cash: 500 },
      }),
      change({
        cash_outs: [
          out(85_000, 'Bank', -0.2),
          out(20, 'Tea', 0),
          // It was put in before the count, which has lacked it.
          out(300, 'Change', 0, { local_id: 'pocketed' }),
          out(70, 'Edited bill #1', 0),
          ended('elsewhere', 'Part payment taken at another drawer'),
        ],
        ended_parts: [
          ended('sold', 'Sold'),
          { ...ended('pocketed', 'Sold'), created_at: daysFromNow(-0.25) },
        ],
      }),
    ],
    { by },
  )
  for (const _ of [1, 2, 3]) await passEvening()
  const told = phone.messages.filter(
    ({ title }) => title === 'Cash out told after a close · shop main branch',
  )
  const all = [`"Bank"`, `"Change"`, `"Sold"`, `"Edited bill #1"`, `"Tea"`]
  // The reasons are in the order in which the notice lists them, by falling sum.
  const sums = ['85,000', '300', '300', '70', '20'].map((sum, n) => `Drawer REG-1 Rs. ${sum} for ${all[n]}`)
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 85,690 · sent by ${by.person.username} · ${sums.join(', ')}`,
  ])
})

// First the count: whatever a device says a bill was before, the drawer expects 1,000 - 2,000 +
// 4,000 + 100 + 100 + 100 + 300 = 3,600 and gets it. Then edits arrive after the close, and only
// the money that no drawer has is told.
test('what a device says of the past of a bill takes no money out of a count, and what an edit brings after it is told', async () => {
  const { server, businessId, branchId, push, phone, stored } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const passEvening = eveningsOf(server)
  const edited_at = daysFromNow(0)
  // Claims that the record was a card payment of nothing before and was edited just now. If that
  // were believed, its money would not be expected in the drawer.
  const was = { original_bill_data: { total_amount: 0, payment_method: 'card', edited_at } }
  const taken = { cash_register_id: 'REG-1', payment_method: 'cash', created_at: daysFromNow(-0.2) }
  const sell = (sale_number: string, total_amount: number, fields = {}) =>
    sale(0, 1, { sale_number, total_amount, ...taken, items: [{ item_code: 'CHARGE' }], ...fields })
  const [raised, paidElsewhere] = [sell('raised', 100), sell('paid elsewhere', 100)]
  // Money handed back for an earlier bill. The update that turns it into plus 2,000 must not go
  // through, neither for the drawer nor in the stored sale, which is checked below.
  const returned = sell('returned', -2000, { refund_original_sale_number: '7' })
  const early = sell('edited before', 100, { cashier_id: 8 })
  const backdated = sell('backdated', 100)
  const before = daysFromNow(-0.15)
  const drawer = { ...create('cash_register', { register_number: 'REG-1', opened_at: daysFromNow(-0.5) }) }
  await passEvening()
  await push([drawer])
  await push(
    [
      sell('forged', 1000, was),
      returned,
      { ...returned, action: 'update', data: { total_amount: 2000 } },
      create('customer_payment', {
        amount: 4000,
        customer_name: 'Asha',
        ...taken,
        payment_method: 'Cash',
        ...was,
      }),
      raised,
      paidElsewhere,
      backdated,
      early,
      {
        ...{ ...early, action: 'update', client_timestamp: before },
        data: { total_amount: 300, original_bill_data: { edited_at: before } },
      },
    ],
    { by },
  )
  const closing = { status: 'closed', closed_at: daysFromNow(-0.1), closing_cash: 3600 }
  await push([{ ...drawer, action: 'update', data: closing }], { by })
  expect(await stored('cash_registers')).toMatchObject([{ expected_balance: 3600, difference: 0 }])

  // For reports as for the drawer.
  expect(await stored('sales')).toContainEqual(
    expect.objectContaining({ sale_number: 'returned', total_amount: -2000 }),
  )

  // The entry of 800 in REG-2 says where the rise of the second bill went, so that one is not
  // told. For the first bill the same sum stands among takings that are not cash, and so does not
  // cover it.
  const entry = { reason: 'Edited bill #paid elsewhere', amount: 800, created_at: edited_at }
  await push(
    [
      ...[raised, paidElsewhere].map(bill => ({
        ...bill,
        action: 'update' as const,
        data: { total_amount: 900 },
      })),
      create('cash_register', {
        ...{ register_number: 'REG-2', opened_at: daysFromNow(0), cash_ins: [entry] },
        // No count expects these.
        other_takings: [{ ...entry, reason: 'Edited bill #raised' }],
      }),
      { ...drawer, action: 'update', data: { cash_outs: [entry] } },
      { ...early, action: 'update', data: { cashier_id: 9 } },
      // Its drawer lacks that now, though its close has said that nothing is missing.
      {
        ...{ ...backdated, action: 'update', client_timestamp: before },
        data: { total_amount: 1700, original_bill_data: { edited_at: before } },
      },
    ],
    { by },
  )
  // Told are the bill raised from 100 to 900 and the one raised from 100 to 1,700, 800 and 1,600,
  // which makes 2,400. The second claims a time before the close but was sent after it.
  for (const _ of [1, 2, 3]) await passEvening()
  const told = phone.messages.filter(({ title }) => title === 'Money in no count · shop main branch')
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 2,400 · REG-1 · changed after it by ${by.person.username} · Bill backdated, Bill raised`,
  ])
})

// An expense lowers what a drawer should hold. If it is raised before the count and lowered
// afterwards, the difference in cash is gone and yet the count looks right. Whether that is so can
// be seen from what was counted.
test('an expense that was raised for the count and lowered after it is told, a mistyped one is not', async () => {
  const { owner, server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const passEvening = eveningsOf(server)
  const change = (entity: string, local_id: string, data: Record<string, unknown>) =>
    push([{ entity, action: 'update', local_id, data }], { by })
  await passEvening()
  // Both drawers open with 100,000 and both expenses go 50, 7,000, 700. REG-1 was counted at
  // 93,000, which fits 7,000, so 6,300 are missing once it becomes 700. REG-2 was counted at
  // 99,300, which fits 700 from the start, so the 7,000 was only a slip.
  for (const [number, closing_cash] of Object.entries({ 'REG-1': 93_000, 'REG-2': 99_300 })) {
    const drawer = { register_number: number, opened_at: daysFromNow(-0.5), opening_balance: 100_000 }
    const tea = { cash_register_id: number, payment_method: 'cash', description: 'tea', amount: 50 }
    await push([
      { ...create('cash_register', drawer), local_id: number },
      { ...create('expense', tea), local_id: `tea ${number}` },
    ])
    await change('expense', `tea ${number}`, { amount: 7000 })
    await change('cash_register', number, { status: 'closed', closed_at: daysFromNow(0), closing_cash })
    await change('expense', `tea ${number}`, { amount: 700 })
  }
  // Changed after a close that was right, though the last change says that it was before.
  for (const number of ['REG-3', 'REG-4']) {
    const tea = { cash_register_id: number, payment_method: 'cash', amount: 7000, description: 'more tea' }
    const expense = { ...create('expense', tea), local_id: `tea ${number}` }
    const drawer = { register_number: number, opened_at: daysFromNow(-0.5), opening_balance: 10_000 }
    await push([{ ...create('cash_register', drawer), local_id: number }, expense], { by })
    await change('cash_register', number, { status: 'closed', closed_at: daysFromNow(0), closing_cash: 3000 })
    if (number === 'REG-4') await change('expense', expense.local_id, { amount: 700 })
    // In REG-3 the expense is deleted, which frees all 7,000. In REG-4 it goes to 700 and then to
    // 699, and what is told is 7,000 - 699 = 6,301. The last change comes from the owner, who is
    // therefore named beside the one who closed.
    const last =
      number === 'REG-4'
        ? { action: 'update' as const, data: { amount: 699 } }
        : { action: 'delete' as const }
    await push([{ ...expense, client_timestamp: daysFromNow(-0.1), ...last }])
  }
  for (const _ of [1, 2]) await passEvening()
  const told = phone.messages.filter(({ title }) => title === 'Money in no count · shop main branch')
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 6,300 · REG-1 · changed after it by ${by.person.username} · Expense tea`,
    `Rs. 7,000 · REG-3 · changed after it by ${owner.person.username}, closed by ${by.person.username} · Expense more tea`,
    `Rs. 6,301 · REG-4 · changed after it by ${owner.person.username}, closed by ${by.person.username} · Expense more tea`,
  ])
})

// Collects what would slip past the usual lists: records dated long ago, credit without a debtor,
// and ways to pay that no drawer expects. Senders get a line each, and the sum counts each record
// with what is at stake.
test('what no list of these days shows, and credit that nobody owes a day later, is told once', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const passEvening = eveningsOf(server)
  const longAgo = '2020-01-01T04:00:00.000Z'
  const customer = create('customer', { customer_name: 'Asha' })
  const sell = (sale_number: string, total_amount: number, payment_method: unknown, fields = {}) =>
    sale(0, 1, { sale_number, total_amount, payment_method, items: [], ...fields })
  // The amount owed can differ from the total. The bill of 800 that books only 0.01 on Asha is
  // told for the missing 799.99.
  const owed = (sale_number: string, total_amount: number, debtor: object, amount = total_amount) =>
    sell(sale_number, total_amount, 'credit_sale', {
      payments: [{ method: 'credit_sale', amount }],
      ...debtor,
    })
  await passEvening()
  // What a shop has had stays known.
  const special = { method_code: 'credit', method_name: 'Special' }
  await push([
    create('pos_v3_payment_methods', special),
    create('pos_v3_payment_methods', { method_code: 'lanka_qr', method_name: 'QR' }),
  ])
  // The first sum is 20,000 + 10,000 + 799.99 + 400 + 200 + 64 + 32 + 16 + 3 = 31,514.99, where
  // the bill called late counts with its discount of 5,000. The one called new is as old but lies
  // in a drawer that exists, and the split uses a method the shop has set up.
  await push(
    [
      create('cash_register', { register_number: 'REG-OLD', opened_at: longAgo }),
      create('cash_register', { register_number: 'REG-NEW', opened_at: daysFromNow(0) }),
      create('expense', { amount: 3, expense_date: '2020-01-01', description: 'tea' }),
      create('expense', { amount: 5, expense_date: daysFromNow(0).slice(0, 10) }),
      sell('old', 10_000, 'card', { created_at: longAgo }),
      sell('new', 1, 'card', { created_at: daysFromNow(-6), cash_register_id: 'REG-NEW' }),
      sell('late', 15_000, 'card', { created_at: daysFromNow(-6), discount_amount: 5000 }),
      owed('of a stranger', 200, { customer_id: 999_999 }),
      owed('of nobody', 400, { customer_local_id: 'nobody' }),
      owed('hardly owed', 800, { customer_local_id: customer.local_id }, 0.01),
      owed('of Asha', 2, { customer_local_id: customer.local_id }),
      sell('odd', 16, 'cash+cash'),
      sell('special', 32, 'credit'),
      sell('given', 64, 'gift_voucher'),
      sell('split', 128, { cash: 100, lanka_qr: 28 }),
      owed('of her number', 4, { customer_phone: '0771234567' }),
      sell('back', -5, { cash: 2, credit_sale: 3 }, { customer_local_id: customer.local_id }),
    ],
    { by },
  )
  const colleague = await hire(server, businessId, branchId, 'cashier')
  // Ways as a till or a ledger may write them, the last one missing altogether. Amounts are powers
  // of two, so the sum shows which were told: 192 is 64 + 128, the two that no drawer expects.
  const ways = [
    'Cash',
    'Check',
    'Bank Transfer',
    'Credit Card',
    'Mobile Payment',
    'Other',
    'thanks',
    undefined,
  ]
  await push(
    ways.map((payment_method, n) =>
      create('customer_payment', {
        ...{ amount: 2 ** n, payment_method, customer_name: `P${n}`, cash_register_id: 'REG-NEW' },
      }),
    ),
    { by: colleague },
  )
  await push([sell('given back', 8, 'card', { created_at: longAgo, is_recovered: true })])
  await passEvening()
  // The customers arrive after one evening. That turns two bills into sound ones in time, the one
  // of 2 for Asha and the one of 4 that carries only a phone number.
  await push([customer, create('customer', { customer_name: 'Ravi', phone: '0771234567' })])
  for (const _ of [1, 2, 3]) await passEvening()
  const told = phone.messages.filter(({ title }) => title === 'Please check · shop main branch')
  const nobodys = 'on credit that nobody owes'
  const sixDaysAgo = formatNumericDate(daysFromNow(-6), 'Asia/Colombo')
  const no = (method: string) => `"${method}", which no drawer expects`
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 31,514.99 · sent by ${by.person.username} · Bill late dated ${sixDaysAgo}, Bill old dated 01.01.2020, Bill hardly owed ${nobodys}, Bill of nobody ${nobodys}, Bill of a stranger ${nobodys}, Bill given paid by ${no('gift voucher')}, Bill special paid by ${no('credit')}, Bill odd paid by ${no('cash+cash')}, Expense tea dated 01.01.2020, Drawer REG-OLD dated 01.01.2020`,
    `Rs. 192 · sent by ${colleague.person.username} · Payment of P7 paid by ${no('no method')}, Payment of P6 paid by ${no('thanks')}`,
  ])
})

// Compares what a bill asks with what its goods are worth by the shop's own prices, after returns
// on valid tokens. Discounts small enough, prices the shop had before and goods put on sale by the
// shop do not count against a bill.
test('bills that ask less than their goods came to, or had cost, are told once', async () => {
  const { owner, server, businessId, branchId, push, addProduct, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const colleague = await hire(server, businessId, branchId, 'cashier')
  const passEvening = eveningsOf(server)
  const fan = { product_name: 'Fan', quantity: 1, unit_price: 7500, line_total: 7500, is_refund: false }
  const costly = { cost_price: 6000, selling_price: 7500 }
  const asOwner = { is_recovered: true, original_bill_data: { edited_by: owner.person.id } }
  const product_id = await addProduct(costly)
  const given = { ...fan, unit_price: 90, line_total: 90 }
  // Raised from 7,000 to 7,500 before the sales, so that a bill at 7,000 can be seen as one at the
  // former price, which is not told.
  const raised = await addProduct({ ...costly, selling_price: 7000 })
  await push([{ entity: 'product', action: 'update', entity_id: raised, data: { selling_price: 7500 } }])
  // Takes 7,000 off a bill against the given token. Whether that holds depends on the token: it
  // must exist, belong to a sale with these goods, and not have been used before.
  const back = (exchange_token_id: string) => ({ ...fan, quantity: -1, line_total: -7000, exchange_token_id })
  const sell = (sale_number: string, total_amount: unknown, fields = {}) =>
    sale(0, 1, { sale_number, total_amount, payment_method: 'cash', items: [fan], ...fields })
  await passEvening()
  const returned = { ...fan, local_id: unique('line'), quantity: 3, unit_price: 7000, line_total: 21_000 }
  const products = [{ sale_item_local_id: returned.local_id, quantity: 1, line_total: 7000 }]
  const bought = sell('bought', 21_000, { items: [returned] })
  const token = (n: number, fields = {}) =>
    create('exchange_token', { token_id: `EXCH-${n}`, amount: 7000, ...fields })
  const local_sale_id = bought.local_id
  await push([
    bought,
    token(1, { local_sale_id, products }),
    token(3, { local_sale_id, products }),
    token(4, { products }),
    token(5, { local_sale_id, products }),
  ])
  // What is told here adds up to 54,820. The bill called twice has two fans and two returns on the
  // same token: one return counts, so goods of 8,000 stand against 1,000. The total of the bill
  // called odd is text with a comma and is read as 0. What the gift says of its own shelf price
  // and profit changes nothing.
  await push(
    [
      sell('whole', 7500),
      sell('taxed', 7600, { tax_amount: 100 }),
      sell('reduced', 7000, { discount_amount: 500 }),
      sell('exchanged', 500, { items: [fan, back('EXCH-1')] }),
      sell('twice', 1000, { items: [fan, fan, back('EXCH-3'), back('EXCH-3')] }),
      sell('sold off', 90, {
        items: [{ ...given, product_id: await addProduct({ ...costly, selling_price: 90 }) }],
      }),
      sell('at the old price', 7000, {
        items: [{ ...fan, product_id: raised, unit_price: 7000, line_total: 7000 }],
      }),
      sell('for half', 3800, { items: [{ ...fan, product_id, unit_price: 3800, line_total: 3800 }] }),
      sell('gift', 90, {
        items: [{ ...given, product_id, shelf_price: 80, quantity: `${'0'.repeat(100)}1` }],
        gross_profit: 20,
      }),
      sell('no cost', 90, {
        items: [{ ...given, product_id: await addProduct({ ...costly, cost_price: 0 }) }],
      }),
      sell('cheap', 100, { discount_amount: 7400, is_refund: true, ...asOwner }),
      sell('odd', '7,500', { items: [{ ...fan, line_total: undefined }] }),
      sell('no token', 500, { items: [fan, back('EXCH-2')] }),
      sell('unsaid', 100, { items: [{ ...fan, discount_amount: 7400, line_total: 100 }] }),
    ],
    { by },
  )
  // Of the colleague's bills, the one paid out should have asked 500 for a fan at 7,500 less
  // 7,000, but gives out 7,000, so 7,500 are too much. A token that was used before is told with
  // the bill and the person that used it first.
  await push(
    [
      sell('spent token', 500, { items: [fan, back('EXCH-1')] }),
      sell('made-up token', 500, { items: [fan, back('EXCH-4')] }),
      sell('below nothing', 0, { items: [{ ...fan, line_total: -1 }] }),
      sell('refunded', 0, { status: 'refunded' }),
      sell('paid out', -7000, { items: [fan, back('EXCH-5')] }),
    ],
    { by: colleague },
  )
  for (const _ of [1, 2, 3]) await passEvening()
  const told = phone.messages.filter(({ title }) => title === 'Please check · shop main branch')
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 54,820 · sent by ${by.person.username} · Bill odd with goods of Rs. 7,500 for Rs. 0, Bill gift with goods of Rs. 7,500 for Rs. 90, Bill no cost with goods of Rs. 7,500 for Rs. 90, Bill cheap with goods of Rs. 7,500 for Rs. 100, Bill unsaid with goods of Rs. 7,500 for Rs. 100, Bill twice with goods of Rs. 8,000 for Rs. 1,000, Bill no token with goods of Rs. 7,500 for Rs. 500, Bill for half with goods of Rs. 7,500 for Rs. 3,800`,
    `Rs. 36,500 · sent by ${colleague.person.username} · Bill below nothing with goods of Rs. 7,500 for Rs. 0, Bill refunded with goods of Rs. 7,500 for Rs. 0, Bill paid out which pays out Rs. 7,500 too much, Bill spent token with goods of Rs. 7,500 for Rs. 500 (token used before on bill exchanged by ${by.person.username}), Bill made-up token with goods of Rs. 7,500 for Rs. 500`,
  ])
})

// Edits exchange goods for dearer ones without asking for more. New goods count at the price of
// the shop, but goods that the bill held at a price keep it, so that soap at 150 stays right
// though it costs 900 by now.
test('goods that an edit brings onto a bill count at the price of the shop, or at that of the bill', async () => {
  const { owner, server, businessId, branchId, push, addProduct, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const passEvening = eveningsOf(server)
  const [soap, television] = [
    await addProduct({ selling_price: 150 }),
    await addProduct({ selling_price: 85_000 }),
  ]
  const line = (product_id: number, unit_price: number) => ({
    local_id: unique('line'),
    product_id,
    quantity: 1,
    unit_price,
    line_total: unit_price,
  })
  const [ofSoap, ofTelevision, marked] = [line(soap, 150), line(television, 85_000), line(television, 150)]
  // The index 3 - n picks a special line for the last two bills only: the fourth gets the
  // television marked as a refund with hardly any quantity, the third a plain one. For the first
  // two it finds nothing, and they get a soap with an id of its own.
  const bills = ['same', 'more', 'less', 'marked'].map((sale_number, n) =>
    sale(0, 1, {
      sale_number,
      items: [
        [{ ...marked, is_refund: true, quantity: 1e-7 }, ofTelevision][3 - n] ?? {
          ...ofSoap,
          local_id: unique('line'),
        },
      ],
    }),
  )
  const edit = (n: number, total_amount: number, items: object[]) =>
    ({
      entity: 'sales',
      action: 'update',
      local_id: bills[n]?.local_id,
      data: { total_amount, items, is_recovered: true },
    }) as const
  const [order] = await server.database.query<{ id: number }>(
    `insert into shop_orders (business_id, order_number, order_source, agreed) values ($1, 1, 'web', '{}') returning id`,
    [businessId],
  )
  // The second bill takes the form of one made for an online order, and the order lists it further
  // down by its server id. Being tied to an order must not keep its edit from being looked at.
  Object.assign(bills[1] ?? {}, { local_id: `shop-order-${order?.id}-1` })
  await passEvening()
  const { new_ids } = await push(
    bills.map(bill => ({
      ...bill,
      data: { ...bill.data, ...(bill === bills[2] && { total_amount: 85_000 }) },
    })),
  )
  await server.database.query(
    `update shop_orders set bills = jsonb_build_array(jsonb_build_object('id', $2::bigint)) where id = $1`,
    [order?.id, new_ids[String(bills[1]?.local_id)]],
  )
  for (const _ of [1, 2]) await passEvening()
  await push([{ entity: 'product', action: 'update', entity_id: soap, data: { selling_price: 900 } }])
  // The differences are 85,150 - 250, 85,000 - 100 and 85,000 - 150, together 254,650. The first
  // bill asks 300 for two soaps and is right. The line goes to the sender of the bills, with the
  // editor named behind each bill.
  await push(
    [
      edit(0, 300, [line(soap, 150), line(soap, 150)]),
      edit(1, 250, [line(soap, 150), line(television, 100)]),
      edit(2, 100, [{ ...ofTelevision, unit_price: 100, line_total: 100 }]),
      edit(3, 150, [marked]),
    ],
    { by },
  )
  // Whoever touches his bill anew each day hides nothing.
  for (const notes of ['a', 'b', 'c']) {
    await passEvening()
    await push(
      bills.map(({ local_id }) => ({ entity: 'sales', action: 'update', local_id, data: { notes } })),
      { by },
    )
  }
  const told = phone.messages.filter(({ title }) => title === 'Please check · shop main branch')
  const edited = `(edited by ${by.person.username})`
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 254,650 · sent by ${owner.person.username} · Bill more with goods of Rs. 85,150 for Rs. 250 ${edited}, Bill less with goods of Rs. 85,000 for Rs. 100 ${edited}, Bill marked with goods of Rs. 85,000 for Rs. 150 ${edited}`,
  ])
})

// Staff lower a price, sell to themselves or a friend at it, and raise it again. The worth is the
// drop times the two pieces of each sale. Told is whoever made the drop, and a drop that is still
// in force only where it is very large or goes below cost.
test('goods that were sold while staff had lowered their price are told once it is raised again, or at once where it is very low', async () => {
  const { server, businessId, branchId, push, phone, addProduct } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'manager')
  const add = (product_name: string) => addProduct({ product_name, selling_price: 10_000 })
  const [tv, fan, rice, radio] = [await add('TV'), await add('Fan'), await add('Rice'), await add('Radio')]
  const [iron, oil, drone] = [await add('Iron'), await add('Oil'), await add('Drone')]
  // These products are two days old, so their price counts as one the shop really had. The ones
  // before them were entered just now.
  const addOld = (product_name: string, cost_price = 0) =>
    addProduct({ product_name, cost_price, selling_price: 10_000, created_at: daysFromNow(-2) })
  const [camera, lamp, mobile] = [await addOld('Camera'), await addOld('Lamp', 8000), await addOld('Mobile')]
  const [sugar, shirt, cup] = [await addOld('Sugar'), await addOld('Shirt'), await addOld('Cup')]
  const [ring, clock, bowl] = [await addOld('Ring'), await addOld('Clock'), await addOld('Bowl')]
  const [pan, tent, boat] = [await addOld('Pan'), await addOld('Tent'), await addOld('Boat')]
  const [saw, kite, sofa, grill] = [
    await addOld('Saw'),
    await addOld('Kite'),
    await addOld('Sofa'),
    await addOld('Grill'),
  ]
  const colleague = await hire(server, businessId, branchId, 'manager')
  const price = (entity_id: number, selling_price: number): Sent => ({
    ...{ entity: 'product', action: 'update', entity_id, data: { selling_price } },
  })
  // Two pieces at the given price, paid by card. The factor of two is in each of the sums below:
  // the camera counts (10,000 - 100) × 2 = 19,800.
  const sell = (product_id: number, unit_price: number) => {
    const items = [{ product_id, quantity: 2, unit_price, line_total: unit_price * 2 }]
    return sale(product_id, 2, { total_amount: unit_price * 2, payment_method: 'card', payments: [], items })
  }
  const passEvening = eveningsOf(server)
  await passEvening()
  // Three drops of different size. The television is raised again the next moment, the fan only
  // later by the owner, and the rice falls by a tenth, which is too little to be told.
  await push([price(tv, 1), price(fan, 4000), price(rice, 9000), sell(tv, 1), sell(fan, 4000)], { by })
  // Pushed without a sender and so by the owner. Though the radio goes down to 1 and is sold at
  // it, his own price is no matter for a notice.
  await push([sell(rice, 9000), price(rice, 10_000), price(radio, 1), sell(radio, 1), price(radio, 10_000)])
  // Neither a small step nor another drop hides the first one.
  await push([price(tv, 2), price(tv, 1), price(tv, 10_000)], { by })
  await push([price(iron, 1), sell(iron, 1), price(iron, 10_000), price(iron, 9990)], { by })
  await push([price(oil, 5000), price(oil, 10_000)], { by })
  // Nothing else tells of a camera that becomes a cable.
  const renamed = { ...price(camera, 110), data: { product_name: 'Cable', selling_price: 110 } }
  // The camera stays cheap and gets another name, so it is told at once, with both names. The lamp
  // is lowered only to 7,000, but it cost 8,000.
  await push([price(camera, 100), sell(camera, 100), renamed, price(lamp, 7000), sell(lamp, 7000)], { by })
  // Raising it for a moment does not make the price of the day before that of the shop.
  await push([price(mobile, 900)], { by })
  await server.database.query(
    `update products set data = data || '{"priced_at": "2026-01-01"}' where business_id = $1 and id = $2`,
    [businessId, mobile],
  )
  // The price was moved back to January in the database, so the 900 is older than today. It is
  // raised and lowered once more before the sale, and the notice must still compare with 10,000.
  await push([price(mobile, 10_000), price(mobile, 900), sell(mobile, 900)], { by })
  // Each day a little.
  await push([price(ring, 6000)], { by })
  await server.database.query(
    `update products set data = jsonb_set(data || '{"priced_at": "2026-01-01"}', '{price_drops,0,day}', to_jsonb($3::text))
      where business_id = $1 and id = $2`,
    [businessId, ring, daysFromNow(-2).slice(0, 10)],
  )
  // Two drops on different days, 10,000 to 6,000 and then to 3,500. Neither is compared only with
  // the step before: the notice says was Rs. 10,000.
  await push([price(ring, 3500), sell(ring, 3500)], { by })
  // Sold out and entered anew.
  const gone = (entity_id: number): Sent => ({ entity: 'product', action: 'delete', entity_id })
  await push([price(drone, 7000), sell(drone, 7000), gone(drone)], { by })
  // Whoever has lowered it a little before has nothing to do with it, nor has the owner.
  await push([price(bowl, 9500)])
  await push([price(pan, 9500)], { by: colleague })
  await push([price(bowl, 6000), sell(bowl, 6000), price(bowl, 9500)], { by })
  await push([price(pan, 6000), sell(pan, 6000), price(pan, 10_000)], { by })
  // The last day on which a till may still sell at it.
  await push([price(clock, 7000), price(clock, 10_000), sell(clock, 7000)], { by: colleague })
  await server.database.query(
    `update products set data = jsonb_set(data, '{price_drops,0,known_until}', to_jsonb($3::text))
      where business_id = $1 and id = $2`,
    [businessId, clock, new Date().toISOString()],
  )
  // Clearance prices, of the owner and of staff, are lowered further for a moment.
  await push([price(tent, 4500)])
  await push([price(boat, 4500)], { by })
  const lowered = (id: number) => [price(id, 3000), sell(id, 3000), price(id, 4500)]
  await push([...lowered(tent), ...lowered(boat)], { by: colleague })
  // Whoever has mistyped a price and put it right, or made it a clearance price, has not taken what others take after him.
  await push([price(saw, 100), price(saw, 10_000), price(sofa, 7000)], { by: colleague })
  // The saw is lowered by one person by mistake and put right, then by another for a sale. Each
  // answers only for his own step: the sofa counts from the 7,000 it had when the second person
  // came, not from 10,000.
  await push([price(saw, 7000), sell(saw, 7000), price(sofa, 5500), sell(sofa, 5500), gone(sofa)], { by })
  await push([price(kite, 100_000), price(kite, 10_000), sell(kite, 10_000), gone(kite)], { by: colleague })
  // The price changes as it goes off the lists for a moment.
  const whileOff = (selling_price: number): Sent[] => [
    { ...price(grill, 0), data: { selling_price, is_active: false } },
    { ...price(grill, 0), data: { is_active: true } },
  ]
  // The price changes in the same edit that takes the product off the lists, and the next edit
  // puts it back. Such a change must be noticed as well, both on the way down and up.
  await push([...whileOff(5000), sell(grill, 5000), ...whileOff(10_000)], { by: colleague })
  // New goods get their price once one is sold.
  const entered = create('product', {
    product_name: 'Bike',
    cost_price: 8000,
    initial_stock: 2,
    selling_price: 1,
  })
  const bike = Number((await push([entered], { by })).new_ids[String(entered.local_id)])
  await push([sell(bike, 1), price(bike, 10_000)], { by })
  // A mistyped price that is put right, a smaller step, and the owner's own price.
  await push([price(sugar, 90_000), price(sugar, 10_000), sell(sugar, 10_000)], { by })
  // The shirt at 6,000 was neither raised again nor sold below a known cost, and the cup was
  // lowered by the owner in the end. Neither may be told.
  await push([price(shirt, 6000), sell(shirt, 6000), price(cup, 1000)], { by })
  await push([price(cup, 900), sell(cup, 900)])
  for (const _ of [1, 2]) await passEvening()
  // After the first notices, more happens to the same goods. The camera was told already and stays
  // silent, while the saw, whose price is only now raised again, becomes due.
  await push([sell(camera, 110), price(camera, 10_000), price(saw, 10_000)], { by })
  // Whoever was told once does it again.
  await push([price(mobile, 10_000), price(mobile, 900), sell(mobile, 900)], { by })
  // The price of oil is the owner's, and stays.
  await push([price(fan, 8000), price(tv, 11_000), price(oil, 7000), sell(oil, 7000)])
  for (const _ of [1, 2]) await passEvening()
  // The three sums are 139,974, 22,000 and 32,200. The last consists of the mobile with 18,200,
  // the fan with 8,000 by the owner's price of 8,000, and the saw with 6,000.
  const told = phone.messages.filter(({ title }) => String(title).startsWith('Sold at a lowered price'))
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 139,974 · lowered by ${by.person.username} · TV sold at Rs. 1, now at Rs. 10,000, Bike sold at Rs. 1, now at Rs. 10,000, Iron sold at Rs. 1, now at Rs. 9,990, Camera (now Cable) sold at Rs. 100, was Rs. 10,000, Mobile sold at Rs. 900, was Rs. 10,000, Ring sold at Rs. 3,500, was Rs. 10,000, Bowl sold at Rs. 6,000, now at Rs. 9,500, Pan sold at Rs. 6,000, now at Rs. 9,500, Drone sold at Rs. 7,000, was Rs. 10,000, Lamp sold at Rs. 7,000, was Rs. 10,000, Sofa sold at Rs. 5,500, was Rs. 7,000`,
    `Rs. 22,000 · lowered by ${colleague.person.username} · Grill sold at Rs. 5,000, was Rs. 10,000, Clock sold at Rs. 7,000, now at Rs. 10,000, Tent sold at Rs. 3,000, now at Rs. 4,500, Boat sold at Rs. 3,000, now at Rs. 4,500`,
    `Rs. 32,200 · lowered by ${by.person.username} · Mobile sold at Rs. 900, was Rs. 10,000, Fan sold at Rs. 4,000, now at Rs. 8,000, Saw sold at Rs. 7,000, now at Rs. 10,000`,
  ])
})

// A dear product that becomes a cheap one of another name can be carried out without its stock
// looking wrong. Both changes are needed: a new name with the old price is not told, nor a price
// that was put right at once.
test('goods that staff make cheap and call something else are told, a new name or a mistyped price is not', async () => {
  const { server, businessId, branchId, push, phone, addProduct } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'manager')
  const add = (product_name: string, more = {}) =>
    addProduct({
      product_name,
      selling_price: 40_000,
      initial_stock: 10,
      created_at: daysFromNow(-2),
      ...more,
    })
  const [tablet, radio, fan] = [await add('Tablet'), await add('Radio'), await add('Fan')]
  const phone5 = await add('Phone', { variant_name: '5G', initial_stock: 3 })
  const [watch, cup] = [await add('Watch', { initial_stock: 3 }), await add('Cup', { initial_stock: 2 })]
  const [blender, mixer] = [
    await add('Blendr', { initial_stock: 1 }),
    await add('Mixr', { initial_stock: 1 }),
  ]
  const colleague = await hire(server, businessId, branchId, 'manager')
  // Takes goods out by hand with a reason, so that by itself it passes as damage. For the renamed
  // watch the pieces taken out are added to what is in stock.
  const remove = (product_id: number, quantity: number) =>
    create('stock_movement', {
      ...{ product_id, quantity, movement_type: 'out', cost: 1, stock_remove_category: 'Damaged' },
    })
  const edit = (entity_id: number, data: object): Sent => ({
    ...{ entity: 'product', action: 'update', entity_id, data: { ...data } },
  })
  const passEvening = eveningsOf(server)
  await passEvening()
  // The tablet gets a first new name with its price unchanged, one evening before the price falls.
  // The notice must still name it as the tablet it was.
  await push([edit(tablet, { product_name: 'Bag' }), edit(radio, { product_name: 'Radio FM' })], { by })
  await push([edit(fan, { selling_price: 4, product_name: 'Fans' }), edit(fan, { selling_price: 40_000 })], {
    by,
  })
  await passEvening()
  await push([edit(tablet, { product_name: 'Paper bag', selling_price: 3 })], { by })
  await push([edit(phone5, { variant_name: 'Pouch', selling_price: 40 })], { by })
  // Whoever has put a name right has nothing to do with the price that the owner, or somebody else, makes of it.
  await push([edit(blender, { product_name: 'Blender' }), edit(mixer, { product_name: 'Mixer' })], {
    by: colleague,
  })
  await push([edit(blender, { selling_price: 400 })])
  await push([edit(mixer, { selling_price: 400 })], { by })
  // Among the removed goods it is a bag.
  await push([remove(watch, 2)], { by })
  // Renames by the route for changing many products, which has to leave the same traces as a push.
  const bulk = { batch_id: unique('batch'), changes: [edit(watch, { product_name: 'Bag' })] }
  expect((await by.call('POST', '/api/v1/products/bulk-edit', bulk)).status).toBe(200)
  await push([remove(radio, 10), remove(cup, 1), edit(cup, { product_name: 'Mug' })], { by })
  await passEvening()
  // Nobody hides it by making it cheap for that evening.
  await push([edit(watch, { selling_price: 1 })], { by })
  await passEvening()
  await push([edit(watch, { selling_price: 40_000 })], { by })
  await passEvening()
  // The tablet counts 10 × 39,997 = 399,970. The watch counts two pieces taken out at 40,000 and
  // the one left at 39,999, and the phone 3 × 39,960 = 119,880, together 639,849. The mixer was
  // renamed by another person, so only who lowered it is named.
  const told = phone.messages.filter(({ title }) => String(title).startsWith('Please check'))
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 639,849 · renamed by ${by.person.username} · Tablet (now Paper bag) with 10 in stock, was Rs. 40,000, Watch (now Bag) with 1 in stock and 2 booked out by hand, was Rs. 40,000, Phone 5G (now Phone Pouch) with 3 in stock, was Rs. 40,000`,
    `Rs. 39,600 · lowered by ${by.person.username} · Mixr (now Mixer) with 1 in stock, was Rs. 40,000`,
  ])
})

// Stock that staff book out without a reason is worth its former price, here 1,000 a piece. Pen 4,
// Watch 3, Cap 2 and Bag 2 make 11 pieces and 11,000. Goods with a reason, a mistyped delivery
// that is corrected and returns that match a bill are left out.
test('what staff make less in stock without a reason is told with its worth, removed and mistyped goods are not', async () => {
  const { server, businessId, branchId, push, phone, addProduct, stored } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'manager')
  const known = { selling_price: 1000, average_cost: 1000, created_at: daysFromNow(-2) }
  const add = (product_name: string) => addProduct({ ...known, product_name })
  const [watch, cup, soap, pen] = [await add('Watch'), await add('Cup'), await add('Soap'), await add('Pen')]
  const [bag, cap] = [await add('Bag'), await add('Cap')]
  const move = (product_id: number, movement_type: string, quantity: number, more = {}) =>
    create('stock_movement', { product_id, movement_type, quantity, ...more })
  // Goods for an edit of a bill that only comes behind them, and deliveries that pass for what came back of it.
  const delivery = (await stored('stock_movements')).at(-1)
  // The note makes the movements look like part of an edited bill. The bill arrives later with one
  // cap only, and the delivery below gets an id shaped like that of a sale. The two caps taken out
  // are told all the same.
  const ofEdit = { notes: 'Edited - Bill #B2 - Cap' }
  await push([move(cap, 'in', 5, ofEdit), move(cap, 'out', 2, ofEdit)], { by })
  const edited = sale(cap, 1, { sale_number: 'B2', is_edited_sale: true })
  const movement_id = `SALE-${(await push([edited], { by })).new_ids[String(edited.local_id)]}-2`
  await push([{ ...move(cap, 'in', 1), action: 'update', entity_id: delivery?.id, data: { movement_id } }], {
    by,
  })
  // The watch is also sold three times, which counts as a sale and not as booking out. Of the soap
  // 240 came in and 216 went out again, as after a slip of the keys. The reason for the pens
  // consists of signs that say nothing, so it counts as none.
  await push(
    [
      ...[move(watch, 'out', 2), move(watch, 'out', 1), sale(watch, 3)],
      move(cup, 'out', 1, { stock_remove_category: 'Damaged' }),
      ...[move(soap, 'in', 240), move(soap, 'out', 216)],
      move(pen, 'out', 4, { stock_remove_category: ' \uffff' }),
      move(bag, 'out', 2),
    ],
    { by },
  )
  // The owner thinks that it is sold out.
  await push([move(cup, 'out', 5), { entity: 'product', action: 'delete', entity_id: bag }])
  // Somebody adds a hat to a bill, and brings all of them back.
  const hat = await add('Hat')
  const bill = sale(hat, 1, { sale_number: 'B1' })
  const [more, back] = ['Edited - Bill #B1 - Hat', 'Refund #R1 - Hat']
  // Line and refund belong together: the bill is raised to two hats, one more leaves the stock for
  // it, and the refund brings both back. As each movement has its counterpart in a bill or a
  // refund, the hat is not told.
  const items = [{ local_id: 'hats', product_id: hat, product_name: 'Hat', quantity: 2, unit_price: 1000 }]
  await push([bill, { ...bill, action: 'update', data: { total_amount: 2000, items } }], { by })
  await push([move(hat, 'out', 1, { notes: more }), move(hat, 'in', 2, { notes: back })], { by })
  const returned = { local_refund_id: 'R1', local_sale_item_id: 'hats', quantity: 2, line_total: 2000 }
  const refund = create('refund', { refund_number: 'R1', amount: 2000 })
  await push([{ ...refund, local_id: 'R1' }, create('refund_item', returned)], { by })
  // On a shop's first day, too.
  const passEvening = eveningsOf(server)
  await passEvening()
  // Nobody hides it by taking the products off the lists for that evening, or by making them cheap.
  const change = (entity_id: number, data: object): Sent => ({
    ...{ entity: 'product', action: 'update', entity_id, data: { ...data } },
  })
  // Hides the pens and sets the worth of the watch to 0 just before the evening, and the next push
  // turns both back. Worth and name have to come from what was known earlier.
  await push([change(pen, { is_active: false }), change(watch, { selling_price: 0, average_cost: 0 })], {
    by,
  })
  await passEvening()
  await push([change(pen, { is_active: true }), change(watch, known)], { by })
  for (const _ of [1, 2]) await passEvening()
  const told = phone.messages.filter(({ title }) => String(title).startsWith('Stock set lower'))
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 11,000 · set by ${by.person.username} · Pen by 4, Watch by 3, Cap by 2, Bag by 2`,
  ])
})

// An order is changed to three televisions at 100 while the price was lowered, and confirmed weeks
// later. The worth is 3 × 9,900 = 29,700. The rice was ordered at 60 before anybody lowered
// anything, and is not told.
test('what was ordered online at a lowered price is told however late it is confirmed, what was ordered before is not', async () => {
  const service = createPushService()
  const shop = await openOnlineShop({}, { fetchPublic: service.take })
  const { server, businessId, branchId, owner, push, show, ask, manage } = shop
  const phone = service.newBrowser()
  await owner.call('POST', `${PATH}/subscribe`, phone.subscription)
  const by = await hire(server, businessId, branchId, 'manager')
  const tv = await show({ product_name: 'TV', selling_price: 10_000 })
  const rice = await show({ product_name: 'Rice', selling_price: 60 })
  const price = (entity_id: number, selling_price: number): Sent => ({
    ...{ entity: 'product', action: 'update', entity_id, data: { selling_price } },
  })
  // The same order_key passed again changes the order that was placed with it. That way one piece
  // at 10,000 becomes three at 100.
  const order = (product_id: number, unit_price: number, quantity: number, fields = {}) => {
    const items = [{ product_id, product_name: 'As seen', unit_price, quantity }]
    return ask('/orders', orderOf(product_id, quantity, { items, ...fields }))
  }
  // Moves the stored days of the price drops and of the orders back, in place of turning the clock
  // forward. What is done between two calls thus lies that many days apart, here 1, 9 and 9.
  const passDays = async (days: number) => {
    await server.database.query(
      `update products set data = data || jsonb_build_object('price_drops', (
         select jsonb_agg(one || jsonb_build_object('day', (one->>'day')::date - $2::int,
                                                    'known_until', (one->>'known_until')::timestamptz - $2 * interval '1 day'))
           from jsonb_array_elements(data->'price_drops') as one)) where business_id = $1 and data ? 'price_drops'`,
      [businessId, days],
    )
    await server.database.query(
      `update shop_orders set created_at = created_at - $2 * interval '1 day' where business_id = $1`,
      [businessId, days],
    )
  }
  const passEvening = eveningsOf(server)
  await passEvening()
  const order_key = crypto.randomUUID()
  await order(rice, 60, 1)
  await order(tv, 10_000, 1, { order_key, delivery_charge: 0 })
  await passDays(1)
  await push([price(tv, 100), price(rice, 100), price(rice, 90)], { by })
  await order(tv, 100, 3, { order_key })
  await push([price(tv, 10_000), price(rice, 100)], { by })
  await passDays(9)
  // The owner's own price.
  await push([price(tv, 7000)])
  await passDays(9)
  const items = [{ product_id: tv, quantity: 1, unit_price: 7000, line_total: 7000 }]
  await push([sale(tv, 1, { total_amount: 7000, payments: [], items }), price(tv, 6900)])
  for (const _ of [1, 2]) await passEvening()
  // Confirming turns the orders into bills, and it is done by the manager who had lowered the
  // price. The status is checked because an order that was not confirmed would give no sale to
  // look at.
  for (const { id } of (await manage('GET', 'orders')).body)
    expect(await manage('PATCH', `orders/${id}/status`, { status: 'confirmed' }, by)).toMatchObject({
      status: 200,
    })
  for (const _ of [1, 2, 3]) await passEvening()
  // Only messages that name the manager are of interest. Sales and prices of the owner, who has
  // lowered the television to 7,000 and then 6,900, are not among the expected ones.
  const told = phone.messages.filter(({ body }) => String(body).includes(by.person.username))
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 29,700 · lowered by ${by.person.username} · TV sold at Rs. 100, now at Rs. 10,000`,
  ])
})

// One of the evening's queries is made to fail. Its part is replaced by a notice asking to tell
// support, and the bill in no drawer, found by another query, is still told.
test('where the evening fails to look through something, owners hear of it, and of the rest', async () => {
  const { server, push, phone } = await shopWithPhone()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => log.mockRestore())
  const passEvening = eveningsOf(server)
  await passEvening()
  await push([
    create('cash_register', { register_number: 'REG-1', opened_at: daysFromNow(0) }),
    sale(0, 1, {
      sale_number: 'nowhere',
      cash_register_id: 'REG-2',
      gift_vouchers: [{ code: 'A', amount: 1 }],
    }),
  ])
  await passEvening()
  const { query } = server.database
  // Picks out the query by the words gift_vouchers in its text and passes the others on. The
  // records are pushed before this, so the spy cannot disturb how they are stored.
  vi.spyOn(server.database, 'query').mockImplementation((sql, params) =>
    sql.includes('gift_vouchers') ? Promise.reject(new Error('too much')) : query(sql, params),
  )
  await passEvening()
  const told = phone.messages.filter(({ notification_type }) => !notification_type)
  expect(told).toMatchObject([
    { body: expect.stringContaining('Bill nowhere') },
    { body: expect.stringContaining('Please tell support') },
  ])
})

// Whoever removes a customer with debts, goods in stock or an account with money makes that worth
// vanish from the lists. Each such record is told once with what it was worth, whether it was
// deleted or only set inactive.
test('what staff take off the lists with money in it is told once', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'manager')
  const made = [
    create('customer', { customer_name: 'Asha', opening_balance: 19_000 }),
    create('customer', { customer_name: 'Ravi', opening_balance: 700 }),
    create('product', { product_name: 'Television', initial_stock: 1, cost_price: 38_000 }),
    create('product', { product_name: 'Radio', initial_stock: 2, selling_price: 500 }),
    create('product', { product_name: 'Flyer', initial_stock: 9 }),
    create('product', { product_name: 'Sold out', cost_price: 500 }),
    create('account', { account_name: 'Bank', opening_balance: 90, branch_id: null }),
    create('account', { account_name: 'Empty' }),
    create('account', { account_name: 'Tea and food', account_type: 'Expense', opening_balance: 5000 }),
    create('supplier', { supplier_name: 'Lanka Soap' }),
    create('product', { product_name: 'Lamp', initial_stock: 2, cost_price: 500 }),
  ]
  const iron = create('product', { product_name: 'Iron', initial_stock: 5, cost_price: 10 })
  const count = (quantity: number) =>
    create('stock_movement', { product_id: iron.local_id, movement_type: 'out', quantity, notes: 'Counted' })
  const inUse = { is_active: true, status: 'active' }
  const hidden = [
    create('customer', { ...inUse, customer_name: 'Kamal', opening_balance: 16_000 }),
    create('product', { ...inUse, product_name: 'Fan', initial_stock: 3, cost_price: 5000 }),
    create('account', { ...inUse, account_name: 'Safe', opening_balance: 14_000 }),
    create('employee', { ...inUse, full_name: 'Piyal' }),
    create('employee', { ...inUse, full_name: 'Nimal' }),
    create('supplier', { ...inUse, supplier_name: 'Mills' }),
    create('supplier', { ...inUse, supplier_name: 'Ceylon Tea' }),
    create('customer', { ...inUse, customer_name: 'Saman', opening_balance: 400 }),
  ]
  // Both employees bought on credit, one a day ago and one 90 days ago. Only the first is told
  // when they are taken off the lists.
  const bought = [-1, -90].map((days, n) =>
    sale(0, 1, {
      ...{ payment_method: 'credit_sale', payments: [{ method: 'credit_sale', amount: 150 }], items: [] },
      ...{ employee_local_id: hidden[3 + n]?.local_id, created_at: daysFromNow(days) },
    }),
  )
  const paid = [made.at(-2), ...hidden.slice(5, 7)].map(one =>
    create('transaction', {
      ...{
        type: 'Payment',
        amount: 100,
        date: '2026-01-02',
        status: 'Completed',
        from_account_local_id: 'safe',
      },
      supplier_local_id: one?.local_id,
    }),
  )
  // This supplier was paid 100 but has also billed 100, so nothing was paid ahead. The other two
  // have payments without a bill.
  const billed = create('supplier_bill', { bill_amount: 100, supplier_local_id: hidden[6]?.local_id })
  const show = (one: Sent | undefined, isShown: boolean) =>
    ({
      ...{ ...one, action: 'update', client_timestamp: undefined },
      data: { is_active: isShown, status: isShown ? 'active' : 'inactive' },
    }) as Sent
  // Sent along with the deletion, as if the record had been worth nothing. The worth has to be
  // taken from the record as it stood before.
  const emptied = { opening_balance: 0, account_type: 'Expense', selling_price: 0, average_cost: 0 }
  const remove = (one: (typeof made)[number] | undefined) =>
    ({ entity: String(one?.entity), action: 'delete', local_id: one?.local_id, data: emptied }) as const
  const passEvening = eveningsOf(server)
  await passEvening()
  await push([...made, ...hidden, ...bought, ...paid, billed, iron, count(1)])
  // Nor is anything hidden by counting it to nothing first.
  await push([count(3), { ...iron, action: 'update', data: { is_active: 'false' } }], { by })
  const ravi = { entity: 'customer', action: 'update', local_id: made[1]?.local_id } as const
  // Ravi's balance is set to 0 first and he is removed after that. He is not told as removed with
  // debts but on a line of his own, with the 700 that the opening balance lost.
  await push([{ ...ravi, data: { opening_balance: 0 } }, ...made.slice(0, -1).map(remove)], { by })
  // The owner removes the lamp himself, so it is told to nobody. Likewise Saman, whom the owner
  // puts back on the lists below, drops out.
  await push([remove(made.at(-1))])
  await push(
    hidden.map(one => show(one, false)),
    { by },
  )
  await push([show(hidden.at(-1), true)])
  await passEvening()
  // Nor does it help to bring one back for a moment each day.
  await push([show(hidden[0], true), show(hidden[0], false)], { by })
  // Nor to owe nothing while the evening looks.
  const owe = (opening_balance: number) => ({ ...show(hidden[0], false), data: { opening_balance } })
  await push([owe(-16_000)], { by })
  await passEvening()
  await push([owe(16_000)], { by })
  await passEvening()
  // The main sum is 38,000 + 19,000 + 16,000 + 15,000 + 14,000 + 1,000 + 150 + 100 + 100 + 40 =
  // 103,390. The iron counts with the one piece left and the three booked out just before, at 10
  // each. The bank account belongs to no branch and is told apart.
  const told = phone.messages.filter(({ body }) => /lists by|opening/.test(String(body)))
  expect(told.map(({ body }) => body)).toEqual([
    `Rs. 103,390 · taken off the lists by ${by.person.username} · Television with 1 in stock, Asha who owed money, Kamal who owed money, Fan with 3 in stock, Account Safe with money in it, Radio with 2 in stock, Piyal who bought on credit, Lanka Soap who was paid ahead, Mills who was paid ahead, Iron with 1 in stock and 3 booked out by hand, Flyer with 9 in stock`,
    `Rs. 90 · taken off the lists by ${by.person.username} · Account Bank with money in it`,
    `Rs. 700 · sent by ${by.person.username} · Ravi by the opening balance`,
  ])
})

// A debt follows its record, so a record that gets another name makes somebody else owe it. Told
// is a name that has become a different one; a corrected letter, an added surname or a changed
// digit in the number is not.
test('whoever owes money and becomes somebody else is told, and not who is only written rightly', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const [by, mate] = [
    await hire(server, businessId, branchId, 'manager'),
    await hire(server, businessId, branchId, 'manager'),
  ]
  const passEvening = eveningsOf(server)
  const [asha, number] = [{ customer_name: 'Asha' }, '0771111111']
  // biome-ignore format: one to a line, as a table
  const cases: [former: Record<string, unknown>, now: Record<string, unknown>, later?: Record<string, unknown>][] = [
    [{ customer_name: 'Ravi' }, { ...asha, phone: '0779999999' }],
    [{ customer_name: 'Sunil', phone: number }, asha, { phone: '0779999999' }],
    [{ full_name: 'Piyal' }, { full_name: 'Nimal' }],
    [{ customer_name: 'Kamal' }, { customer_name: 'Kamal Perera' }, { phone: number }],
    [{ customer_name: 'Samn' }, { customer_name: 'Saman' }],
    [{ customer_name: 'Rohan', phone: number }, { phone: '0771111117' }, { customer_name: 'Rohana Stores' }],
    [{ customer_name: number }, { ...asha, phone: number }],
  ]
  const people = cases.map(([data]) => create(data.full_name ? 'employee' : 'customer', data))
  // Each person owes one bill, of 100 and up by one for each row, so a sum tells which rows are
  // meant: 202 is row 0 with 100 and row 2 with 102.
  const bills = people.map(({ entity, local_id }, n) =>
    sale(0, 1, {
      ...{ total_amount: 100 + n, payment_method: 'credit_sale', payments: [], items: [] },
      [`${entity}_local_id`]: local_id,
    }),
  )
  // Gives the first or the second change of each row, and leaves out rows that have no second one.
  const change = (place: 1 | 2) =>
    people.flatMap((one, n): Sent[] =>
      cases[n]?.[place] ? [{ ...one, action: 'update', data: cases[n][place] }] : [],
    )
  await push([...people, ...bills])
  await passEvening()
  await push(change(1), { by })
  await passEvening()
  // The second round comes from another manager. Sunil became Asha earlier but kept his number;
  // only with the new number is he somebody else, and the notice still names the one who changed
  // the name.
  await push(change(2), { by: mate })
  for (const _ of [1, 2]) await passEvening()
  const { username } = by.person
  expect(phone.messages.map(({ body }) => body).filter(body => /renamed/.test(String(body)))).toEqual([
    `Rs. 202 · renamed by ${username} · Nimal who was Piyal, Asha who was Ravi`,
    `Rs. 101 · renamed by ${username} · Asha who was Sunil`,
  ])
})

// Ravi and Asha swap name and number in several steps while the debt stays with the record, so the
// 5,000 are now Asha's. Nimal's debt falls from 9,000 in 25 steps to 1,000.24, and the notice
// counts the whole way, 7,999.76.
test('a debt that is lowered or becomes another customer’s is told, whatever crowd of changes follows', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'manager')
  const [ravi, asha, nimal, kamal, saman] = [
    { customer_name: 'Ravi', phone: '0771111111', opening_balance: 5000 },
    { customer_name: 'Asha', phone: '0772222222', opening_balance: 0 },
    { customer_name: 'Nimal', phone: '0773333333', opening_balance: 9000 },
    { customer_name: 'Kamal', phone: '0774444444', opening_balance: 600 },
    { customer_name: 'Saman', phone: '0775555555', opening_balance: 600 },
  ].map(data => create('customer', data))
  const change = (one: Sent | undefined, data: Record<string, unknown>) =>
    ({ entity: 'customer', action: 'update', local_id: one?.local_id, data }) as const
  const passEvening = eveningsOf(server)
  await push([ravi, asha, nimal, kamal, saman].flatMap(one => one ?? []))
  await passEvening()
  await push(
    [
      change(ravi, { customer_name: 'Asha' }),
      change(ravi, { phone: '0772222222' }),
      change(asha, { customer_name: 'Ravi', phone: '0771111111' }),
      change(nimal, { customer_name: 'Nimal Perera' }),
      // Put right.
      change(kamal, { customer_name: 'Kamal Perera', phone: '0779876543' }),
      change(saman, { customer_name: 'Summan', phone: '0775555655' }),
      ...Array.from({ length: 25 }, (_, n) => change(nimal, { opening_balance: 1000 + n / 100 })),
    ],
    { by },
  )
  for (const _ of [1, 2, 3]) await passEvening()
  const { username } = by.person
  expect(phone.messages.map(({ body }) => body).filter(body => /opening|renamed/.test(String(body)))).toEqual(
    [
      `Rs. 7,999.76 · sent by ${username} · Nimal Perera by the opening balance`,
      `Rs. 5,000 · renamed by ${username} · Asha who was Ravi`,
    ],
  )
})

/** Of eight hours, in January. */
const stay = (day: number) => ({
  ...{ work_date: `2026-01-0${day}`, status: 'clocked_out' },
  ...{ clock_in: `2026-01-0${day}T04:00:00Z`, clock_out: `2026-01-0${day}T12:00:00Z`, total_hours: 8 },
  ...{ working_hours: 8, regular_pay: 400, total_earnings: 400, advance: 100 },
})

// A full day here is 8 hours with 400 of pay less an advance of 100. Changes by staff to finished
// days are summed up by employee: Piyal had 400 after the owner's own edit and now has 800 + 300 +
// 400 = 1,500 for three days of 8 hours.
test('of days that staff add, change or delete, or end for a colleague, owners hear one line for each employee', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const now = Date.now()
  const ago = (hours: number) => new Date(now - hours * 3_600_000).toISOString()
  const [piyal, asha] = ['Piyal', 'Asha'].map(full_name => create('employee', { full_name, rate: 100 }))
  const card = (of: Sent | undefined, data: object) =>
    create('timecard', { employee_local_id: of?.local_id, ...data })
  const [old, hers] = [card(piyal, stay(2)), card(asha, stay(2))]
  const open = { status: 'clocked_in', clock_in: ago(6), work_date: ago(6).slice(0, 10) }
  await push([piyal, asha].flatMap(one => one ?? []))
  await push([old, hers, card(asha, open)])
  const edit = { ...old, action: 'update', data: { regular_pay: 900 } } as const
  // Replaces the time of clocking out, as it depends on when the test runs.
  const told = () =>
    phone.messages
      .filter(({ title }) => /^(Attendance|Clocked out)/.test(String(title)))
      .map(({ body }) => String(body).replace(/out at [^·]+/, 'out '))
  // The owner's own.
  await push([{ ...edit, data: { regular_pay: 500 } }])
  await expect
    .poll(told, PATIENCE)
    .toEqual(Array(2).fill(expect.stringMatching(/ · out · 8 h · Rs. 400 · at the till/)))
  phone.messages.length = 0
  // Takes the advance out of the fourth day, so that day counts with its full 400.
  const { advance, ...clocked } = stay(4)
  await push(
    [
      ...[edit, { ...hers, action: 'delete' } as const, card(piyal, { ...stay(3), created_at: ago(99) })],
      card(piyal, { ...clocked, created_at: clocked.clock_in }),
    ],
    { by },
  )
  // Asha was clocked in six hours ago and is clocked out by the cashier. That is told as an
  // ordinary end of work with its pay, apart from the summary of changed days.
  const left = { ...open, status: 'clocked_out', clock_out: ago(0), total_hours: 6, working_hours: 6 }
  await push([card(asha, { ...left, regular_pay: 600, created_at: ago(6) })], { by })
  const { username } = by.person
  await expect.poll(told, PATIENCE).toHaveLength(2)
  expect(told()).toEqual([
    `Piyal · now Rs. 1,500 for 24 h · was Rs. 400 for 8 h · 2026-01-02 to 2026-01-04 · by ${username}, Asha · now nothing · was Rs. 300 for 8 h · 2026-01-02 · by ${username}`,
    `Asha · out · 6 h · Rs. 600 · by ${username}`,
  ])
})

// The card first notes that she came again at 05:00, then gets its end at 04:30 with half an hour.
// What is left of the day goes onto a card of its own, and this new card is to be told with pay
// where there was nothing before.
test('the second stay of a day that gets a card of its own is told with its pay', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const asha = create('employee', { full_name: 'Asha' })
  const { advance, ...clocked } = stay(2)
  const card = create('timecard', { employee_local_id: asha.local_id, ...clocked })
  await push([asha, card])
  const change = (data: object): Sent => ({
    ...{ ...card, action: 'update', data: { ...data } },
    client_timestamp: '2026-01-02T12:00:00Z',
  })
  await push(
    [
      change({ clocked_in_again: '2026-01-02T05:00:00Z' }),
      change({ clock_out: '2026-01-02T04:30:00Z', total_hours: 0.5 }),
    ],
    { by },
  )
  await expect
    .poll(() => phone.messages.map(({ body }) => body), PATIENCE)
    .toContainEqual(expect.stringMatching(/^Asha · now Rs\. \S+ for \d h · was nothing · 2026-01-02 · by /))
})

// Each row holds a record, an edit that says the same in other words, an edit that changes its
// money, and the notice for the latter. The changes carry a time of two days ago and are told all
// the same, with the name of the manager.
test('whatever makes other money of a record is told with who did it, however late, and what says the same is not', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'manager')
  const people = ['Kamala', 'Nimal'].map(full_name => create('employee', { full_name }))
  const suppliers = ['Lanka Soap', 'Ceylon Tea'].map(supplier_name => create('supplier', { supplier_name }))
  const accounts = ['Safe', 'Bank'].map(account_name =>
    create('account', { account_name, opening_balance: 900, status: 'active' }),
  )
  const asha = create('customer', { customer_name: 'Asha' })
  const { new_ids } = await push([...people, ...suppliers, ...accounts, asha])
  // Translates a record into the id that the server gave it, so that rows can refer to it either
  // way. Naming the same employee once by local id and once by server id must count as no change.
  const idOf = (one: Sent | undefined) => new_ids[String(one?.local_id)]
  const [safe, bank] = accounts.map(idOf)
  const [soap, tea] = suppliers.map(idOf)
  const his = { employee_local_id: people[0]?.local_id, employee_name: 'Kamala' }
  const hers = { employee_id: idOf(people[1]) }
  const entry = { amount: 50, date: '2026-01-02', status: 'Completed', payment_method: 'Cash' }
  const income = { ...entry, type: 'Income', to_account_id: safe, customer_id: idOf(asha) }
  const payment = { ...entry, type: 'Payment', from_account_id: safe, supplier_id: soap }
  const cheque = { amount: 70, payment_method: 'Check', cheq_status: 'Bounced', customer_id: idOf(asha) }
  const mills = { account_holder_name: 'Mills', account_number: '222' }
  // biome-ignore format: one to a line, as a table
  const cases: [entity: string, data: object, same: object, change: object, told: string][] = [
    ['transaction', income, { amount: '50', customer_name: 'Asha' }, { status: 'Cancelled' }, 'Payment changed: Asha · now Rs. 50 cancelled · was Rs. 50 completed'],
    ['transaction', { ...payment, amount: 60 }, { notes: 'x' }, { status: 'x', cheq_status: 'Completed' }, 'Ledger entry changed: Lanka Soap · now Rs. 60 x completed · was Rs. 60 completed'],
    ['customer_payment', cheque, { notes: 'x' }, { cheq_status: 'Cleared' }, 'Payment changed: Asha · now Rs. 70 cleared · was Rs. 70 bounced'],
    ['transaction', { ...payment, amount: 65 }, { notes: 'x' }, { status: 'Compl\u0435ted', payment_method: 'x'.repeat(99) }, `Ledger entry changed: Lanka Soap · now Rs. 65 ${'x'.repeat(30)} without a known status · was Rs. 65 cash completed`],
    ['transaction', payment, { status: 'completed' }, { from_account_id: bank }, 'Ledger entry changed: Lanka Soap · now Rs. 50 from Bank · was Rs. 50 from Safe'],
    ['expense', { category: 'Salary', amount: 20, ...his }, { employee_id: idOf(people[0]) }, hers, 'Expense changed: Salary · now Rs. 20 of Nimal · was Rs. 20 of Kamala'],
    ['expense', { category: 'Salary', amount: 21, ...his }, { payment_method: 'Cash' }, { category: 'Tea' }, 'Expense changed: Tea · now Rs. 21 · was Rs. 21 as salary'],
    ['expense', { category: 'Tea', amount: 22, payment_method: 'cash' }, { category: 'Food' }, { payment_method: '{"cash":1}' }, 'Expense changed: Food · now Rs. 22 {"cash":1} · was Rs. 22 cash'],
    ['employee_loan', { total_amount: 90, ...his }, { status: 'paid' }, hers, 'Employee loan changed: Nimal · now Rs. 90 of Nimal · was Rs. 90 of Kamala'],
    ['employee_loan', { total_amount: 80, ...his }, { due_date: '2026-02-01' }, { repayments: [{ id: 'inst1', amount: 80, status: 'paid' }] }, 'Employee loan changed: Kamala · now Rs. 80 with Rs. 80 paid by no salary · was Rs. 80'],
    ['employee_loan', { total_amount: 70, ...his }, { employee_local_id: 'nowhere' }, { employee_id: null, employee_local_id: 'nowhere' }, 'Employee loan changed: Kamala · now Rs. 70 · was Rs. 70 of Kamala'],
    ['pos_v3_payment_method', { method_code: 'qr', method_name: 'QR', extra_ledger_accounts: [{ ledger_account_id: 7, fixed_amount: 5 }] }, { method_icon: 'q' }, { extra_ledger_accounts: [{ ledger_account_id: 8, fixed_amount: 5 }] }, 'Payment method changed: QR · now beside account no. 8 · was beside account no. 7'],
    ['pos_v3_payment_method', { method_code: 'visa', method_name: 'Visa', ledger_account_id: bank }, { shortcut: 'v' }, { ledger_account_id: safe, commission_percent: 90 }, 'Payment method changed: Visa · now less 90% into Safe · was into Bank'],
    ['supplier', { supplier_name: 'Zed' }, { phone: '077' }, { supplier_name: 'Mills' }, 'Supplier changed: Mills · now called "Mills" · was called "Zed"'],
    ['salary_payment', { advance_payment: 30, ...his }, { notes: 'x' }, { advance_payment: 3 }, 'Salary payment changed: Kamala · now Rs. 3 · was Rs. 30'],
    ['salary_payment', { amount: 40, ...his }, { amount: '40' }, { amount: 4 }, 'Salary payment changed: Kamala · now Rs. 4 · was Rs. 40'],
    ['supplier_bill', { bill_number: 'B1', bill_amount: 10, supplier_id: soap }, { bill_date: '2026-01-03' }, { supplier_id: tea }, 'Supplier bill changed: B1 · now Rs. 10 of Ceylon Tea · was Rs. 10 of Lanka Soap'],
    ['employee', { full_name: 'Piyal', rate: 500 }, { rate: '500', position: 'Cook' }, { rate: 700 }, 'Pay changed: Piyal · now Rs. 700 an hour · was Rs. 500 an hour'],
    ['employee', { full_name: 'Ravi', allowances: [{ name: 'Travel', amount: 10 }] }, { position: 'Cook' }, { allowances: [{ name: 'Travel', amount: 30 }, { name: 'x', amount: -20 }] }, 'Pay changed: Ravi · now Rs. 30 allowances · was Rs. 10 allowances'],
    ['employee', { full_name: 'Sunil', rate: 500, break_enabled: true, break_hours: 1 }, { ot_enabled: true }, { break_enabled: false, epf_etf_enabled: true }, 'Pay changed: Sunil · now 8 h a day and overtime after 8 h with EPF / ETF · was 8 h a day less 1 h break and overtime after 9 h without EPF / ETF'],
    ['bank_account_profile', { account_details: { account_holder_name: 'Lanka', account_number: '111' } }, { user_id: null }, { account_details: { account_holder_name: 'Lanka', account_number: '999' } }, 'Bank account changed: now account 999 of Lanka · was account 111 of Lanka'],
    ['bank_account_profile', { account_details: { ...mills, account_holder_type: 'other' } }, { user_id: null }, { account_details: { ...mills, supplier_id: 7 } }, 'Bank account changed: now for a supplier supplier no. 7'],
    ['employee_earnings_item', { product_name: 'Shirt', rate: 10 }, { rate: '10' }, { rate: 20 }, 'Piece rate changed: Shirt · now Rs. 20 · was Rs. 10'],
    ['timecard', { ...stay(2), ...his }, { notes: 'x', balance: 1 }, { regular_pay: 900, advance: 0 }, 'Attendance changed: Kamala · now Rs. 900 for 8 h · was Rs. 300 for 8 h · 2026-01-02'],
    ['timecard', { ...stay(3), employee_id: idOf(people[1]), clock_out: null, status: 'CLOCKED_OUT' }, { notes: 'x' }, { regular_pay: 900 }, 'Attendance changed: Nimal · now Rs. 800 for 8 h · was Rs. 300 for 8 h · 2026-01-03'],
    ['account', { account_name: 'Drawer', opening_balance: 800 }, { description: 'x' }, { opening_balance: 400 }, 'Account changed: Drawer · now opening balance Rs. 400 · was opening balance Rs. 800'],
    ['account', { account_name: 'Till', opening_balance: 7, account_type: 'Asset' }, { account_type: 'asset' }, { account_type: 'Expense' }, 'Account changed: Till · now expense · was asset'],
  ]
  // Spreads the data into a new object for each record, so the rows of the table stay as written
  // and can still be compared at the end.
  const made = cases.map(([entity, data]) => create(entity, { ...data }))
  const edits = (place: 2 | 3) =>
    made.map(
      (one, n): Sent => ({
        ...{ ...one, action: 'update', data: { ...cases[n]?.[place] } },
        client_timestamp: daysFromNow(-2),
      }),
    )
  expect(await push(made)).toMatchObject({ errors: [] })
  // First all the edits that say the same and then all that change something, in one push. As the
  // result has exactly one line for each row, none of the first kind was told.
  expect(await push([...edits(2), ...edits(3)], { by })).toMatchObject({ errors: [] })
  // Several changes can share one message, joined by a comma, so each body is taken apart and gets
  // the start of its title back. Both sides are sorted, because the order is of no concern here.
  const told = () =>
    phone.messages
      .filter(({ title }) => String(title).includes('changed'))
      .flatMap(({ title, body }) =>
        String(body)
          .split(', ')
          .map(one => `${String(title).split(' · ')[0]}: ${one}`),
      )
  await expect
    .poll(() => told().sort(), PATIENCE)
    .toEqual(cases.map(one => `${one[4]} · by ${by.person.username}`).sort())
})

// A salary taken from a drawer should point to a salary payment that takes the same sum off the
// pay. One pair fits, 501 with 501, though its reference is written with a decimal. The other five
// are told: a wrong sum, no reference, one for a loan, another branch and another month.
test('a salary out of a drawer that comes off no pay is told, however it writes its category or its payment', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const passEvening = eveningsOf(server)
  const nimal = create('employee', { full_name: 'Nimal' })
  const his = { employee_id: (await push([nimal])).new_ids[String(nimal.local_id)] }
  const payments = [
    { advance_payment: 501 },
    { advance_payment: 503, loan_id: 7 },
    { advance_payment: 504, branch_id: 7 },
    { advance_payment: 505, created_at: daysFromNow(-40) },
  ].map(paid => create('salary_payment', { ...his, ...paid }))
  // The payments go first, as the expenses below refer to them by the ids that the server gives
  // out.
  const { new_ids } = await push(payments)
  const [id, ofLoan, ofOtherBranch, ofOtherMonth] = payments.map(({ local_id }) => new_ids[String(local_id)])
  // One expense a day, each with an amount of its own, so the amount at the start of a notice
  // tells which case it belongs to. The category with a tab behind it has to be read as salary,
  // too.
  for (const [amount, salary_payment_ref, category] of [
    [501, `${id}.0`, 'Salary'],
    [500, id, 'Salary'],
    [502, null, 'Salary\t'],
    [503, ofLoan, 'Salary'],
    [504, ofOtherBranch, 'Salary'],
    [505, ofOtherMonth, 'Salary'],
  ]) {
    await push([create('expense', { ...his, category, amount, salary_payment_ref })], { by })
    await passEvening()
  }
  await passEvening()
  const told = phone.messages.filter(({ title }) => String(title).startsWith('Salary that comes off no pay'))
  expect(told.map(({ body }) => String(body).split(' · ')[0])).toEqual([
    'Rs. 500',
    'Rs. 502',
    'Rs. 503',
    'Rs. 504',
    'Rs. 505',
  ])
})

// A till may send an expense and a payment that point to people who are not stored yet. When these
// arrive, the records are linked to them, and that completion must not be told as a change.
test('whoever arrives after what a till has sent of him changes none of it', async () => {
  const { push, phone } = await shopWithPhone()
  const people = [create('employee', { full_name: 'Kamala' }), create('customer', { customer_name: 'Asha' })]
  const [kamala, asha] = people.map(({ local_id }) => local_id)
  await push([
    create('expense', {
      category: 'Salary',
      amount: 500,
      employee_local_id: kamala,
      employee_name: 'Kamala',
    }),
    create('customer_payment', { amount: 50, customer_local_id: asha, customer_name: 'Asha' }),
  ])
  await push(people)
  // An expense sent last serves as a marker. Once it is told, what came before it has been dealt
  // with, and the absence of a change can be checked.
  await push([create('expense', { category: 'Last', amount: 1 })])
  await expect.poll(() => JSON.stringify(phone.messages), PATIENCE).toContain('Last')
  expect(phone.messages.filter(({ title }) => String(title).includes('changed'))).toEqual([])
})

// Closing a drawer brings its own entries into the ledger, and those that agree with it are
// silent. Entries made by hand that take money out of an account are told, and so is an entry that
// only looks like one of the closing.
test('money that leaves an account by hand is told, and what a change of one record makes of another', async () => {
  const { server, businessId, branchId, push, phone, storedWithFirst } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'cashier')
  const [account] = await storedWithFirst('accounts')
  const [asha, bus] = [
    create('employee', { full_name: 'Asha' }),
    create('expense', { category: 'Bus', amount: 9 }),
  ]
  const advance = create('salary_payment', { employee_local_id: asha.local_id, advance_payment: 2000 })
  const drawer = create('cash_register', { register_number: 'REG-1', opened_at: daysFromNow(0) })
  const { new_ids } = await push([asha, bus, advance, drawer])
  const mills = { category: 'Supplier Payment', supplier_id: 7, vendor_name: 'Mills', payment_method: 'cash' }
  const paid = create('expense', { ...mills, amount: 300, cash_register_id: 'REG-1' })
  const closed_at = new Date().toISOString()
  // Under these keys the closing books an expense paid from the drawer, once as paid and once as
  // taken. An entry is measured against the sum that close_postings holds for its key.
  const keys = [`exp:${paid.local_id}`, `taken:exp:${paid.local_id}`]
  // Ahead of its expense, an entry can pay anybody.
  const late = create('expense', { ...mills, amount: 80, cash_register_id: 'REG-1' })
  const lateKeys = [`exp:${late.local_id}`, `taken:exp:${late.local_id}`]
  const close_postings = Object.fromEntries([
    ...keys.map(key => [key, 300]),
    ...lateKeys.map(key => [key, 80]),
  ])
  const mark = { closed_stretch: 'REG-1@opening', register_number: 'REG-1', register_closed_at: closed_at }
  // Money that comes in names the account as its target, anything else as its source. Fields come
  // last and can add the other side or replace the date.
  const entry = (type: string, amount: number, fields = {}) => {
    const side = type === 'Income' ? 'to_account_id' : 'from_account_id'
    const date = formatBusinessDateYmd(closed_at)
    return create('transaction', { type, amount, date, status: 'Completed', [side]: account?.id, ...fields })
  }
  // The payment of 80 arrives ahead of its expense and names supplier 8 where the expense says 7,
  // so it is told. The pair of 300 agrees with its expense and is silent. Income of 70 takes
  // nothing out of an account, while the 40 names the account on both sides and is told.
  await push(
    [
      paid,
      entry('Payment', 80, { ...mark, posting_key: lateKeys[0], supplier_id: 8, supplier_name: 'Mills' }),
      late,
      { ...drawer, action: 'update', data: { status: 'closed', closed_at, closing_cash: 0, close_postings } },
      entry('Income', 80, { ...mark, posting_key: lateKeys[1] }),
      entry('Income', 300, { ...mark, posting_key: keys[1] }),
      entry('Payment', 300, { ...mark, posting_key: keys[0], supplier_id: 7 }),
      entry('Income', 70),
      entry('Income', 40, { from_account_id: account?.id, customer_name: 'Nimal' }),
      entry('Expense', 60, { date: '2024-01-02' }),
      entry('Transfer', 35, { to_account_local_id: 'none', to_account_name: 'Bank' }),
      entry('Expense', 50, { ...mark, posting_key: `cash:${account?.id}` }),
      entry('Expense', 45, {
        ...{ ...mark, register_number: null, cash_register_id: 'REG-1' },
        posting_key: 'cash:0',
      }),
      { ...bus, action: 'update', data: { salary_payment_ref: new_ids[String(advance.local_id)] } },
    ],
    { by },
  )
  // Picks the notices on the ledger and on salary payments. The one for Asha comes about because
  // the last change in the push ties another expense to her payment, which changes that payment as
  // well.
  const told = () =>
    phone.messages
      .flatMap(({ title, body }) => (/^(Ledger|Salary payment)/.test(String(title)) ? body : []))
      .sort()
  const sender = `by ${by.person.username}`
  await expect
    .poll(told, PATIENCE)
    .toEqual([
      `Asha · Rs. 2,000 · ${sender}`,
      `Rs. 35 · Transfer · from Cash · into Bank (not in your lists) · ${sender}`,
      `Rs. 40 · Income · from Cash · into Cash · of Nimal · ${sender}`,
      `Rs. 45 · Expense · from Cash · ${sender}`,
      `Rs. 50 · Expense · from Cash · ${sender}`,
      `Rs. 60 · Expense · from Cash · dated 2024-01-02 · ${sender}`,
      `Rs. 80 · Payment · from Cash · of Mills (not in your lists) · ${sender}`,
    ])
})

// Five hundred categories and one expense wait for records that arrive later. When these come,
// everything is linked at once, and the expense is the last of the crowd. Its link undoes the
// salary payment, and that has to be told in spite of the many before it.
test('what was linked last of a crowd is told as well', async () => {
  const { push, phone } = await shopWithPhone()
  const advance = create('salary_payment', { employee_name: 'Asha', advance_payment: 2000 })
  const { new_ids } = await push([advance])
  const [parent, supplier] = [
    create('category', { category_name: 'All' }),
    create('supplier', { supplier_name: 'Mills' }),
  ]
  const crowd = Array.from({ length: 500 }, (_, index) =>
    create('category', { category_name: `Sort ${index}`, parent_local_id: parent.local_id }),
  )
  const salary_payment_server_id = new_ids[String(advance.local_id)]
  const bus = { category: 'Bus', amount: 9, supplier_local_id: supplier.local_id, salary_payment_server_id }
  await push([...crowd, create('expense', bus)])
  await push([parent, supplier])
  await expect.poll(() => JSON.stringify(phone.messages), PATIENCE).toContain('Salary payment deleted')
})

// Three acts of an admin that matter to the owner: adding value to a voucher, making an account,
// and setting a new password for a colleague.
test('owners hear who fills a gift voucher, and who makes, opens or closes the account of a colleague', async () => {
  const { server, businessId, branchId, owner, push, phone } = await shopWithPhone()
  const [by, mate] = [
    await hire(server, businessId, branchId, 'admin'),
    await hire(server, businessId, branchId, 'cashier'),
  ]
  const made = await owner.call('POST', '/api/v1/gift-vouchers/bulk', { quantity: 1, value: 100 })
  const { code, id } = made.body.vouchers[0]
  await push([sale(0, 1, { items: [], total_amount: 100, gift_voucher_sales: [{ code, amount: 100 }] })])
  // Clears what the sale and the preparations have brought, so that the comparison at the end
  // holds just the three notices.
  phone.messages.length = 0
  const filled = { amount: 900, note: 'Sorry', request_id: crypto.randomUUID() }
  // The same request_id is sent twice and counts once: 100 and 900 make 1,000. Had it been added
  // again, the notice would say 1,900 or come twice.
  for (const _ of [1, 2]) await by.call('POST', `/api/v1/gift-vouchers/${id}/adjust`, filled)
  const username = unique('ghost')
  const account: Sent = {
    entity: 'user',
    action: 'create',
    local_id: 'g',
    data: { username, password: 'secret-1', email: `${username}@shop.test` },
  }
  const opened: Sent = {
    entity: 'user',
    action: 'update',
    entity_id: mate.person.id,
    data: { password: 'secret-2' },
  }
  expect(await push([account, opened], { by })).toMatchObject({ errors: [] })
  const name = by.person.username
  await expect
    .poll(() => phone.messages.map(({ body }) => body).sort(), PATIENCE)
    .toEqual(
      [
        expect.stringMatching(new RegExp(`^Card \\d+ · now Rs. 1,000.00 · was Rs. 100.00 · by ${name}$`)),
        `${mate.person.username} · new password · by ${name}`,
        `${username} · new · by ${name}`,
      ].sort(),
    )
})

// A new name in an account shows in each shop where that person works, so the owners of all of
// them have to hear of it. What an owner has changed himself is not told to him, though it is to
// the owner of the other shop.
test('owners hear who is called otherwise now, wherever he works, and not what they change themselves', async () => {
  const { server, businessId, branchId, push, phone, phoneOf } = await shopWithPhone()
  const [by, mate] = [
    await hire(server, businessId, branchId, 'admin'),
    await hire(server, businessId, branchId, 'cashier'),
  ]
  const other = await newShop(server)
  const otherPhone = await phoneOf(other.owner)
  // Puts the admin into the second shop as a cashier. The first callback locks the person and
  // names the business concerned, the second does the joining with the records it is given.
  await writeRecords(
    server.database,
    async tx => {
      await lockPerson(tx, by.person.id)
      return [other.businessId]
    },
    records =>
      joinBusiness(records, by.person, { business_id: other.businessId, branch_id: null, role: 'cashier' }),
  )
  const employee = create('employee', { name: 'Piyal', full_name: 'Piyal' })
  const call = (full_name: string, { person }: Caller): Sent => ({
    entity: 'user',
    action: 'update',
    entity_id: person.id,
    data: { full_name },
  })
  // Names are set by the owner first, so that the former names are known. His own phone stays
  // silent on these.
  await push([employee, call('Nimal', by), call('Ravi', mate)])
  const name = 'KamaI SiIva'
  const changes = [
    call(name, by),
    call('Saman', mate),
    { ...employee, action: 'update', data: { name, full_name: name } } as const,
  ]
  // The list is sent twice over in one push, and the second time nothing is different any more.
  // Who renames himself is told under his former name, and what he does after that under the new
  // one.
  expect(await push([...changes, ...changes], { by })).toMatchObject({ errors: [] })
  const toldTo = ({ messages }: typeof phone) =>
    messages.flatMap(({ title, body }) => (title === 'Staff renamed' ? body : [])).sort()
  await expect
    .poll(() => toldTo(phone), PATIENCE)
    .toEqual([
      `${name} · was Nimal · by Nimal`,
      `${name} · was Piyal · by ${name}`,
      `Saman · was Ravi · by ${name}`,
    ])
  await expect
    .poll(() => toldTo(otherPhone), PATIENCE)
    .toEqual([`${name} · was Nimal · by Nimal`, expect.stringMatching(/^Nimal · was /)])
})

// Deleting a branch, changing how the online shop is paid, an expense and a deleted bill, all by
// an admin. The expense claims to be old and given back after a loss, which keeps nothing from
// being told.
test('owners hear what an admin does to the shop and its money, however old he says that it is', async () => {
  const { server, businessId, branchId, owner, push, phone } = await shopWithPhone()
  const admin = await hire(server, businessId, branchId, 'admin')
  const form = { business_id: businessId, branch_name: 'Galle' }
  const { id } = (await owner.call('POST', '/api/v1/branches/branches', form)).body.data
  await admin.call('DELETE', `/api/v1/branches/branches/${id}`)
  const bank = { id: 'b', name: 'Bank', icon: '', description: '', instructions: 'Account 1' }
  const settings = `/api/v1/shopfront-manage/settings?business_id=${businessId}`
  await admin.call('PATCH', settings, { payment_options: [bank] })
  const old = { created_at: '2026-01-01T00:00:00Z', is_recovered: true }
  const bill = sale(0, 1)
  await push(
    [
      create('expense', { amount: 900, category: 'Tea', ...old }),
      bill,
      { ...bill, action: 'delete', data: {} },
    ],
    { by: admin },
  )
  const titles = () => phone.messages.map(({ title }) => String(title).split(' · ')[0]).toSorted()
  await expect.poll(titles, PATIENCE).toEqual(['Bill deleted', 'Branch deleted', 'Expense', 'Online shop'])
})

// A new password ends the other sessions of the account, and with them the session that the phone
// belongs to. The notice on the change still has to reach that phone, since it may be the only
// sign that somebody else has made it.
test("an owner's phone hears what his account signs in with now, though a new password signs it out", async () => {
  const { server, owner, push, place, phone } = await shopWithPhone()
  const { database } = server
  const { person } = owner
  const current_password = 'his own'
  const number = `77${String(Math.random()).slice(2, 9)}`
  // Gives the person a password that is known here, because a change of how he signs in has to
  // state the present one.
  await database.query('insert into passwords values ($1, $2)', [
    person.id,
    await hashSecret(current_password),
  ])
  const scope = { businessId: place.business_id, branchId: place.branch_id }
  // A second session of the same person, from which the changes are made. The session of the phone
  // is thereby another one, and the last line shows that it has ended: status 401.
  const till = callerOf(server, person, await openSession(database, person.id, scope))
  const change = (data: object): Sent => ({
    ...{ entity: 'user', action: 'update', entity_id: person.id },
    data: { current_password, ...data },
  })
  // The name alone is no change of how he signs in and brings no such notice. It does count for
  // the other two, which already call him Nimal.
  const changes = [{ full_name: 'Nimal' }, { phone: `0${number}` }, { password: 'another' }].map(change)
  expect(await push(changes, { by: till })).toMatchObject({ errors: [] })
  await expect
    .poll(
      () => phone.messages.flatMap(({ title, body }) => (title === 'Sign-in changed' ? body : [])),
      PATIENCE,
    )
    .toEqual([`Nimal · new mobile number +94${number}`, 'Nimal · new password'])
  expect((await owner.call('GET', '/api/v1/auth/me')).status).toBe(401)
})

// Three changes by a manager to the account of a cashier. They reach it by different ids, the last
// one naming it as business_user_id, and each has to be told with the one who made it.
test('owners hear by whom a colleague signs in otherwise, or has other rights', async () => {
  const { server, businessId, branchId, push, phone } = await shopWithPhone()
  const by = await hire(server, businessId, branchId, 'manager')
  const { person } = await hire(server, businessId, branchId, 'cashier')
  // The rights hang on the row that ties the person to the shop and not on the person, so the id
  // of that row is needed.
  const [place] = await server.database.query<{ id: number }>(
    `select id from business_users where business_id = $1 and data->>'user_id' = $2`,
    [businessId, String(person.id)],
  )
  const number = `77${String(Math.random()).slice(2, 9)}`
  const items = [{ resource: 'products', can_view: true }]
  const changes: Sent[] = [
    {
      entity: 'user',
      action: 'update',
      entity_id: person.id,
      data: { phone: `0${number}`, password: 'another' },
    },
    { entity: 'user_permission', action: 'update', entity_id: place?.id, data: { items } },
    // By another name of his id.
    { entity: 'user', action: 'update', data: { business_user_id: person.id, password: 'one more' } },
  ]
  expect(await push(changes, { by })).toMatchObject({ errors: [] })
  const who = `by ${by.person.username}`
  await expect
    .poll(() => phone.messages.map(({ title, body }) => `${title}: ${body}`).sort(), PATIENCE)
    .toEqual([
      `Sign-in changed: ${person.username} · new password · ${who}`,
      `Sign-in changed: ${person.username} · new password · new mobile number +94${number} · ${who}`,
      `Staff account: ${person.username} · other rights · ${who}`,
    ])
})

// Somebody who comes in by an invitation is told with a sign of who he is. Of a number that was
// proved only the last four digits are shown, and where none was proved the notice says so. The
// owner hears of his own invitations, too.
test('owners hear who has come in by an invitation, also by their own', async () => {
  const { server, owner, businessId, branchId, phone } = await shopWithPhone()
  const admin = await hire(server, businessId, branchId, 'admin')
  for (const [by, proved, mobile] of [
    [admin, '+94771234567', 'mobile number …4567'],
    [owner, null, 'mobile number not proved'],
  ] as const) {
    const guest = await newPerson(server)
    await server.database.query('update people set proved_phone = $2 where id = $1', [
      guest.person.id,
      proved,
    ])
    await by.call('POST', `/api/v1/branches/branches/${branchId}/access/invite`, {
      query: guest.person.email,
      role: 'admin',
    })
    await acceptInvitation(guest, branchId)
    const { username } = guest.person
    await expect
      .poll(() => phone.messages.at(-1), PATIENCE)
      .toMatchObject({
        title: 'Branch shared',
        body: `${username} · ${mobile} · admin · shop main branch · by ${by.person.username}`,
      })
  }
})

// Two vouchers are made but not sold, and a bill is paid with each. One is sold a day later, as
// when the till that sold it was offline, and only the other is told, once.
test('what was paid by a gift voucher that nobody has sold a day later is told once', async () => {
  const { server, owner, push, phone } = await shopWithPhone()
  const { vouchers } = (await owner.call('POST', '/api/v1/gift-vouchers/bulk', { quantity: 2, value: 900 }))
    .body
  const [unsold, sold] = vouchers.map(({ code }: { code: string }) => code)
  const spend = (sale_number: string, code: string) =>
    sale(0, 1, {
      ...{ sale_number, total_amount: 900, payment_method: 'gift_voucher' },
      gift_vouchers: [{ code, amount: 900 }],
    })
  const passEvening = eveningsOf(server)
  await passEvening()
  await push([spend('unsold', unsold), spend('sold', sold)])
  await passEvening()
  const paid = { total_amount: 900, payment_method: 'cash', payments: [{ method: 'cash', amount: 900 }] }
  // The sale of the second voucher arrives between the two evenings, within the time that is left
  // for it.
  await push([sale(0, 1, { ...paid, items: [], gift_voucher_sales: [{ code: sold, amount: 900 }] })])
  for (const _ of [1, 2]) await passEvening()
  const told = phone.messages.filter(({ title }) =>
    String(title).startsWith('Paid by a voucher whose sale has not come'),
  )
  expect(told).toMatchObject([{ body: expect.stringMatching(/^Rs. 900 · sent by .* · Bill unsold$/) }])
})

// Endpoints come from the client, and the server sends requests to them. Plain http, a local name,
// inner ranges and hosts written as a bare number are refused with 422, and the list afterwards
// still holds just the phone that was subscribed before.
test('only public addresses are kept, and only while they answer', async () => {
  const { owner, phone } = await shopWithPhone()
  const endpoints = async () => (await owner.call('GET', `${PATH}/subscription-status`)).body.endpoints
  for (const endpoint of [
    'http://push.example.com/a',
    'https://localhost/a',
    'https://10.0.0.1/a',
    'https://[::1]/a',
    'https://2130706433/a',
    'https://db.internal/a',
  ])
    expect(
      (await owner.call('POST', `${PATH}/subscribe`, { ...phone.subscription, endpoint })).status,
      endpoint,
    ).toBe(422)
  expect(await endpoints()).toEqual([phone.subscription.endpoint])

  // Each of these signs takes four bytes in UTF-8, so the body has 20,000 bytes. What arrives must
  // stay below 3,000, so the text is shortened by its size in bytes on the way.
  const send = () => owner.call('POST', `${PATH}/send`, { title: 'Test', body: '𝄞'.repeat(5000) })
  expect((await send()).status).toBe(200)
  expect(Buffer.byteLength(JSON.stringify(phone.messages[0]))).toBeLessThan(3000)
  // The status 410 says that a subscription is gone for good. The sending then has no device left
  // and answers 502, and the endpoint is no longer listed.
  phone.status = 410
  expect((await send()).status).toBe(502)
  expect(await endpoints()).toEqual([])
})
