/*
 * Asks the server at intervals whether it answers, and logs one critical entry when it has been
 * silent several times in a row and one entry when it is back. The counters belong to the module,
 * so one monitor runs for each page.
 */
import { getAPIConfig } from '../foundation/api'
import { logger } from '../foundation/logger/logger'

const PROBE_EVERY_MS = 60_000
const FIRST_PROBE_MS = 5_000
const PROBE_LIMIT_MS = 8_000
const MISSES_OF_AN_OUTAGE = 3

let stop: (() => void) | null = null
let misses = 0
let isDown = false

async function answers(address: string): Promise<boolean> {
  try {
    const { status } = await fetch(address, {
      cache: 'no-store',
      signal: AbortSignal.timeout(PROBE_LIMIT_MS),
    })
    // A refusal such as 401 or 404 still proves that a server answers. Statuses from 500 up count
    // as a miss, like a timeout.
    return status >= 200 && status < 500
  } catch {
    return false
  }
}

async function probeApiHealth(): Promise<void> {
  if (document.hidden) return
  const { baseURL } = getAPIConfig()
  // The second address is asked only if the first fails.
  const isReachable = (await answers(`${baseURL}/api/v1/health`)) || (await answers(`${baseURL}/api/health`))
  const context = { detectedAt: new Date().toISOString(), source: 'downtimeMonitor' }
  if (isReachable) {
    if (isDown)
      logger.info('API reachable again (service restored)', {
        endpoint: 'downtime-monitor',
        extraData: context,
      })
    isDown = false
    misses = 0
    return
  }
  misses += 1
  // With probes at 5, 60 and 120 seconds, a server that is silent from the start is reported at
  // the third.
  if (isDown || misses < MISSES_OF_AN_OUTAGE) return
  isDown = true
  logger.critical('API unreachable from POS client', null, {
    endpoint: 'downtime-monitor',
    extraData: { consecutiveFailures: misses, url: baseURL, ...context },
  })
}

/** Tells the administrator about an outage, once, and about its end. */
export function startDowntimeMonitor(): void {
  if (stop) return
  const first = setTimeout(probeApiHealth, FIRST_PROBE_MS)
  const timer = setInterval(probeApiHealth, PROBE_EVERY_MS)
  stop = () => {
    clearTimeout(first)
    clearInterval(timer)
  }
}

export function stopDowntimeMonitor(): void {
  stop?.()
  stop = null
  misses = 0
  isDown = false
}
