/*
 * Brings the server up and takes it down again. `start` readies the database before it listens,
 * then starts the background work and gives back the function that undoes it. The promise
 * `started` is shared: an ending process waits for it to get that function, a parent process hears
 * from this one only after it is fulfilled, and a rejection is printed and ends the process with
 * code 1.
 */
import type { Server } from 'node:net'
import { networkInterfaces } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { completeBranches } from './accounts/firstRecords'
import { ensurePlatformOwner } from './accounts/platformOwner'
import { type Config, ConfigError, readConfig } from './config'
import { watchProcesses } from './console/processWatch'
import { presentWorker } from './database/askers'
import { isUnreachable } from './database/database'
import { openDatabase } from './database/openDatabase'
import { DatabaseStartError } from './database/postgresPrograms'
import { acceptMore, MOST_WAITING } from './http/acceptMore'
import { boundOutput } from './http/boundOutput'
import { followCertificate } from './http/followCertificate'
import { guardMemory } from './http/fullMemory'
import { shareThread } from './http/threadShare'
import { smsSender } from './messages/smsSender'
import { startDailyTotals } from './push/dailyTotals'
import { skipUsedIds } from './records/skipUsedIds'
import { noteRelease } from './releases/release'
import { createServer } from './server'

/** Starts everything and gives the function that ends it in the right order: first requests, then the database. */
async function start(): Promise<() => Promise<void>> {
  // These two stand before the `try`: when one of them throws, there is no open database here to
  // close.
  const config = readConfig()
  const database = await openDatabase(config)
  try {
    await skipUsedIds(database)
    await ensurePlatformOwner(database, config)
    await completeBranches(database)
    const applicationDir = join(dirname(fileURLToPath(import.meta.url)), '../app')
    await noteRelease(database, applicationDir)
    const ground = { config, database, applicationDir, sendSms: smsSender(config.smsGateway) }
    const app = await createServer(ground)
    await app.listen({ port: config.port, host: config.host || everyAddress(), backlog: MOST_WAITING })
    const acceptNoMore = await acceptMore(app.server)
    const noteEnd = await watchProcesses(database)
    console.log(`Tavro is running at ${addressOf(config, app.server.address())}`)
    boundOutput()
    // Settings are read anew at each call, so a later look at `tls` does not get the value of
    // `config` from the start.
    followCertificate(app.server, () => readConfig().tls)
    const stopDailyTotals = startDailyTotals(ground)
    const stopSharing = shareThread(presentWorker)
    const stopGuarding = guardMemory()
    return async () => {
      stopDailyTotals()
      stopSharing()
      stopGuarding()
      acceptNoMore()
      // Requests still running may need the database, so it closes last, after `noteEnd` too.
      await app.close()
      await noteEnd()
      await database.close()
    }
  } catch (error) {
    await database.close()
    throw error
  }
}

/** Both kinds of address where the machine has both. */
function everyAddress(): string {
  // One IPv6 address on one interface is enough, and the loopback `::1` counts as well.
  const isIPv6On = Object.values(networkInterfaces()).some(list => list?.some(one => one.family === 'IPv6'))
  return isIPv6On ? '::' : '0.0.0.0'
}

function addressOf({ tls, host }: Config, listening: ReturnType<Server['address']>): string {
  const port = typeof listening === 'object' ? listening?.port : ''
  const isEveryAddress = !host || host === '::' || host === '0.0.0.0'
  const name = isEveryAddress ? 'localhost' : host.includes(':') ? `[${host}]` : host
  return `${tls ? 'https' : 'http'}://${name}:${port}/`
}

/** What went wrong as one sentence where the person who starts the server can mend it, else the whole error. */
function explain(error: unknown): unknown {
  if (error instanceof ConfigError || error instanceof DatabaseStartError) return error.message
  const { code, port } = error as { code?: string; port?: number }
  if (code === 'EADDRINUSE') return `Port ${port} is in use: stop the other program, or set another PORT.`
  // Files can give EACCES too, but without a port; such an error goes on to the last line whole.
  if (code === 'EACCES' && port) return `Port ${port} needs more rights than this user has: set another PORT.`
  if (isUnreachable(error))
    return `The database in DATABASE_URL cannot be reached: ${(error as Error).message}`
  return error
}

const started = start()
let isEnding = false

async function end(): Promise<void> {
  // One Ctrl+C arrives twice: from the terminal and from npm.
  if (isEnding) return
  isEnding = true
  // An orderly end that hangs is cut off after 15 seconds, with code 1 instead of 0.
  setTimeout(() => process.exit(1), 15_000).unref()
  // A signal during the start waits until the start is through, then stops what it has started.
  const stop = await started.catch(() => null)
  await stop?.()
  process.exit()
}
process.on('SIGTERM', end)
process.on('SIGINT', end)

const TELL_EVERY_MS = 5000

/** Whoever has started this process starts it again when it ends or tells nothing any more, and it ends with him. */
if (process.send) {
  // Without its parent the process ends at once and skips the orderly stop.
  process.on('disconnect', () => process.exit(1))
  // The content is not read: whatever message the parent sends is the order to end.
  process.on('message', end)
  const tell = () => process.send?.('alive')
  started.then(
    () => {
      tell()
      setInterval(tell, TELL_EVERY_MS).unref()
    },
    () => {},
  )
}

started.catch(error => {
  console.error(explain(error))
  process.exit(1)
})
