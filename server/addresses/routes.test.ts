/*
 * Drives the print-address routes as a signed-in owner and as the owner of another shop. The first
 * two tests look at what is stored when the same thing arrives twice, late or from two devices at
 * once. The last two hold the work down for long lists of prints and for large address books.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { newShop } from '../accounts/testing'
import { testServer } from '../testing'

const PATH = '/api/v1/print-addresses'
/**
 * The small "x" shows that a phone keeps its letters as typed, while the other texts are put into
 * capitals.
 */
const lanka = { shop_name: ' lanka stores ', street: '1 main st', city: 'galle', phone: '077 1x' }

test('an address is stored once, in capitals, and for its own business only', async () => {
  const server = await testServer()
  const [{ owner }, { owner: stranger }] = [await newShop(server), await newShop(server)]
  const { address } = (await owner.call('POST', PATH, lanka)).body
  expect(address).toMatchObject({ shop_name: 'LANKA STORES', city: 'GALLE', phone: '077 1x' })
  const addresses = [lanka, { shop_name: 'b' }, { shop_name: 'B' }]
  // Six entries arrive in two imports at once, but only one address is new: lanka is stored
  // already, and "b" and "B" are equal in capitals.
  await Promise.all([1, 2].map(() => owner.call('POST', `${PATH}/import`, { addresses })))
  expect((await owner.call('POST', PATH, lanka)).body.address).toEqual(address)

  expect((await stranger.call('PUT', `${PATH}/${address.id}`, { shop_name: 'x' })).status).toBe(404)
  await stranger.call('DELETE', `${PATH}/${address.id}`)
  expect((await stranger.call('GET', PATH)).body.addresses).toEqual([])
  expect((await owner.call('GET', PATH)).body.addresses).toMatchObject([address, { shop_name: 'B' }])

  await owner.call('DELETE', `${PATH}/${address.id}`)
  expect((await owner.call('GET', PATH)).body.addresses).toHaveLength(1)
})

test('a print that arrives late or twice stands once, in its place', async () => {
  const { owner } = await newShop(await testServer())
  const first = { shop_name: 'A', box_count: 4, printed_at: '2026-01-01 09:00:00' }
  const second = { shop_name: 'A', box_count: 3, start_box: 5, printed_at: '2026-01-02 09:00:00' }
  // The later print comes first, and the second list repeats it along with the earlier one.
  for (const items of [
    [second, { shop_name: 'B' }],
    [first, second],
  ])
    await owner.call('POST', `${PATH}/print-log`, { items })
  // The name decodes to " a" and must find "A" after trimming. The ends follow from start and
  // count: 5 + 3 - 1 = 7 and 1 + 4 - 1 = 4.
  const { history } = (await owner.call('GET', `${PATH}/history?shop_name=%20a`)).body
  expect(history).toMatchObject([
    { ...second, end_box: 7 },
    { ...first, end_box: 4 },
  ])
})

test('a list of prints reads the clock of the business once', async () => {
  const { owner } = await newShop(await testServer())
  const clock = vi.spyOn(Date.prototype, 'toLocaleString')
  onTestFinished(() => clock.mockRestore())
  const items = Array.from({ length: 100 }, (_, at) => ({ shop_name: 'A', start_box: at + 1 }))
  await owner.call('POST', `${PATH}/print-log`, { items })
  expect(clock).toHaveBeenCalledTimes(1)
  expect((await owner.call('GET', `${PATH}/history`)).body.history).toHaveLength(100)
})

test('a new address does not wait for all others to be read, also where they have its name', async () => {
  const server = await testServer()
  const { owner, businessId } = await newShop(server)
  // All 30,000 rows share the name "X", which is what "x" becomes, so a search by name alone would
  // have to go through them all.
  await server.database.query(
    `insert into print_addresses (business_id, shop_name, street, city, phone)
     select $1, 'X', number || repeat('A', 200), repeat('B', 200), '' from generate_series(1, 30000) number`,
    [businessId],
  )
  const timeOf = async (work: () => Promise<unknown>) => {
    const start = performance.now()
    await work()
    return performance.now() - start
  }
  const reading = await timeOf(async () =>
    expect((await owner.call('GET', PATH)).body.addresses).toHaveLength(30_000),
  )
  const saving = await timeOf(async () => {
    for (const shop_name of ['x', 'y', 'z']) await owner.call('POST', PATH, { shop_name })
  })
  // Reading the whole book on the same machine is the measure, so no fixed number of milliseconds
  // has to suit each computer.
  expect(saving).toBeLessThan(reading)
})
