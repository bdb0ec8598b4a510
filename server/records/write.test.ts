/*
 * Exercises `writeRecords` through a running test database: how change numbers and times are
 * given, who waits for whose lock, what a repeated create, an update and a failure leave behind.
 * The tests take new businesses from `newShop`, so their change numbers begin at 1 whatever other
 * tests have stored. Overlapping writers are staged with promises that hold one transaction open
 * while others begin. Results are read back through `database`, outside the writing transaction,
 * and so show what has been committed.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { askFor } from '../database/askers'
import { isContention, type Queries } from '../database/database'
import { testServer } from '../testing'
import { findRecord, listRecords } from './read'
import { newBusinessId, type RecordWriter, writeRecords } from './write'

const newShop = async () => {
  const { database } = await testServer()
  const shop = await database.transaction(newBusinessId)
  return { database, shop }
}
/**
 * `business_user_id` doubles as a mark of the writer: `readNumbers` gives it back as `who`, as
 * text, so writer 1 appears as '1'.
 */
const grantsOf = (business_id: number, business_user_id: number, local_id: string | null = null) => ({
  business_id,
  local_id,
  business_user_id,
  items: [],
})
const readNumbers = (queries: Queries, shop: number) =>
  queries.query<{ change_no: number; changed_at: Date; who: string }>(
    `select change_no, changed_at, data->>'business_user_id' as who
       from records where business_id = $1 order by change_no`,
    [shop],
  )

test('numbers and times follow the commits, not the starts', async () => {
  const { database, shop } = await newShop()
  const write = (who: number) => (records: RecordWriter) =>
    records.create('user_permissions', grantsOf(shop, who))

  // The first one has the lock and takes its time; the others began meanwhile.
  let goOn = () => {}
  const pause = new Promise<void>(resolve => {
    goOn = resolve
  })
  let slow = Promise.resolve()
  // Resolves once the first writer holds the lock and has stored a record, so writers 3 and 4
  // surely come after it.
  await new Promise<void>(hasLock => {
    slow = writeRecords(database, shop, async records => {
      await write(1)(records)
      hasLock()
      await pause
      await write(2)(records)
    })
  })
  const waiting = [3, 4].map(who => writeRecords(database, shop, write(who)))
  await new Promise(resolve => setTimeout(resolve, 50))
  // Record 1 is inserted by now but not committed, so nobody outside sees it.
  expect(await readNumbers(database, shop)).toEqual([])
  goOn()
  await Promise.all([slow, ...waiting])

  const rows = await readNumbers(database, shop)
  expect(rows.map(row => row.change_no)).toEqual([1, 2, 3, 4])
  // Which of 3 and 4 comes first is left open; the two records of the slow writer must stand
  // together before both.
  expect(rows.slice(0, 2).map(row => row.who)).toEqual(['1', '2'])
  const times = rows.map(row => row.changed_at.getTime())
  // All changes of one transaction share its time, and the next transaction takes at least the
  // last time plus 1 ms. Four rows therefore have three times, even if all were written within one
  // millisecond.
  expect(times[0]).toBe(times[1])
  expect(new Set(times).size).toBe(3)
  expect(times).toEqual(times.toSorted((a, b) => a - b))
})

test('others write while many changes of one business wait for each other', async () => {
  const { database, shop } = await newShop()
  const other = await database.transaction(newBusinessId)
  const write = (business: number) => (records: RecordWriter) =>
    records.create('user_permissions', grantsOf(business, 1))
  // The inner write is a transaction of its own, begun while the outer one holds `shop`. If those
  // waiting for `shop` used up what it needs to run, neither could ever end.
  const first = writeRecords(database, shop, () => writeRecords(database, other, write(other)))
  // Whoever they are.
  const others = Array.from({ length: 40 }, (_, number) =>
    askFor([number < 20 ? 'shop' : `person ${number}`], () => writeRecords(database, shop, write(shop))),
  )
  await Promise.all([first, ...others])
  expect(await readNumbers(database, other)).toHaveLength(1)
})

test('a change of several shops keeps none of them waiting for another', async () => {
  const { database, shop } = await newShop()
  const { shop: busy } = await newShop()
  await writeRecords(database, busy, async () => {
    const both = writeRecords(
      database,
      async () => [shop, busy],
      async () => {},
    )
    // Attached before anything else is awaited, so that the rejection finds a handler. Each
    // attempt gives up a lock after 100 ms and pauses 50 ms; once 3000 ms have passed, the error
    // comes through.
    const hasFailed = expect(both).rejects.toSatisfy(isContention)
    const begun = performance.now()
    await writeRecords(database, shop, async () => {})
    expect(performance.now() - begun).toBeLessThan(1000)
    await hasFailed
    // Nor for long whoever is locked before it, as for a new member of its staff.
    const more = writeRecords(database, { id: busy, before: async () => {} }, async () => {})
    // The form with `before` sets the same limit of 100 ms as the function does.
    await expect(more).rejects.toSatisfy(isContention)
  })
})

