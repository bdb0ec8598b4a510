/*
 * Tests what one device's edit brings to the others without waiting for the stored change, and
 * what the server tells by itself. openShop connects cashiers and the owner, and each test sends
 * messages from one socket and looks at what waits at the rest. Since absence is hard to prove, a
 * message that must arrive is usually sent after those that must not, and has to be the first one
 * to come. The last test drives Relays alone, with a made-up database.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { FIELD_FORMS } from '../../../common/records/fieldForms'
import { isToldByServer, KINDS, type Kind, kindNamed } from '../../../common/records/kinds'
import { type Caller, hire, newShop } from '../../accounts/testing'
import type { Database } from '../../database/database'
import { writeRecords } from '../../records/write'
import { testServer, unique } from '../../testing'
import type { StreamDevice } from './device'
import { Relays } from './relay'
import { catchUp, emptyCopy } from './testing'

/** A shop of two branches, with cashiers at devices that are up to date. */
async function openShop() {
  const server = await testServer()
  const address = await server.listen()
  const shop = await newShop(server)
  const { owner, businessId: business_id, branchId: branch_id } = shop
  const answer = await owner.call('POST', '/api/v1/branches/branches', { business_id, branch_name: 'Second' })
  const second: number = answer.body.data.id
  // Two cashiers work in the first branch and one in the second, so a test can tell apart the same
  // person, the same branch and another branch.
  const staff = [
    await hire(server, business_id, branch_id, 'cashier'),
    await hire(server, business_id, branch_id, 'cashier'),
    await hire(server, business_id, second, 'cashier'),
  ] as const
  const connect = async (caller: Caller) => ({
    caller,
    socket: await catchUp(address, caller, { ...emptyCopy(), since: '2026-01-01T00:00:00' }),
  })
  const devices = {
    till: await connect(staff[0]),
    other: await connect(staff[1]),
    elsewhere: await connect(staff[2]),
    /** The second one of whoever stands at the till. */
    phone: await connect(staff[0]),
  }
  // Both belong to the owner, so what one of them relays can be seen at the other.
  const [office, home] = [await connect(owner), await connect(owner)]
  return {
    server,
    address,
    database: server.database,
    business_id,
    branch_id,
    second,
    office,
    home,
    ...devices,
  }
}

test('an edit goes straight to the other devices of whoever may write it, and to nobody else', async () => {
  const { server, address, business_id, branch_id, second, till, phone, other, elsewhere } = await openShop()
  const stranger = await newShop(server)
  const strange = await catchUp(address, stranger.owner, { ...emptyCopy(), since: '2026-01-01T00:00:00' })

  // The relay_id repeats the entity, and later fields of data win over the shop's own business and
  // branch.
  const relay = (entity: string, data: object) => ({
    type: 'relay_change',
    entity,
    action: 'update',
    entity_id: 5,
    data: { business_id, branch_id, ...data },
    relay_id: entity,
  })
  // A stranger tries it twice: with this shop's business, and with his own business but a branch
  // of this shop.
  strange.send(relay('product', {}))
  strange.send(relay('customer', { business_id: stranger.businessId }))
  till.socket.send(relay('user_permissions', {}))
  // The cashier belongs to the first branch, so an edit that names the second one must go nowhere.
  till.socket.send(relay('product', { branch_id: second }))
  // Without a branch it would reach all, and make a Cashier Admin where he may not enter.
  const { record: far } = await writeRecords(server.database, business_id, records =>
    records.create('employees', { business_id, branch_id: second }),
  )
  till.socket.send({ ...relay('employee', { branch_id: 0, is_cashier_admin: 1 }), entity_id: far.id })
  // Money is the server's to tell, and so are new records and balances.
  for (const entity of ['sale', 'customer_payment', 'stock_movement'])
    till.socket.send(relay(entity, { amount: 5 }))
  for (const action of ['create', 'update'])
    till.socket.send({ ...relay('held_bill', {}), action, entity_id: 'new' })
  const held = relay('held_bill', { total: 5 })
  // These three fields must be taken out while the rest of the bill passes: the phone is expected
  // to get exactly held, without them.
  const secret = { pos_cashier_pin: '1234', pos_cashier_pin_hash: '$2b', current_balance: 9 }
  till.socket.send({ ...held, data: { ...held.data, ...secret } })
  // Whoever made a record is no matter of an edit.
  till.socket.send(relay('customer', { created_by: 1 }))

  // All refused edits were sent before this one from the same till, so any that slipped through
  // would come first here and fail the comparison.
  expect(await phone.socket.next('relay_change')).toEqual(held)
  expect(await phone.socket.next('relay_change')).toEqual(relay('customer', {}))
  // The till gets no echo of its own edits, and even a cashier of the same branch hears nothing,
  // since he is another person.
  for (const { waiting } of [till.socket, phone.socket, strange, other.socket, elsewhere.socket])
    expect(waiting.filter(message => message.type === 'relay_change')).toEqual([])
})

