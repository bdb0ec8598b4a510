/*
 * Runs the database module against a real PostgreSQL: how values are parsed, transactions, limits
 * on memory and connections, notices and reading ahead. Most tests connect with a pool or byte
 * limit small enough to reach on purpose, and close it at the end.
 */
import { expect, inject, test, vi } from 'vitest'
import { askFor } from './askers'
import { connectDatabase, isTaken, isUnreachable, type Queries } from './database'
import { readAhead } from './readAhead'

test('numbers and days arrive as such, and a transaction is stored whole or not at all', async () => {
  const database = connectDatabase({ ...inject('testDatabase'), max: 2 })
  // By default the driver hands over bigint and numeric as text and a date as a `Date`; the
  // parsers set in the module change that. `count(*)` is a bigint, too.
  expect(
    await database.query(`select 12345678901::bigint as id, 1.25 as price, array[1::bigint, null] as ids,
                                 date '2026-01-02' as day, count(*) from generate_series(1, 3)`),
  ).toEqual([{ id: 12345678901, price: 1.25, ids: [1, null], day: '2026-01-02', count: 3 }])

  await database.query('create schema trial; create table trial.once (id int primary key)')
  const twice = database.transaction(async tx => {
    await tx.query('insert into trial.once values (1)')
    await tx.query('insert into trial.once values (1)')
  })
  await expect(twice).rejects.toSatisfy(error => isTaken(error, 'once_pkey'))
  // A caller that swallows the refusal must not believe that the rest was stored.
  const swallowed = database.transaction(async tx => {
    await tx.query('insert into trial.once values (2)')
    await tx.query('insert into trial.once values (2)').catch(() => {})
  })
  await expect(swallowed).rejects.toThrow('rolled back')
  // Neither the 1 nor the 2 is left, although the first insert of each transaction had succeeded.
  expect(await database.query('select * from trial.once')).toEqual([])
  await database.close()
})

test('an answer that would fill the memory ends itself, and nobody else', async () => {
  const database = connectDatabase({ ...inject('testDatabase'), max: 1 }, 1_000_000)
  const long = (count: number) =>
    database.query(`select repeat('a', 10000) as text from generate_series(1, ${count})`)
  // 60 rows of 10,000 letters are about 600,000 bytes and fit under the limit of 1,000,000; 1000
  // rows are ten times the limit.
  expect(await long(60)).toHaveLength(60)
  await expect(long(1000)).rejects.toSatisfy(isUnreachable)
  // Fits again because finished answers are no longer counted, and the pool replaces the
  // connection that was cut.
  expect(await long(60)).toHaveLength(60)
  // A transaction holds what it has read.
  const thrice = database.transaction(async tx => {
    // Inside a transaction the bytes add up: 400,000, then 800,000, and the third answer passes
    // the limit.
    for (let times = 0; times < 3; times++) await tx.query("select repeat('a', 400000)")
  })
  await expect(thrice).rejects.toSatisfy(isUnreachable)
  await database.close()
})

test('one value that is too long ends its question before it is put together', async () => {
  const read = vi.fn(String)
  // Puts the spy in place of all parsers, so its calls count the values that were put together.
  const types = { getTypeParser: () => read }
  const database = connectDatabase({ ...inject('testDatabase'), types, max: 1 }, 1_000_000)
  const long = (letters: number) => database.query(`select repeat('a', ${letters}) as text`)
  await expect(long(3_000_000)).rejects.toSatisfy(isUnreachable)
  // The bytes are counted as they come in, so the connection is cut after about a third of the
  // value.
  expect(read).not.toHaveBeenCalled()
  expect(await long(100)).toHaveLength(1)
  expect(read).toHaveBeenCalledOnce()
  await database.close()
})

test('however many read slow lists, others learn who asks', async () => {
  const database = connectDatabase(inject('testDatabase'))
  // An asker whose name starts with 'founder ' needs one of the 12 reading places as well, so 30
  // such lists cannot take all connections of a larger pool.
  const read = (who: string) => askFor([who], () => database.query('select pg_sleep(1)'))
  const lists = Array.from({ length: 30 }, (_, number) => read(`founder ${number}`))
  const start = performance.now()
  // This name starts differently, so the question passes by the reading places and finds a free
  // connection.
  await askFor(['sessions of founder 31'], () => database.query('select 1'))
  // Less than the one second that each list sleeps: it did not wait for a list to end.
  expect(performance.now() - start).toBeLessThan(900)
  await Promise.all(lists)
  await database.close()
})

test('when all connections are taken, whoever has had many of them for long loses one to those who wait', async () => {
  const database = connectDatabase({ ...inject('testDatabase'), max: 3 })
  // The sleep runs in a transaction, which holds its connection until the end.
  const wait = (person: string, founder: string, seconds: number) =>
    askFor([person, founder], () => database.transaction(tx => tx.query('select pg_sleep($1)', [seconds])))
  const ended: string[] = []
  // Three transactions of one founder's people fill the pool for 8 seconds, well over the 3 after
  // which a loan counts as long.
  const long = ['person 41', 'person 42', 'person 43'].map(person =>
    wait(person, 'founder 41', 8).catch(() => ended.push(person)),
  )
  await expect(wait('person 44', 'founder 44', 0)).resolves.toHaveLength(1)
  await Promise.all(long)
  // Once one is cut two are left, fewer than the three it takes to lose another.
  expect(ended).toHaveLength(1)
  await database.close()
})

test('a notice of another process is heard, also after the connection broke', async () => {
  const database = connectDatabase({ ...inject('testDatabase'), max: 2 })
  const heard: string[] = []
  await database.listen('test_notices', payload => heard.push(payload))
  const notify = (text: string) => database.query('select pg_notify($1, $2)', ['test_notices', text])
  await notify('one')
  await expect.poll(() => heard).toEqual(['one'])

  // Finds the listener by its last statement and ends its connection from the server's side.
  await database.query(
    `select pg_terminate_backend(pid) from pg_stat_activity where query like 'listen "test_notices"'`,
  )
  // Notices sent while nobody listens are lost, and the listener waits a second before it connects
  // again, so each poll sends a new one.
  const hearsAgain = async () => {
    await notify('two')
    return heard.includes('two')
  }
  await expect.poll(hearsAgain, { timeout: 5000 }).toBe(true)
  await database.close()
})

test('what was read ahead answers only until anything else has been asked', async () => {
  const database = connectDatabase({ ...inject('testDatabase'), max: 1 })
  await database.transaction(async plain => {
    // A temporary table belongs to its connection, so all that follows must stay in this
    // transaction.
    await plain.query('create temporary table ahead as select 1 as n')
    const times = (queries: Queries, factor: number) =>
      queries.query('select n * $1 as n from ahead', [factor])
    const tx = readAhead(plain, queries => Promise.all([times(queries, 1), times(queries, 10)]))
    await plain.query('update ahead set n = 2') // behind its back, to tell the two answers apart
    // The table holds 2 by now, so a 1 can only come from what was read ahead.
    expect(await times(tx, 1)).toEqual([{ n: 1 }])
    tx.send('update ahead set n = 3')
    // The answer read ahead would be 10. The 30 shows that the statement sent through `tx` made it
    // ask anew: 3 times 10.
    expect(await times(tx, 10)).toEqual([{ n: 30 }])
  })
  await database.close()
})
