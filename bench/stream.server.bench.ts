/*
 * Measures what the sync stream costs a server in memory and processor time. The server is built
 * and started as a child process on a Postgres of its own, while this process makes the shop and
 * writes records straight into the same database. Test sockets play the devices. Each test reads
 * the child's usage before and after its load: 200 devices that stay connected, 200 that come back
 * after many changes, and one first download of a large shop.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { build } from 'vite'
import { onTestFinished, test } from 'vitest'
import { newShop } from '../server/accounts/testing'
import { readConfig } from '../server/config'
import { connectDatabase } from '../server/database/database'
import { migrate } from '../server/database/migrate'
import { startOwnPostgres } from '../server/database/ownPostgres'
import { writeRecords } from '../server/records/write'
import { createServer } from '../server/server'
import { catchUp, emptyCopy, greet, loadFrames, startDownload } from '../server/sync/stream/testing'

const DEVICES = 200
/** The server answers any message of this process with what it has used. */
const TELL_USAGE = encodeURIComponent(
  'process.on("message", () => process.send({ ...process.memoryUsage(), ...process.cpuUsage() }))',
)

/** The real server in a process of its own, so that its memory and processor time are those of nobody else. */
async function startServer() {
  const folder = await mkdtemp(join(tmpdir(), 'tavro-bench-'))
  const postgres = await startOwnPostgres(join(folder, 'data'))
  const database = connectDatabase(postgres.connection)
  await migrate(database)

  // Its packages are found from within the project only.
  const root = join(import.meta.dirname, '..')
  const program = join(root, 'dist/bench')
  const { serverBuild } = await import(join(root, 'scripts/serverBuild.js'))
  await build({ root, logLevel: 'warn', ...serverBuild(program) })
  const { host, user, database: name } = postgres.connection
  // The --import module runs before main.js and adds the answer about usage, which travels over
  // the 'ipc' channel. Port 0 lets the system choose a free port, so standard output is piped to
  // learn the address.
  const server = spawn(
    process.execPath,
    ['--import', `data:text/javascript,${TELL_USAGE}`, join(program, 'main.js')],
    {
      stdio: ['ignore', 'pipe', 'inherit', 'ipc'],
      env: {
        ...process.env,
        PORT: '0',
        HOST: '127.0.0.1',
        DATABASE_URL: `postgres://${user}@/${name}?host=${host}`,
      },
    },
  )
  // The first output must contain the address. If the process exits first, the line is its exit
  // code, no address is found and the error below tells the code.
  const [line] = await Promise.race([once(server.stdout ?? server, 'data'), once(server, 'exit')])
  // The match ends at the last digit, which leaves out any punctuation after the port.
  const address = /http:\S+\d/.exec(String(line))?.[0]
  if (!address) throw new Error(`The server did not start: ${line}`)

  const config = { ...readConfig({}), dataDir: folder }
  // This second server in the test's own process is there to make the shop; the devices talk to
  // the child.
  const app = await createServer({ config, database, applicationDir: '', sendSms: async () => {} })
  await app.ready()
  // The child must be gone before its database stops, and the folder goes last because it holds
  // the data of Postgres.
  onTestFinished(async () => {
    server.kill()
    await once(server, 'exit')
    await app.close()
    await database.close()
    await postgres.stop()
    await rm(folder, { recursive: true, force: true })
  })
  return {
    server,
    address,
    database,
    ...(await newShop({ app, database, config, texts: [], listen: async () => '' })),
  }
}

async function usageOf(server: ChildProcess) {
  server.send('usage')
  const [usage] = await once(server, 'message')
  // Memory comes in bytes and processor time in microseconds: 1,500,000 of user and 500,000 of
  // system time make 2,000 ms. The time counts from the start of the process, so callers subtract
  // an earlier reading.
  return { megabytes: usage.rss / 1e6, cpuMs: (usage.user + usage.system) / 1000 }
}

/** Gives the function that ends the watch and tells the most megabytes. */
function watchMemory(server: ChildProcess): () => number {
  let peak = 0
  // Asks ten times a second, so a peak between two answers can go unseen. The result is 0 if no
  // answer has come yet.
  const watch = setInterval(async () => {
    peak = Math.max(peak, (await usageOf(server)).megabytes)
  }, 100)
  return () => {
    clearInterval(watch)
    return peak
  }
}

test(`${DEVICES} connected devices`, async () => {
  const { server, address, database, owner, businessId, branchId } = await startServer()
  const before = await usageOf(server)
  // A function, so that each socket starts from a copy of its own.
  const copy = () => ({ ...emptyCopy(), since: '2026-01-01T00:00:00' })
  const sockets = []
  // The devices connect one after another, and the processor time of all is then divided by 200.
  for (let device = 0; device < DEVICES; device++) sockets.push(await catchUp(address, owner, copy()))
  const connected = await usageOf(server)
  console.log(
    `${DEVICES} devices: ${(connected.megabytes - before.megabytes).toFixed(0)} MB more, ${((connected.cpuMs - before.cpuMs) / DEVICES).toFixed(1)} ms of processor time to connect each`,
  )

  // Nothing is sent meanwhile, so the time used is what 200 open connections cost by themselves.
  await sleep(10_000)
  const idle = await usageOf(server)
  console.log(`Idle for 10 s: ${(idle.cpuMs - connected.cpuMs).toFixed(0)} ms of processor time`)

  const times = []
  for (let change = 0; change < 50; change++) {
    // The time runs from before the write until all the sockets have the change. The next change
    // waits for that, so two never overlap.
    const start = performance.now()
    await writeRecords(database, businessId, records =>
      records.create('products', { business_id: businessId, branch_id: branchId, product_name: 'Soap' }),
    )
    await Promise.all(
      sockets.map(async socket => {
        const { wm } = await socket.next('changes_batch')
        // Tells the server how far this device has come, with the mark from the batch itself.
        socket.send({ type: 'changes_received', wm })
      }),
    )
    times.push(performance.now() - start)
  }
  const busy = await usageOf(server)
  // Usage is divided by the 50 changes, not by the devices. Of the 50 sorted times the one at
  // index 25 is printed, the upper of the two middle ones.
  console.log(
    `One change to all: ${((busy.cpuMs - idle.cpuMs) / 50).toFixed(1)} ms of processor time, with the last device after ${times.sort((a, b) => a - b)[25]?.toFixed(0)} ms; ${busy.megabytes.toFixed(0)} MB in all`,
  )
})

