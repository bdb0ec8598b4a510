/*
 * Checks that the stored sync entries are keyed by person, business and branch, and how the state
 * of an older stream version is brought up to 10.
 */
import { beforeEach, expect, test } from 'vitest'
import { getMeta, setMetas } from '../../storage/database/meta'
import { withoutOfflineDB } from '../../storage/testing'
import { v3Keys } from './streamKeys'
import { ensureStreamVersion } from './streamState'

const user = { id: 17, business_id: 4, branch_id: 9 }
const keys = v3Keys(user)

beforeEach(withoutOfflineDB)

test('each branch has a position of its own', () => {
  expect(keys.changesWm).toBe('syncv3:17:biz:4:br:9:changes_wm')
})

// Version 5 lies within 1 to 7, so the first download counts as not done; 9 only gets the new
// number, and 10 returns false before anything is written.
test.each([
  { version: 5, isChanged: true, isInitialDone: false },
  { version: 9, isChanged: true, isInitialDone: true },
  { version: 10, isChanged: false, isInitialDone: true },
])('the state of version $version', async ({ version, isChanged, isInitialDone }) => {
  await setMetas([
    [keys.streamVer, version],
    [keys.initialDone, true],
  ])
  expect(await ensureStreamVersion(user)).toBe(isChanged)
  expect(await getMeta(keys.initialDone)).toBe(isInitialDone)
  expect(await getMeta(keys.streamVer)).toBe(10)
})
