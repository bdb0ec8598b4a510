/*
 * Counts rows for a founder, his staff and another founder against one daily limit.
 */
import type { FastifyInstance } from 'fastify'
import { expect, onTestFinished, test } from 'vitest'
import type { Session } from '../accounts/sessions'
import { limitADay } from './dayLimit'

test('a founder and his staff make only so many rows a day by short requests, whatever others make', () => {
  const app = { addHook: (_name: string, close: () => void) => onTestFinished(close) }
  const count = limitADay(app as unknown as FastifyInstance, 10_000, 'vouchers')
  const make = (id: number, founder_id: number | null) => () =>
    count({ person: { id, founder_id } as Session['person'] }, 5000)
  make(1, null)()
  make(2, 1)()
  // Persons 1 to 3 count as one founder: 5000 + 5000 fill the 10,000, and 5000 more go over.
  expect(make(3, 1)).toThrow()
  expect(make(4, null)).not.toThrow()
})
