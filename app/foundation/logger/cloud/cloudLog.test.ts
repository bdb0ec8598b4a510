/*
 * Checks the cloud copy of the log at two depths: CloudLog against a stubbed store, for who may
 * write, the quota pause and the pace of writes, and cloudDocuments against a stubbed fetch, for
 * the form in which values travel out and back. A small table covers which settings make a
 * project. Time is faked, so a write that waits for its turn ends only when the test moves the
 * clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeEntry } from '../entry'
import { setCloudAccountSource } from './account'
import { CloudLog } from './cloudLog'
import { CloudError, cloudDocuments } from './documents'
import { readCloudProject } from './project'

const account = { uid: 'g1', email: 'nimal@shop.lk', idToken: async () => 'id-token' }
const entry = makeEntry('ERROR', 'Printer failed', { extraData: { tries: 2 } }, null)

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('navigator', { platform: 'Linux', language: 'en', cookieEnabled: true, onLine: true })
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  // The source is shared by the whole module: a test that signs out must not leave the next one
  // without an account.
  setCloudAccountSource(() => account)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('only a signed-in Google account writes, under its own name where the entry has none', async () => {
  const add = vi.fn(async (..._: unknown[]) => 'd1')
  const cloud = new CloudLog({ add, newest: async () => [] })
  setCloudAccountSource(() => null)
  expect(await cloud.logToFirebase(entry)).toBeNull()
  expect(add).not.toHaveBeenCalled()

  setCloudAccountSource(() => account)
  // Awaiting this at once would hang, because takeTurn sleeps on a timer even for 0 ms and the
  // faked clock stands still until the next line.
  const writing = cloud.logToFirebase(entry)
  await vi.runAllTimersAsync()
  expect(await writing).toBe('d1')
  expect(add).toHaveBeenCalledWith(
    'pos_logs',
    expect.objectContaining({
      message: 'Printer failed',
      username: 'nimal',
      firebase_uid: 'g1',
      user_id: 'g1',
    }),
    'id-token',
  )
})

test('a used-up quota pauses the copy for an hour', async () => {
  const add = vi.fn(async () => {
    throw new CloudError('RESOURCE_EXHAUSTED', 'Quota exceeded.')
  })
  const cloud = new CloudLog({ add, newest: async () => [] })
  const write = async () => {
    const writing = cloud.logToFirebase(entry)
    // Longer than the 100 ms that a start may have to wait after the one before.
    await vi.advanceTimersByTimeAsync(200)
    await writing
  }
  await write()
  // The pause began with the first failure, so it still holds here; the two minutes further down
  // lead past its end.
  await vi.advanceTimersByTimeAsync(59 * 60_000)
  await write()
  expect(add).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(2 * 60_000)
  await write()
  expect(add).toHaveBeenCalledTimes(2)
})

test('five writes run at a time, each started 100 ms after the one before', async () => {
  const starts: number[] = []
  let finish: () => void = () => undefined
  const finished = new Promise<void>(resolve => {
    finish = resolve
  })
  const add = async () => {
    starts.push(Date.now())
    // No write ends before `finish` is called, so the first five keep their slots and the sixth
    // has to wait.
    await finished
    return 'd'
  }
  const cloud = new CloudLog({ add, newest: async () => [] })
  const writes = Array.from({ length: 6 }, () => cloud.logToFirebase(entry))
  await vi.advanceTimersByTimeAsync(5_000)
  expect(starts.map(start => start - (starts[0] ?? 0))).toEqual([0, 100, 200, 300, 400])
  finish()
  // The sixth looks for a free slot every 50 ms, and its 100 ms distance has long passed.
  await vi.advanceTimersByTimeAsync(100)
  await Promise.all(writes)
  expect(starts).toHaveLength(6)
})

test('documents are written in the form of the store', async () => {
  const document = { text: 'a', whole: 7, part: 1.5, none: null, yes: true, list: [{ a: 'b' }, [1]] }
  const send = vi.fn(async (..._: Parameters<typeof fetch>) => Response.json({}))
  vi.stubGlobal('fetch', send)
  await cloudDocuments('shop').add('pos_logs', document, 'id-token')
  const [address, request] = send.mock.calls[0] ?? []
  expect(address).toBe(
    'https://firestore.googleapis.com/v1/projects/shop/databases/(default)/documents:commit',
  )
  // Whole numbers travel as text, and the inner list [1] as the string '[1]'. The document's name
  // is left out because its id is random.
  expect(JSON.parse(String(request?.body)).writes[0].update.fields).toEqual({
    text: { stringValue: 'a' },
    whole: { integerValue: '7' },
    part: { doubleValue: 1.5 },
    none: { nullValue: null },
    yes: { booleanValue: true },
    list: {
      arrayValue: { values: [{ mapValue: { fields: { a: { stringValue: 'b' } } } }, { stringValue: '[1]' }] },
    },
  })
})

test('documents are read back as they were written, with their ids, from a time on', async () => {
  const stored = {
    level: { stringValue: 'ERROR' },
    tries: { integerValue: '7' },
    extra: {
      mapValue: {
        fields: { list: { arrayValue: { values: [{ booleanValue: true }] } }, none: { nullValue: null } },
      },
    },
  }
  // The second line carries no document and must not become an entry.
  const lines = [
    { document: { name: 'a/pos_logs/d1', fields: stored } },
    { readTime: '2026-03-01T00:00:00Z' },
  ]
  const send = vi.fn(async (..._: Parameters<typeof fetch>) => Response.json(lines))
  vi.stubGlobal('fetch', send)
  const cloud = new CloudLog(cloudDocuments('shop'))
  // The date at zero is still an object, so it counts as a given bound and yields the second
  // filter.
  expect(await cloud.queryLogs({ level: 'ERROR', startDate: new Date(0) })).toEqual([
    { id: 'd1', level: 'ERROR', tries: 7, extra: { list: [true], none: null } },
  ])
  const { where, limit } = JSON.parse(String(send.mock.calls[0]?.[1]?.body)).structuredQuery
  expect(limit).toBe(100)
  expect(where.compositeFilter.filters.map((one: { fieldFilter: unknown }) => one.fieldFilter)).toMatchObject(
    [
      { op: 'EQUAL', value: { stringValue: 'ERROR' } },
      { op: 'GREATER_THAN_OR_EQUAL', value: { timestampValue: '1970-01-01T00:00:00.000Z' } },
    ],
  )
})

// Both values are needed: the second row has a project id, but its key is one that
// readCloudProject turns down.
test.each([
  [{}, false],
  [{ VITE_CLOUD_API_KEY: 'YOUR_API_KEY', VITE_CLOUD_PROJECT_ID: 'shop' }, false],
  [{ VITE_CLOUD_API_KEY: 'key', VITE_CLOUD_PROJECT_ID: 'shop' }, true],
])('settings %o make a project: %s', (settings, made) => {
  expect(readCloudProject(settings) !== null).toBe(made)
})
