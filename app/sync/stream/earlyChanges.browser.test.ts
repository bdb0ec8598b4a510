/*
 * Runs `followEarlyChanges` against a fake server while the test plays the download, raising its
 * stage and importing an old row by hand. The refund of 500 has to win over the 1 of the snapshot
 * until the first load is marked done.
 */
import { expect, test, vi } from 'vitest'
import { authService } from '../../auth/authService'
import { fakeServer, newToken, person } from '../../auth/testing'
import { contents, shop } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { importSnapshotFrames } from '../apply/importSnapshot'
import { followEarlyChanges } from './earlyChanges'
import { markInitialDone, readV3State, writeSnapWm } from './streamState'

test('what is paid back elsewhere is known before the bills of years are here, and comes again after each part of them', async () => {
  await withoutOfflineDB()
  const user = person({ id: 6, ...shop })
  await authService.signIn({ token: newToken(), user })
  const server = fakeServer()
  const since = '2026-03-01T09:30:00.000'
  const data = { id: 1, ...shop, amount: 500, updated_at: `${since}Z` }
  const asked: string[] = []
  // Gives the refund only for cursor 0, so each '0' in `asked` is one start from the cut.
  server.routes['sync/changes_v2'] = () => {
    const [address] = vi.mocked(fetch).mock.lastCall ?? []
    asked.push(String(new URL(String(address)).searchParams.get('cursor_id')))
    const changes = asked.at(-1) === '0' ? [{ entity: 'refunds', entity_id: 1, action: 'create', data }] : []
    return { body: { changes, next_since: since, next_cursor_id: 10, has_more: false } }
  }
  const storeStage = (stage: number) => writeSnapWm(user, { epoch: 9, stage, changes_wm0: since })

  // At stage 0 there is no cut yet, so nothing is asked before stage 1.
  await storeStage(0)
  const following = followEarlyChanges({ user, isCurrent: () => true })
  await storeStage(1)
  await expect
    .poll(async () => (await contents()).tables, { timeout: 10_000 })
    .toMatchObject([{ amount: 500 }])
  // The row of the snapshot is older, whenever it comes.
  const importOld = () => importSnapshotFrames([{ table: 'refunds', rows: [{ ...data, amount: 1 }] }], 9)
  await importOld()
  expect((await contents()).tables).toMatchObject([{ amount: 500 }])
  // A till that is started again without a network hears nothing of them.
  vi.resetModules()
  // A fresh copy of the module has no keys in memory and must read them from storage.
  const started = await import('./earlyChanges')
  await started.recallEarlyChanges(user)
  expect(started.hasEarlyChange({ table: 'refunds', id: 1 }, 9)).toBe(true)
  // A later download has the change itself.
  expect(started.hasEarlyChange({ table: 'refunds', id: 1 }, 10)).toBe(false)
  await storeStage(2)
  await expect.poll(() => asked.filter(cursor => cursor === '0').length, { timeout: 10_000 }).toBe(2)
  // The device's own position was never set, so all these changes will come again.
  expect((await readV3State(user)).position).toBeNull()
  await markInitialDone(user, 9, { since, cursor_id: 0 })
  await following
  // `following` has ended and cleared its keys, so the same old row is now stored.
  await importOld()
  expect((await contents()).tables).toMatchObject([{ amount: 1 }])
})
