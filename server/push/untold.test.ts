/*
 * Checks the memory limit on happenings per founder: what fits is held, an overflow is reported
 * once, and letting go makes room again.
 */
import { expect, test } from 'vitest'
import { askFor } from '../database/askers'
import type { Happening } from './notices'
import { hadMore, hold, letGo } from './untold'

test('long records wait to be told only as far as there is room, and their owner hears once that there was more', () => {
  const record = { id: 1, business_id: 1, notes: 'x'.repeat(900_000) } as unknown as Happening['record']
  const change = (): Happening => ({
    ...{ kind: 'supplier_bills', record, before: record },
    ...{ sent: {}, at: '2026-01-02T08:00:00Z' },
  })
  const changeMany = (founder: string) => askFor([founder], () => hold(Array.from({ length: 100 }, change)))
  const [kept, others] = ['founder 1', 'founder 2'].map(changeMany)
  // Each happening carries the record twice, as record and before, so about 1,800,000 letters: 27
  // make 48.6 million, and a 28th would pass 50 million.
  expect([kept?.length, others?.length]).toEqual([27, 27])
  expect(changeMany('founder 1')).toEqual([])
  expect([hadMore(1), hadMore(1)]).toEqual([true, false])
  // Another shop, where he may be a cashier.
  const elsewhere = { ...change(), before: undefined, record: { ...record, business_id: 2, notes: '' } }
  expect(askFor(['founder 1'], () => hold([elsewhere]))).toHaveLength(1)
  // Sizes are looked up by object, so these must be the copies that hold gave back.
  letGo(kept ?? [])
  expect(changeMany('founder 1')).toHaveLength(27)
})
