/*
 * Runs the logger, the entry functions and the log database together; the network, the online
 * state and the console's warnings and errors are replaced. The tests steer the server through
 * `online` and `answer`, then compare what was posted with what is still stored. `start` is never
 * called, so a sync run happens only where a test asks for one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { IDB_NAMES, lsUnderscore } from '../slot'
import { type LogEntry, makeEntry, toPostedBody } from './entry'
import { addLog, clearAllLogs, getAllLogs, getLogsByFilter, openLogDB, pruneSyncedLogs } from './logDatabase'
import { Logger } from './logger'

let logger: Logger
let online: boolean
/** What the server answers to each post. */
let answer: (body: Record<string, unknown>) => Response
let posted: Record<string, unknown>[]

beforeEach(async () => {
  await clearAllLogs()
  localStorage.clear()
  logger = new Logger()
  online = true
  posted = []
  answer = () => Response.json({ success: true })
  // The getter reads `online` at each call, so a test can change it halfway.
  vi.spyOn(navigator, 'onLine', 'get').mockImplementation(() => online)
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  vi.spyOn(window, 'fetch').mockImplementation(async (_, request) => {
    const body = JSON.parse(String(request?.body))
    posted.push(body)
    return answer(body)
  })
})
afterEach(() => vi.restoreAllMocks())

/**
 * `log` resolves before its entry is written, so the store is polled until the count is right.
 */
const stored = (count: number) => vi.waitFor(async () => expect(await getAllLogs()).toHaveLength(count))

test('an entry made online is posted at once and again by the next run, as the same request', async () => {
  localStorage.setItem(lsUnderscore('user'), JSON.stringify({ id: '42', username: 'nimal' }))
  await logger.error('Sale failed for token=abc', new Error('password=x'), {
    statusCode: 0,
    loggerName: 'Till',
  })
  await stored(1)
  await logger.syncPendingLogs()
  expect(posted).toHaveLength(2)
  // Equal bodies mean an equal request id too, although the second was built from the stored copy.
  expect(posted[1]).toEqual(posted[0])
  expect(posted[0]).toMatchObject({
    level: 'ERROR',
    message: 'Sale failed for token=[hidden]',
    logger_name: 'Till',
    user_id: 42,
    extra_data: { errorName: 'Error', errorMessage: 'password=[hidden]' },
  })
  // The status code 0 became null in `makeEntry`, and null is not posted.
  expect(posted[0]).not.toHaveProperty('status_code')
  await stored(0)
})

test('offline entries wait on the device; an outage of the server loses none and ends the run', async () => {
  online = false
  for (const message of ['one', 'two']) await logger.info(message)
  await stored(2)
  await logger.syncPendingLogs()
  expect(posted).toHaveLength(0)

  online = true
  answer = () => new Response('', { status: 503 })
  await logger.syncPendingLogs()
  // A 503 ends the run at the first entry: one post for two entries, and neither retry count goes
  // up.
  expect(posted).toHaveLength(1)
  expect((await getAllLogs()).map(entry => entry.retry_count)).toEqual([0, 0])
})

test('a refused entry stands back for the others and is kept; one the server cannot read is dropped', async () => {
  online = false
  for (const message of ['refused', 'unreadable', 'fine']) await addLog(makeEntry('INFO', message, {}, null))
  online = true
  answer = ({ message }) =>
    message === 'fine' ? Response.json({}) : new Response('{}', { status: message === 'refused' ? 500 : 422 })
  // The 500 counts as a refusal: 0 becomes 1, then 2. The next would reach the limit of 3, so it
  // is not written and the stored count stays at 2.
  for (const retries of [1, 2, 2, 2]) {
    await logger.syncPendingLogs()
    expect((await getAllLogs()).map(entry => [entry.message, entry.retry_count])).toEqual([
      ['refused', retries],
    ])
  }
  await addLog(makeEntry('INFO', 'fine', {}, null))
  posted = []
  await logger.syncPendingLogs()
  // The newer entry goes first, because its retry count of 0 sorts before 2.
  expect(posted.map(body => body.message)).toEqual(['fine', 'refused'])
})

test('a run posts the oldest 100, and a second call during it does nothing', async () => {
  for (let n = 0; n < 103; n++) await addLog(makeEntry('INFO', n, {}, null))
  // The first call sets `syncing` before it first awaits, so the second returns at once. Entries 0
  // to 99 are posted and three remain.
  await Promise.all([logger.syncPendingLogs(), logger.syncPendingLogs()])
  expect(posted).toHaveLength(100)
  expect((await getAllLogs()).map(entry => entry.message)).toEqual(['100', '101', '102'])
  expect(await logger.getPendingLogCount()).toBe(3)
})

test.each([
  [' 42 ', { user_id: 42 }],
  ['42abc', { extra_data: { a: 1, firebase_uid: '42abc' } }],
  [null, { extra_data: { a: 1 } }],
])('the user %o is posted as %o', (id, expected) => {
  const body = toPostedBody(makeEntry('INFO', 'm', { extraData: { a: 1 } }, { id }))
  expect(body).toMatchObject(expected)
  // `toMatchObject` overlooks additional keys, so a `user_id` that must be absent needs its own
  // check.
  expect('user_id' in body).toBe('user_id' in expected)
})

test('the store filters, and prunes only what is marked as sent; a closed connection opens again', async () => {
  const entry = (level: 'INFO' | 'ERROR', day: number, synced = false): LogEntry => ({
    ...makeEntry(level, `${level} ${day}`, {}, null),
    created_at: new Date(Date.UTC(2026, 0, day)).toISOString(),
    synced,
  })
  for (const one of [entry('INFO', 1, true), entry('ERROR', 2), entry('ERROR', 3, true)]) await addLog(one)
  const find = async (filter: Parameters<typeof getLogsByFilter>[0]) =>
    (await getLogsByFilter(filter)).map(found => found.message)
  const [first, second] = [new Date(Date.UTC(2026, 0, 1)), new Date(Date.UTC(2026, 0, 2))]
  expect(await find({ startDate: first, endDate: second })).toEqual(['ERROR 2', 'INFO 1'])
  expect(await find({ level: 'ERROR', synced: true })).toEqual(['ERROR 3'])
  expect(await find({ synced: false })).toEqual(['ERROR 2'])

  const database = await openLogDB()
  // A `close()` called by the page fires no close event, so the module still holds the dead
  // connection. The next transaction throws, and `openStore` then forgets it and opens a new one.
  database.close()
  // The sent entries of days 1 and 3 go. The count holds only while both days lie at least 14 days
  // behind the clock.
  expect(await pruneSyncedLogs()).toBe(2)
  expect(await find({})).toEqual(['ERROR 2'])
  expect(database.name).toBe(IDB_NAMES.logs)
})
