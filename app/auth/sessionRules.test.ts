/*
 * Checks the pure rules for choosing between two stored copies of a session and for renewing a
 * token by age, with handmade tokens and fixed times in place of storage.
 */
import { expect, test } from 'vitest'
import { chooseCopy, needsRefresh } from './sessionRules'
import type { SessionUser } from './types'

/**
 * Only the middle part is ever decoded; its padding is cut off, which `atob` accepts.
 */
const token = (payload: object) => `head.${btoa(JSON.stringify(payload)).replace(/=+$/, '')}.sign`
const person = (username: string) => ({ username }) as SessionUser
const early = { token: token({ iat: 1000 }), user: person('ann') }
const late = { token: token({ iat: 2000 }), user: person('ben') }
const storedAt = '2026-05-01T10:00:00.000Z'

test.each([
  ['only the settings store', early, null, null, early],
  ['only the database', null, early, null, early],
  ['the newer session of two, whole', early, late, null, late],
  ['the newer session of two, the other way round', late, early, null, late],
  ['a database that survived the sign-out', null, early, '2026-05-01T10:00:01.000Z', null],
  ['a database written after an earlier sign-out', null, early, '2026-05-01T09:00:00.000Z', early],
  ['the copy that knows the user', { ...early, user: null }, early, null, early],
  ['nothing', null, null, null, null],
])('a start with %s', (_case, settings, database, signedOutAt, expected) => {
  // `storedAt` is added to the database copy only, and `toEqual` would fail if `chooseCopy` let it
  // through into the session.
  expect(chooseCopy(settings, database && { ...database, storedAt }, signedOutAt)).toEqual(expected)
})

test.each([
  [29.9, false],
  [30, true],
])('a token of %s days', (days, expected) => {
  const now = Date.UTC(2026, 5, 1)
  // `iat` counts seconds, `now` milliseconds. Exactly 30 days is already old enough, as the limit
  // is inclusive.
  expect(needsRefresh(token({ iat: now / 1000 - days * 86_400 }), now)).toBe(expected)
})

test('a token that does not tell its age is renewed, text that is no token is not', () => {
  expect(needsRefresh(token({}), Date.now())).toBe(true)
  // Without a dot the payload is empty, so parsing throws and the age stays undefined, not null.
  expect(needsRefresh('no token', Date.now())).toBe(false)
})
