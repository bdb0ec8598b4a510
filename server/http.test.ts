/*
 * Checks that the health route answers, and that the database gives bigint, decimal and bigint
 * array values as JavaScript numbers.
 */
import { expect, test } from 'vitest'
import { testServer } from './testing'

test('health answers', async () => {
  const { app, database } = await testServer()
  expect((await app.inject('/api/v1/health')).json()).toEqual({ status: 'ok' })
  expect(await database.query('select 12345678901::bigint as n, 1.5 as m, array[1::bigint] as a')).toEqual([
    { n: 12345678901, m: 1.5, a: [1] },
  ])
})
