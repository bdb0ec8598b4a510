import type { FastifyInstance } from 'fastify'
import { expect, onTestFinished, test } from 'vitest'
import type { Session } from '../accounts/sessions'
import { limitJson } from './jsonLimit'

test('a person sends two of the longest texts a minute, however few parts they have, and bills beside them', () => {
  const app = { addHook: (_name: string, close: () => void) => onTestFinished(close) }
  const mayBeRead = limitJson(app as unknown as FastifyInstance)
  const session = { businessId: 1, person: { id: 1 } } as Session
  const sends = (bytes: number) => mayBeRead({ session, ip: '10.0.0.1' }, Buffer.alloc(bytes, 'x'))
  expect([60e6, 60e6, 60e6, 200_000].map(sends)).toEqual([true, true, false, true])
})
