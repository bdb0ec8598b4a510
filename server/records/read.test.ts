import { expect, test } from 'vitest'
import { readKnown } from './read'

test('between lists of tens of thousands, others are heard', async () => {
  const time = new Date()
  const rows = Array.from({ length: 20_000 }, (_, id) => ({ id, created_at: time, updated_at: time }))
  const start = performance.now()
  const read = () => readKnown({ query: async <Row>() => rows as Row[] }, 'sales', 'true', [])
  const [one, other] = await Promise.all([read(), read()])
  expect([one.length, other.length]).toEqual([20_000, 20_000])
  expect(performance.now() - start).toBeGreaterThan(700)
})
