/*
 * Shows that the window runs from the last accepted arrival, at 0, so the repeat at 1000 does not
 * hold back the one at 1500.
 */
import { expect, test } from 'vitest'
import { createIntake } from './dbUpdates'

test('a repeat gets no entry, and does not keep the next one out', () => {
  const take = createIntake()
  const isTaken = (entity: string, now: number) => take({ entity, action: 'sync' }, now) !== null
  expect([isTaken('sales', 0), isTaken('SALES', 1000), isTaken('sales', 1500)]).toEqual([true, false, true])
})