test('a create that is sent again finds its record, also a deleted one, and changes nothing', async () => {
  const { database, shop } = await newShop()
  const create = () =>
    writeRecords(database, shop, records =>
      records.create('user_permissions', grantsOf(shop, 7, 'made-on-a-till')),
    )
  const [one, other] = await Promise.all([create(), create()])
  // Either call may get the lock first. The later one looks for the `local_id` only when it has
  // the lock, and so finds the committed record.
  expect([one.isNew, other.isNew].sort()).toEqual([false, true])
  expect(other.record).toEqual(one.record)

  const deleted = await writeRecords(database, shop, records =>
    records.delete('user_permissions', one.record),
  )
  // The search by `local_id` does not ask for `deleted_at`, whereas `listRecords` leaves deleted
  // records out.
  expect((await create()).record).toEqual(deleted)
  expect(await listRecords(database, 'user_permissions', shop)).toEqual([])
})

test('an update keeps what it does not name, unknown fields and the identity', async () => {
  const { database, shop } = await newShop()
  const { record } = await writeRecords(database, shop, records =>
    records.create('user_permissions', { ...grantsOf(shop, 7, 'a'), colour: 'red' } as never),
  )
  // `id`, `business_id` and `local_id` are dropped before the update. `branch_id` gets through
  // because this kind is marked `everyBranch`; for others the stored one would stay.
  const changes = { business_user_id: 8, id: 1, business_id: 1, local_id: 'b', branch_id: 5 }
  const updated = await writeRecords(database, shop, records =>
    records.update('user_permissions', record, changes),
  )
  expect(updated).toEqual({
    ...record,
    colour: 'red',
    business_user_id: 8,
    branch_id: 5,
    updated_at: updated.updated_at,
  })
  // ISO times in UTC of equal length sort as text just as they do as times.
  expect(updated.updated_at > record.updated_at).toBe(true)

  // `record` is outdated here, which does no harm: `update` takes only its ids and reads the
  // stored one again. So the time kept is that of `updated`.
  const stock = await writeRecords(database, shop, records =>
    records.update('user_permissions', record, { items: [] }, { keepUpdatedAt: true }),
  )
  expect(stock.updated_at).toBe(updated.updated_at)
})

test('what was written is forgotten, also while its notice waits behind slow questions', async () => {
  const { database, shop } = await newShop()
  const who = ['a person']
  const slow = askFor(who, () => Promise.all([1, 2, 3, 4].map(() => database.query('select pg_sleep(2)'))))
  // `sent` lives in this function alone, and `void` keeps the created record out of the result.
  // After the return, only something left over from the write could still hold it.
  const store = async () => {
    const sent = grantsOf(shop, 1)
    await askFor(who, () =>
      writeRecords(database, shop, async records => void (await records.create('user_permissions', sent))),
    )
    return new WeakRef(sent)
  }
  const sent = await store()
  // A new `WeakRef` keeps its target alive until the current job ends, so collecting at once would
  // prove nothing.
  await sleep(100)
  setFlagsFromString('--expose-gc')
  // The flag set while running adds `gc` to contexts made afterwards, not to this one.
  runInNewContext('gc')()
  expect(sent.deref()).toBeUndefined()
  await slow
})

test('a failure leaves no record and no number, and the next writer goes on', async () => {
  const { database, shop } = await newShop()
  const failing = writeRecords(database, shop, async records => {
    await records.create('user_permissions', grantsOf(shop, 1))
    throw new Error('out of paper')
  })
  await expect(failing).rejects.toThrow('out of paper')
  const heard: string[] = []
  // Listening starts before the write, as a notice is not kept for late listeners. `writeRecords`
  // does not wait for its notice either, hence the polling below.
  await database.listen('records', message => heard.push(message))
  const { record } = await writeRecords(database, shop, records =>
    records.create('user_permissions', grantsOf(shop, 2)),
  )
  // The failed writer had taken number 1, but the counter is stored only after `work` succeeds, so
  // 1 is given again.
  expect((await readNumbers(database, shop)).map(row => row.change_no)).toEqual([1])
  expect(await findRecord(database, 'user_permissions', shop, record.id)).toEqual(record)
  await expect.poll(() => heard).toContain(`${shop}:1`)
})

test('a business that is not locked cannot be written to', async () => {
  const { database, shop } = await newShop()
  const other = await database.transaction(newBusinessId)
  const write = writeRecords(database, shop, records =>
    records.create('user_permissions', grantsOf(other, 1)),
  )
  // `other` exists, but taking its next change number throws before the insert is sent. The id
  // below has no row in `change_counters`, so there the locking itself fails.
  await expect(write).rejects.toThrow('not locked')
  await expect(writeRecords(database, 999_999_999, async () => {})).rejects.toThrow('no business')
})
