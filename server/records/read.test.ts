/*
 * Gives readKnown 20,000 rows from a fake query, twice at once, and times how long rested then
 * holds that business and another one.
 */
import { expect, test } from 'vitest'
import { readKnown, rested } from './read'

test('after lists of tens of thousands a business rests, and others are heard', async () => {
  const time = new Date()
  const rows = Array.from({ length: 20_000 }, (_, id) => ({
    id,
    business_id: 7,
    created_at: time,
    updated_at: time,
  }))
  const read = () => readKnown({ query: async <Row>() => rows as Row[] }, 'sales', 'true', [])
  const [one, other] = await Promise.all([read(), read()])
  expect([one.length, other.length]).toEqual([20_000, 20_000])
  const start = performance.now()
  await rested(8)
  expect(performance.now() - start).toBeLessThan(100)
  await rested(7)
  // Counted from the same start, so the short wait for business 8 is included.
  expect(performance.now() - start).toBeGreaterThan(600)
})
