/*
 * Tests the pure functions that turn the server's lists into arrivals, remembered records, device
 * rows and groups of people. A helper builds sessions with sound defaults, and another feeds
 * several looks through `takeSessions`, handing the result of each to the next. All times hang on
 * one fixed moment, so the results do not depend on the day of the run.
 */
import { expect, test } from 'vitest'
import {
  countOtherOnlineUsers,
  groupPresenceHistory,
  type KnownPresence,
  listDevices,
  type OnlineSession,
  takeSessions,
} from './sessions'

/**
 * Same form as `toISOString` gives, which matters because `takeSessions` compares times as
 * strings.
 */
const at = (time: string) => `2026-05-10T${time}:00.000Z`
const NOW = Date.parse(at('12:00'))

/**
 * By default an open session, seen a minute before `NOW`. The id is made of user and device, so a
 * device that comes back has its old id; `fields` is spread last to override anything.
 */
const session = (user_id: number, device: string, fields: Partial<OnlineSession> = {}): OnlineSession => ({
  session_id: `${user_id}-${device}`,
  user_id,
  user_name: `Person ${user_id}`,
  role: 'cashier',
  device: 'Windows',
  platform: 'Chrome',
  client_device_id: device,
  connected_at: at('08:00'),
  last_seen_at: at('11:59'),
  disconnected_at: null,
  duplicate: false,
  revoked: false,
  ...fields,
})

/** Looks at the branch once for each list of people who are online, and gives who had just come each time. */
function look(...looks: OnlineSession[][]) {
  // With no primed scope the first look reports no arrivals, whoever is there.
  let known: KnownPresence = { primedScopes: {}, records: [] }
  const arrivals = looks.map(online => {
    const taken = takeSessions(known, '1:10', { online }, NOW)
    known = taken.known
    return taken.arrivals.map(({ session_id }) => session_id)
  })
  return { arrivals, records: known.records }
}

test('whoever comes or comes back is an arrival, but not those who were there before the first look', () => {
  const [office, till, phone] = [session(1, 'office'), session(2, 'till'), session(2, 'phone')]
  // The third look ends the till's record, so the fourth counts it as new again. The phone arrives
  // although person 2 is already on the till: arrivals go by device, not by person.
  expect(look([office], [office, till], [office], [office, till], [office, till, phone]).arrivals).toEqual([
    [],
    ['2-till'],
    [],
    ['2-till'],
    ['2-phone'],
  ])
})

test('who is gone at the next look was there until last seen; other branches and old weeks are left alone', () => {
  const { records } = look([session(1, 'office'), session(2, 'till')], [session(1, 'office')])
  expect(records.map(record => record.disconnected_at)).toEqual([null, at('11:59')])

  // Seven days before `NOW` is 3 May, 12:00. This one was last seen a minute earlier and is
  // dropped, even though the look is at another branch; `elsewhere` is recent and stays.
  const old = { ...session(3, 'old', { last_seen_at: '2026-05-03T11:59:00.000Z' }), scope: '1:11' }
  const elsewhere = { ...session(4, 'galle'), scope: '1:11' }
  const known = { primedScopes: {}, records: [old, elsewhere] }
  expect(takeSessions(known, '1:10', { online: [] }, NOW).known.records).toEqual([elsewhere])
})

test('each device of a person is one row as it stands now, and a blocked one never disappears', () => {
  // Session b signed in before c but is still open, so it must win the row for that till. The last
  // session has no device id and gets no row.
  const history = [
    session(1, 'till', { session_id: 'c', connected_at: at('10:00'), disconnected_at: at('10:30') }),
    session(1, 'till', { session_id: 'b', connected_at: at('09:00') }),
    session(2, 'till', { disconnected_at: at('09:30'), revoked: true }),
    session(3, 'unknown', { client_device_id: null }),
  ]
  const block = { user_id: 4, user_name: 'Arun', device_label: 'Android', blocked_at: at('01:00') }
  // The phone is known from its block alone and gets a row from it. The till of user 2 is in the
  // history too, and that row wins: 09:30, not the block's 01:00.
  const blocks = [
    { ...block, client_device_id: 'phone' },
    { ...block, user_id: 2, client_device_id: 'till' },
  ]
  // The open session leads, then names decide: Arun before Person 2.
  expect(listDevices(history, blocks)).toMatchObject([
    { user_id: 1, disconnected_at: null, revoked: false },
    { user_id: 4, device: 'Android', client_device_id: 'phone', revoked: true },
    { user_id: 2, disconnected_at: at('09:30'), revoked: true },
  ])
})

test('people are counted and grouped, not their devices', () => {
  // Leaving out user 1, the two devices of user 2 count as one. In the groups the first session
  // met becomes `latest`, here the till.
  const live = [session(1, 'office'), session(2, 'till'), session(2, 'phone')]
  expect(countOtherOnlineUsers(live, 1)).toBe(1)
  expect(groupPresenceHistory(live)).toMatchObject([
    { latest: { user_id: 1 }, earlier: [] },
    { latest: { client_device_id: 'till' }, earlier: [{ client_device_id: 'phone' }] },
  ])
})