test(`${DEVICES} devices come back after 20,000 changes`, async () => {
  const { server, address, database, owner, businessId, branchId } = await startServer()
  const start = { ...emptyCopy(), since: '2026-01-01T00:00:00' }
  // Twenty portions of 1,000 make the 20,000 changes. The repeated sentence gives each product a
  // description of 675 characters.
  for (let portion = 0; portion < 20; portion++)
    await writeRecords(database, businessId, records =>
      records.createAll(
        Array.from({ length: 1000 }, (_, no) => ({
          kind: 'products' as const,
          business_id: businessId,
          branch_id: branchId,
          product_name: `Milk powder ${portion}-${no}`,
          description: 'About as long as the record of a product is. '.repeat(15),
        })),
      ),
    )
  // Read after the writes, so that the figures below belong to the devices' return.
  const before = await usageOf(server)
  const begin = performance.now()
  const peakOf = watchMemory(server)
  // Here all the devices connect at the same time, which is what drives the memory up.
  await Promise.all(
    Array.from({ length: DEVICES }, async () => {
      const socket = await greet(address, owner, {
        ...start,
        initial_done: true,
        batch_size: 10_000,
        features: ['changes_brotli_http_v1'],
      })
      // One wait for the closing batch lasts through the whole loop, while the wait for a download
      // is renewed on each turn.
      const upToDate = socket.next('changes_batch')
      for (;;) {
        // Each download is answered with its wm. A plain changes_batch means that nothing is left
        // to download and ends this device's part.
        const { type, wm } = await Promise.race([socket.next('changes_batch_download'), upToDate])
        if (type === 'changes_batch') return
        socket.send({ type: 'changes_received', wm })
      }
    }),
  )
  // Stops the questions as well, which would otherwise go on after the test.
  const peak = peakOf()
  const after = await usageOf(server)
  console.log(
    `All are up to date after ${((performance.now() - begin) / 1000).toFixed(1)} s; memory from ${before.megabytes.toFixed(0)} to ${peak.toFixed(0)} MB at most, processor time for each ${((after.cpuMs - before.cpuMs) / DEVICES).toFixed(0)} ms`,
  )
})

test('the first download of 50,000 products and 100,000 sales', async () => {
  const { server, address, database, owner, businessId, branchId } = await startServer()
  // The data is an SQL expression put into the statement, so Postgres works it out anew for each
  // n; the other values go as parameters. The local id joins kind and number, as in 'sales5'.
  const fill = (kind: string, count: number, data: string) =>
    database.query(
      `insert into records (kind, business_id, branch_id, local_id, created_at, updated_at, created_no, change_no, changed_at, data)
       select $1, $2, $3, $1 || n, now(), now(), n, n, now(), ${data} from generate_series(1, $4::int) n`,
      [kind, businessId, branchId, count],
    )
  await fill(
    'products',
    50_000,
    `jsonb_build_object('product_name', 'Milk powder ' || md5(n::text), 'item_code', n::text, 'selling_price', n / 7.0, 'stock', n % 300, 'average_cost', n / 9.0, 'barcode', n * 7919, 'description', null, 'unit', 'pcs', 'status', 'active', 'tags', '[]'::jsonb)`,
  )
  await fill(
    'sales',
    100_000,
    `jsonb_build_object('sale_number', left(md5(n::text), 6), 'total_amount', n / 3.0, 'payment_method', 'cash', 'status', 'completed', 'cashier_id', 7, 'notes', null)`,
  )
  // Gives the planner fresh statistics after 150,000 inserted rows.
  await database.query('vacuum analyze')
  const before = await usageOf(server)
  // Taken before the download is asked for, so each stage's time is counted from the request and
  // includes the stages before it.
  const start = performance.now()
  const { socket } = await startDownload(address, owner)
  const peakOf = watchMemory(server)
  const files = []
  for (let stage = 1; stage <= 3; stage++) {
    // The files are kept for later, so the stage times do not include loading them.
    files.push(await socket.next('initial_stage_download'))
    console.log(`Stage ${stage} is ready after ${((performance.now() - start) / 1000).toFixed(1)} s`)
  }
  const peak = peakOf()
  // Read before the files are loaded, which keeps the cost of serving them out of the processor
  // time.
  const after = await usageOf(server)
  console.log(
    `Processor time ${(after.cpuMs - before.cpuMs).toFixed(0)} ms; memory from ${before.megabytes.toFixed(0)} to ${peak.toFixed(0)} MB at most`,
  )
  const loading = performance.now()
  // One file after another, so the time printed is the sum for all three stages.
  for (const file of files) await loadFrames(address, owner, file)
  console.log(`Loaded and checked in ${((performance.now() - loading) / 1000).toFixed(1)} s`)
})