test('of tens of thousands of fields three hundred are passed on', async () => {
  const { till, phone } = await openShop()
  // The fields have made-up names and the data lacks business and branch, yet the edit still
  // arrives, cut to 300 fields.
  const fields = Object.fromEntries(Array.from({ length: 30_000 }, (_, at) => [`field ${at}`, at]))
  till.socket.send({ type: 'relay_change', entity: 'product', action: 'update', entity_id: 5, data: fields })
  const { data } = await phone.socket.next('relay_change')
  expect(Object.keys(data as object)).toHaveLength(300)
})

test('neither a relay nor a push brings a page what it cannot draw', async () => {
  const { database, business_id, branch_id, office, home } = await openShop()
  const { carried, ...kinds } = FIELD_FORMS
  for (const [kind, text] of Object.entries(kinds)) {
    // It picks the names whose form consists of the letters t, n and y only: 'note:tn price:d'
    // would give just note. Names listed in carried and those ending in _id are left out.
    const texts = [...text.matchAll(/\b([a-z]\w*):[tny]+(?= |$)/g)]
      .map(([, name = '']) => name)
      .filter(name => !carried.includes(`${name}:`) && !name.endsWith('_id'))
    if (!kindNamed(kind) || !KINDS[kind as Kind].pushedAs) continue
    // Each of these fields gets an object where the page expects something that it can draw.
    const odd = Object.fromEntries(texts.map(name => [name, { a: 1 }]))
    const change = {
      entity: kind,
      action: 'create',
      local_id: unique(kind),
      data: { business_id, branch_id, ...odd },
    }
    // Kinds that only the server may tell are not relayed, so waiting for one here would never
    // end; they are tested by the push alone.
    if (!isToldByServer(kind as Kind)) {
      office.socket.send({ type: 'relay_change', ...change, action: 'update', entity_id: 5 })
      const told = (await home.socket.next('relay_change')).data as Record<string, unknown>
      expect(
        texts.filter(name => told[name]),
        kind,
      ).toEqual([])
    }

    // The same change now takes the other way, to be stored. Its unique local_id finds the row
    // again.
    await office.caller.call('POST', '/api/v1/sync/push', { changes: [change] })
    const rows = await database.query<{ data: Record<string, unknown> }>(
      'select data from records where business_id = $1 and kind = $2 and local_id = $3',
      [business_id, kind, change.local_id],
    )
    // In JavaScript typeof null is 'object' too, so null is let through explicitly.
    for (const { data } of rows)
      expect(
        texts.filter(name => typeof data[name] === 'object' && data[name] !== null),
        kind,
      ).toEqual([])
  }
})

