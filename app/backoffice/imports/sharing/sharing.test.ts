/*
 * Runs the shared import client and the settings sync together against a small server kept in
 * memory. `device` stubs the browser's globals and the sending function, so that claims, queued
 * pushes and merging run as real code. A test sets `line.before` to delay, break or interleave
 * requests, then checks what stayed pending on the device and what reached `line.state`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  type FileImportSettings,
  mergeProgress,
  type SharedState,
} from '../../../../common/imports/fileSettings'
import { newLocalId } from '../../../../common/records/ids'
import { setTokenSource } from '../../../foundation/api'
import { type ImportRequest, ImportRequestError, sendImportRequest } from './requests'
import { createSettingsSync } from './settingsSync'
import { SharedImportClient } from './sharedImportClient'

// Only the sending is replaced. `ImportRequestError` and `statusOf` stay real, because the client
// tells a refusal from a broken line by them.
vi.mock('./requests', async original => ({ ...(await original<object>()), sendImportRequest: vi.fn() }))
afterEach(() => vi.unstubAllGlobals())

const destination = { business_id: 1, branch_id: 2 }

/** `line.before` runs while a request is on its way, and may break it. */
async function device() {
  const settings = new Map<string, string>()
  vi.stubGlobal('navigator', { onLine: true })
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => settings.get(key) ?? null,
    setItem: (key: string, value: string) => settings.set(key, value),
    removeItem: (key: string) => settings.delete(key),
  })
  setTokenSource(() => 'token')
  const line = {
    state: {} as SharedState,
    record: undefined as FileImportSettings | undefined,
    before: async (_: ImportRequest) => {},
  }
  vi.mocked(sendImportRequest).mockImplementation(async (path, _token, _failure, request) => {
    await line.before(request)
    // Other routes echo their body, so a claim is granted with the very token and destination it
    // asked for.
    if (!path.endsWith('/state')) return request.body
    // The round trip through JSON drops undefined fields and shared references, as a real transfer
    // would. A pull has no body and so changes nothing.
    const change: SharedState = JSON.parse(JSON.stringify(request.body ?? {}))
    line.state = { ...line.state, ...change, progress: mergeProgress(line.state.progress, change.progress) }
    return { state: line.state, revision: 1 }
  })
  const client = new SharedImportClient(7, 1, 2)
  // Records a revision for the list; without one `has` is false and the sync would keep every
  // change local.
  await client.pull('list')
  const update = async (_: string, change: (record: FileImportSettings) => FileImportSettings) => {
    line.record = change(line.record ?? { progress: {}, exchangeRate: '' })
    return line.record
  }
  const claim = (quantity: number) =>
    client.claim('list', 'row', quantity, destination, { mode: 'create' }, newLocalId())
  const sync = createSettingsSync({
    client,
    destination,
    read: async () => line.record,
    update,
    setStatus() {},
  })
  return { line, client, claim, sync }
}

test.each([
  [new Error('The line broke.'), true],
  [new ImportRequestError('Too many.', 429), true],
  [new ImportRequestError('Taken.', 409), false],
])('after "%s" a claim is still pending: %s', async (error, isPending) => {
  const { line, client, claim } = await device()
  line.before = () => Promise.reject(error)
  await expect(claim(5)).rejects.toBe(error)
  expect(Boolean(client.pendingClaim('list', 'row'))).toBe(isPending)
})

test('a claim is repeated with its token until its receipt is shared', async () => {
  const { client, claim } = await device()
  const token = await claim(5)
  expect(await claim(5)).toBe(token)
  await expect(claim(6)).rejects.toThrow('Retry the pending import')
  // The answer to the push brings this receipt back, and `takeState` forgets the claim by its
  // `shared_claim`, so the last call goes out with a fresh id.
  const receipts = [{ id: token, shared_claim: token, row_id: 'row', quantity: 5 }]
  await client.push('list', { progress: { row: { receipts } } })
  expect(await claim(5)).not.toBe(token)
})

test('an answer that comes after the account changed is dropped', async () => {
  const { line, client } = await device()
  // No push is queued here, so `close` aborts the old session without waiting, and the check after
  // the answer rejects.
  line.before = async () => client.close()
  await expect(client.pull('list')).rejects.toThrow('Import account changed.')
})

test('whoever types a rate and leaves the file at once has sent all of it', async () => {
  const { line, client, sync } = await device()
  // A request takes 50 ms and the client closes after 20, when the push of 1 is on its way and
  // those of 15 and 150 are still queued.
  line.before = () => new Promise(resolve => setTimeout(resolve, 50))
  const typed = ['1', '15', '150'].map(rate => sync.saveExchangeRate('list', rate))
  await new Promise(resolve => setTimeout(resolve, 20))
  client.close()
  await Promise.all(typed)
  expect(line.state.exchangeRate).toBe('150')
})

test('a device that opens a list for the first time takes over its rate', async () => {
  const { line, sync } = await device()
  // The device's record is created with an empty rate where the sync had read none. Both count as
  // untyped, so the server's 150 wins.
  line.state = { exchangeRate: '150' }
  expect(await sync.syncFileSettings('list')).toMatchObject({ exchangeRate: '150' })
})

test('what is changed while a sync is on its way, and cannot be sent, goes with the next one', async () => {
  const { line, sync } = await device()
  const cut = () => Promise.reject(new Error('The line broke.'))
  // With the line cut, the mapping stays on the device as dirty and the rate as pending.
  line.before = cut
  await sync.saveColumnMapping('list', { price: 'J' })
  await sync.saveExchangeRate('list', '58')

  let meanwhile: Promise<unknown> | undefined
  line.before = async ({ body }) => {
    // Pulls and the rate's own push pass. The push of J still succeeds, but K is stored meanwhile
    // and the line is cut for whatever follows.
    if (!body || !('columnMapping' in body)) return
    line.before = cut
    meanwhile = sync.saveColumnMapping('list', { price: 'K' })
  }
  // J was change 1 and K made it 2, so the counts differ after the push and the record stays dirty
  // with K.
  expect(await sync.syncFileSettings('list')).toMatchObject({
    columnMapping: { price: 'K' },
    __sharedDirty: true,
  })
  await meanwhile
  line.before = async () => {}
  expect(await sync.syncFileSettings('list')).toMatchObject({ __sharedDirty: false })
  expect(line.record?.__pendingRateSettings).toEqual({})
  expect(line.state).toMatchObject({ columnMapping: { price: 'K' }, exchangeRate: '58' })
})
