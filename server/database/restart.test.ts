/*
 * Runs a real PostgreSQL in a temporary data folder and disturbs it: once by a signal in the
 * middle of a transaction, once by changing the rights of the folder between two starts. Both
 * tests go through `openDatabase`, so folder, restart and migrations take part. Afterwards they
 * look at the id sequences, because an id given twice would confuse two records.
 */
import { readFileSync } from 'node:fs'
import { chmod, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { newShop } from '../accounts/testing'
import { readConfig } from '../config'
import { skipUsedIds } from '../records/skipUsedIds'
import { writeRecords } from '../records/write'
import { createServer } from '../server'
import { sale } from '../sync/push/testing'
import { openDatabase } from './openDatabase'

test('a database that dies in a transaction costs its requests a 503, and nothing else', {
  timeout: 60_000,
}, async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const config = { ...readConfig({}), dataDir: await mkdtemp(join(tmpdir(), 'tavro-restart-')) }
  const database = await openDatabase(config)
  const app = await createServer({ config, database, applicationDir: '', sendSms: async () => {} })
  // The folder goes last: PostgreSQL works in it until `close` returns.
  onTestFinished(async () => {
    await app.close()
    await database.close()
    await rm(config.dataDir, { recursive: true, force: true })
    log.mockRestore()
  })
  const { owner, businessId } = await newShop({ app, database, config, texts: [], listen: async () => '' })
  const heard: string[] = []
  await database.listen('test_notices', payload => heard.push(payload))
  const changes = [sale(0, 1)]
  const push = async () => (await owner.call('POST', '/api/v1/sync/push', { changes })).status

  let waitingPush: Promise<number> | undefined
  const brokenOff = writeRecords(database, businessId, async records => {
    await records.newIds(1000)
    waitingPush = push()
    // A lock that is not granted shows that the push now waits behind this open transaction.
    await expect.poll(() => database.query('select from pg_locks where not granted')).not.toEqual([])
    // The file has several lines; `parseInt` stops after the number in the first.
    const pid = Number.parseInt(readFileSync(join(config.dataDir, 'postgres/postmaster.pid'), 'utf8'), 10)
    process.kill(pid, 'SIGQUIT')
    await waitingPush
  })
  await expect(brokenOff).rejects.toThrow()
  expect(await waitingPush).toBe(503)

  await expect.poll(push, { timeout: 30_000 }).toBe(200)
  const [{ is_known } = {}] = await database.query(
    'select max(id) <= (select last_value from record_ids) as is_known from sales',
  )
  expect(is_known, 'the database will not give the id of this sale again').toBe(true)
  // PostgreSQL keeps no notice for a listener that is away, so each try sends a new one.
  const hears = async () => {
    await database.query(`select pg_notify('test_notices', 'again')`)
    return heard
  }
  await expect.poll(hears, { timeout: 10_000 }).toContain('again')
})

test('a backup that comes back from a stick starts, and gives no id that it may have given before', {
  timeout: 60_000,
}, async () => {
  const config = { databaseUrl: null, dataDir: await mkdtemp(join(tmpdir(), 'tavro-backup-')) }
  onTestFinished(() => rm(config.dataDir, { recursive: true, force: true }))
  await (await openDatabase(config)).close()
  // 0o755 & 0o027 leaves 0o005, so the next start has to set the folder to 0o700 again.
  await chmod(join(config.dataDir, 'postgres'), 0o755)

  const database = await openDatabase(config)
  await skipUsedIds(database)
  const [next] = await database.query<{ ids: number[] }>(
    `select array[nextval('record_ids'), nextval('shop_orders_id_seq')] as ids`,
  )
  await database.close()
  expect(Math.min(...(next?.ids ?? []))).toBeGreaterThan(100)
})
