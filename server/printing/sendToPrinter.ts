import { lookup } from 'node:dns/promises'
import { connect } from 'node:net'
import { type NetworkAddress, type PrinterNetwork, refusalFor } from '../../common/printers/networkPrinter'

/** For an answer to the call, and for each further part of the job. */
const PATIENCE_MS = 5_000
/** A printer that has everything may still keep the line open. */
const HANG_UP_MS = 1_000

/** A till waits 30 s. What comes out after it was told of a failure would be printed twice. */
const LONGEST_WAIT_MS = 15_000

const NOT_REACHABLE = 'Printer is not reachable on this host/port'
const NOT_TAKING = 'The printer does not take the job. Check its paper, cover and power, then print again.'
const BUSY = 'The printer is busy with other jobs. Print again in a moment.'

/** Printers take one connection at a time, and refuse a second till's meanwhile. */
const lastJobs = new Map<string, Promise<unknown>>()

/** Hands bytes to a printer of the shop's network. Gives the sentence that says why not, or null. */
export async function sendToPrinter(
  network: PrinterNetwork | null,
  { host, port }: NetworkAddress,
  bytes: Uint8Array,
): Promise<string | null> {
  // The address that was checked is the one that is called: a name could mean another one a moment later.
  const found = network && (await lookup(host, 4).catch(() => null))
  const refusal = refusalFor(network, { host: found?.address ?? host, port })
  if (refusal) return refusal
  if (!found) return NOT_REACHABLE

  const { address } = found
  const key = `${address}:${port}`
  const latestStart = Date.now() + LONGEST_WAIT_MS
  const job = Promise.resolve(lastJobs.get(key)).then(() =>
    Date.now() > latestStart ? BUSY : write(address, port, bytes),
  )
  lastJobs.set(key, job)
  const fault = await job
  if (lastJobs.get(key) === job) lastJobs.delete(key)
  return fault
}

function write(host: string, port: number, bytes: Uint8Array): Promise<string | null> {
  return new Promise(resolve => {
    let isConnected = false
    const socket = connect({ host, port, timeout: PATIENCE_MS })
    const end = (fault: string | null) => {
      resolve(fault)
      socket.destroy()
    }
    // What a printer says of itself is read and dropped.
    socket.resume()
    socket.on('connect', () => {
      isConnected = true
      socket.end(bytes)
    })
    socket.on('finish', () => {
      // Closed gently, so that what is still on its way arrives.
      setTimeout(() => resolve(null), HANG_UP_MS).unref()
    })
    socket.on('timeout', () => end(isConnected ? NOT_TAKING : 'Connection timed out'))
    socket.on('error', () => end(isConnected ? NOT_TAKING : NOT_REACHABLE))
    socket.on('close', () => end(socket.writableFinished ? null : NOT_TAKING))
  })
}
