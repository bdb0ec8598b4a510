import { expect, test } from 'vitest'
import { testServer, unique } from '../testing'

test('an entry is stored once, however often and in whatever state it is sent', async () => {
  const { app, database } = await testServer()
  const request_id = unique('log')
  const send = (entry: object) =>
    app.inject({
      method: 'POST',
      url: '/api/v1/logs/',
      headers: { authorization: 'Bearer no.longer.valid' },
      payload: { level: 'ERROR', message: 'Printer is off', request_id, ...entry },
    })

  expect((await send({})).json()).toEqual({ success: true })
  expect((await send({})).statusCode).toBe(200)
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
  expect(stored).toEqual([
    { message: 'Printer is off', status_code: null, trace: null },
    { message: 'odd  \ufffd', status_code: null, trace: 20_000 },
  ])
})
