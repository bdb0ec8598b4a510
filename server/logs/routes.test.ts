/*
 * Checks the log route together with its table: repeated and odd entries, the removal of old ones,
 * and the running sum of bytes. The tests find their entries by request ids of their own, so other
 * entries in the table do not disturb them.
 */
import { expect, test } from 'vitest'
import { testServer, unique } from '../testing'

test('an entry is stored once, however often and in whatever state it is sent', async () => {
  const { app, database } = await testServer()
  const request_id = unique('log')
  // Neither the slash at the end of the path nor a token that no longer holds may keep an entry
  // out.
  const send = (entry: object) =>
    app.inject({
      method: 'POST',
      url: '/api/v1/logs/',
      headers: { authorization: 'Bearer no.longer.valid' },
      payload: { level: 'ERROR', message: 'Printer is off', request_id, ...entry },
    })

  expect((await send({})).json()).toEqual({ success: true })
  expect((await send({})).statusCode).toBe(200)
  // Each field is odd in its own way: text that PostgreSQL cannot store, a status beyond 32 bits,
  // and a trace a hundred times longer than what is kept.
  const odd = {
    message: 'odd \0 \ud800',
    user_id: 'abc',
    status_code: 1e12,
    stack_trace: 'x'.repeat(2_000_000),
  }
  expect((await send({ ...odd, extra_data: { text: '\0'.repeat(30_000) } })).statusCode).toBe(200)
  expect((await send({ level: 'LOUD' })).statusCode).toBe(422)

  const stored = await database.query(
    'select message, status_code, length(stack_trace) as trace from logs where request_id = $1 order by id',
    [request_id],
  )
  // The repeated entry left one row and the refused level none. The odd entry has the same request
  // id but is stored, as its content differs.
  expect(stored).toEqual([
    { message: 'Printer is off', status_code: null, trace: null },
    { message: 'odd  \ufffd', status_code: null, trace: 20_000 },
  ])
})

test('old entries make room for new ones', async () => {
  const { app, database } = await testServer()
  const request_id = unique('log')
  // Negative ids put these rows before those with ordinary ids, where the cleanup looks first. If
  // the newest id is 1, everything up to -199999 goes, and so does -200000.
  await database.query(
    `insert into logs (id, created_at, level, message, request_id) overriding system value
     values (-2, now() - interval '91 days', 'INFO', 'old', $1), (-1, now() - interval '89 days', 'INFO', 'recent', $1),
            (-200000, now(), 'INFO', 'one too many', $1), (-3, now(), 'INFO', 'one too large', $1)`,
    [request_id],
  )
  // A billion bytes behind a newest sum of zero or more, which is just enough to be removed.
  await database.query(
    `update logs set bytes_so_far = -1000000000 where request_id = $1 and message = 'one too large'`,
    [request_id],
  )
  // Every poll posts again, which gives the cleanup another go; the same entry is not stored
  // twice, so one "new" is expected however many polls it takes.
  const kept = async () => {
    await app.inject({
      method: 'POST',
      url: '/api/v1/logs',
      payload: { level: 'INFO', message: 'new', request_id },
    })
    return database.query('select message from logs where request_id = $1 order by id', [request_id])
  }
  await expect.poll(kept).toEqual([{ message: 'recent' }, { message: 'new' }])
})

test('entries that come side by side count the bytes of each other', async () => {
  const { app, database } = await testServer()
  const payload = { level: 'INFO', message: 'x'.repeat(10_000), stack_trace: 'y'.repeat(10_000) }
  const request_ids = Array.from({ length: 12 }, () => unique('log'))
  await Promise.all(
    request_ids.map(request_id =>
      app.inject({ method: 'POST', url: '/api/v1/logs', payload: { ...payload, request_id } }),
    ),
  )
  // Twelve entries of at least 20,000 bytes, each counting the one before, would lie 220,000 or
  // more apart from first to last.
  const [sum] = await database.query<{ bytes: number }>(
    'select max(bytes_so_far) - min(bytes_so_far) as bytes from logs where request_id = any($1)',
    [request_ids],
  )
  // Each entry of another server that comes between them may not have seen the one before it. Uncounted, they come to one.
  expect(sum?.bytes).toBeGreaterThan(4 * 20_000)
})