test('a print job reaches the person and the device that it names', async () => {
  const { till, other, elsewhere } = await openShop()
  // The sender claims to be user 1, and the server must put the real one in its place. Five
  // million characters show that a large job still passes.
  const job = {
    target_user_id: other.caller.person.id,
    sender_user_id: 1,
    print_data: 'x'.repeat(5_000_000),
  }
  const command = { type: 'relay_change', entity: 'print_command', action: 'cash_open', entity_id: 'c' }
  // This job names a device that the receiver does not have. It goes first, so if it were
  // delivered, the comparison below would meet it instead of the second one.
  till.socket.send({ ...command, data: { ...job, target_device_id: 'his other till' } })
  till.socket.send({ ...command, data: job })
  expect(await other.socket.next('relay_change')).toEqual({
    ...command,
    data: { ...job, sender_user_id: till.caller.person.id },
  })
  expect(elsewhere.socket.waiting.filter(message => message.type === 'relay_change')).toEqual([])
})

test('print jobs without an end reach nobody, and keep no other one away', async () => {
  const { till, office, other } = await openShop()
  const command = { type: 'relay_change', entity: 'print_command', action: 'cash_open' }
  const data = { target_user_id: other.caller.person.id }
  till.socket.send({
    ...command,
    entity_id: 'endless',
    data: { ...data, print_data: 'x'.repeat(31_000_000) },
  })
  // The pong shows that the server has got past the huge message and that the till is still
  // connected.
  till.socket.send({ type: 'ping' })
  await till.socket.next('pong')
  office.socket.send({ ...command, entity_id: 'short', data })
  expect(await other.socket.next('relay_change')).toMatchObject({ entity_id: 'short' })
})

test('whoever loses his place hears no more, and a right that he loses is gone on all devices', async () => {
  const { database, business_id, branch_id, till, other } = await openShop()
  // Rights hang on the membership and not on the person, so its id is looked up first; ->> gives
  // text, hence the cast.
  const [member] = await database.query<{ id: number }>(
    `select id from business_users where (data->>'user_id')::bigint = $1`,
    [till.caller.person.id],
  )
  const place = { business_id, id: member?.id ?? 0 }
  await writeRecords(database, business_id, records =>
    records.update('user_permissions', place, {
      items: [{ module: 'pos', action: 'refund', is_granted: false }],
    }),
  )
  // Both cashiers hear of it, though it concerns only one. The whole set comes with _replace_set,
  // so a device drops what is not in it.
  for (const { socket } of [till, other])
    expect(await socket.next('changes_batch')).toMatchObject({
      rows: [
        {
          entity: 'user_permissions',
          action: 'update',
          entity_id: place.id,
          data: {
            _replace_set: true,
            business_user_id: place.id,
            items: [{ action: 'refund', is_granted: false }],
          },
        },
      ],
    })

  // The membership ends before the product is made, within one write, so the product must not
  // reach the till even though its socket was open at the start.
  await writeRecords(database, business_id, async records => {
    await records.delete('business_users', place)
    await records.create('products', { business_id, branch_id, product_name: 'secret' })
  })
  // 1008 is the WebSocket code for a breach of policy.
  expect(await till.socket.closed).toBe(1008)
  expect(JSON.stringify(till.socket.waiting)).not.toContain('secret')
  expect(await other.socket.next('changes_batch')).toMatchObject({ rows: [{}, {}] })
})

test('what waits in one business holds up no other', async () => {
  const asked: unknown[] = []
  let hear = (_notice: string) => {}
  const database = {
    listen: async (_channel: string, onMessage: typeof hear) => {
      hear = onMessage
    },
    // It notes the id asked for, and the query for id 1 never ends, as if that business were
    // stuck.
    query: (_sql: string, [id]: unknown[]) => {
      asked.push(id)
      return id === 1 ? new Promise(() => {}) : Promise.resolve([])
    },
  } as unknown as Database
  const relays = new Relays(database, new Set([{} as StreamDevice]), () => true)
  // Registered before anything can fail, so the relays are closed in any case.
  onTestFinished(() => relays.close())
  await relays.open()
  // A notice is the business and an id. In business 7, id 2 waits behind the stuck 1 and is never
  // asked for, while 3 and 4 of business 8 go through: 1, 3, 4.
  for (const notice of ['7:1', '7:2', '8:3', '8:4']) hear(notice)
  await vi.waitFor(() => expect(asked).toEqual([1, 3, 4]))
})
