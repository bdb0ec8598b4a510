/*
 * Follows one person through a repeat, a change of branch and a sign-out, and compares the whole
 * log, so the order of stops and starts counts too.
 */
import { expect, test } from 'vitest'
import { createServiceRunner } from './serviceRunner'

test('services follow user, business and branch, and end with the session', () => {
  const log: string[] = []
  const service = (name: string, follows: ('id' | 'branch_id')[]) => ({
    follows,
    start: (user: { branch_id?: number | null }) => {
      log.push(`${name} starts in ${user.branch_id}`)
      return () => log.push(`${name} stops`)
    },
  })
  // Placed first, so an uncaught throw would keep both other services from starting.
  const broken = {
    follows: [],
    start: () => {
      throw new Error('no')
    },
  }
  const runner = createServiceRunner([
    broken,
    service('alerts', ['id']),
    service('sync', ['id', 'branch_id']),
  ])
  const user = { id: 1, business_id: 1, branch_id: 5 } as never

  runner.follow(user)
  runner.follow(user)
  // Only the branch differs, so sync restarts and alerts runs on.
  runner.follow({ id: 1, business_id: 1, branch_id: 6 } as never)
  runner.follow(null)
  expect(log).toEqual([
    'alerts starts in 5',
    'sync starts in 5',
    'sync stops',
    'sync starts in 6',
    'alerts stops',
    'sync stops',
  ])
})
