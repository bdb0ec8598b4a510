import { isProductPayloadIncomplete } from '../merge/products'

/** Fetches whole records from the server and stores them. Fails when the server cannot be asked. */
type Repair = (ids: readonly number[]) => Promise<void>

const FIRST_DELAY_MS = 350
const LONGEST_DELAY_MS = 60_000
const IDS_PER_REQUEST = 100
const MOST_IDS = 500

let repair: Repair | null = null
const queued = new Set<number>()
let delayInMs = FIRST_DELAY_MS
let isScheduled = false

/** Fetching belongs to sync, which lies above: the start-up hands it over. */
export function setProductRepair(fetchAndStore: Repair): void {
  repair = fetchAndStore
}

type Row = Readonly<Record<string, unknown>>

/** A product that came without something every product has is shown as it is and fetched whole soon. */
export function repairIncompleteProducts(products: readonly Row[]): void {
  const incomplete = products.filter(isProductPayloadIncomplete)
  if (incomplete.length > 0)
    queueIncompleteProductRepair(incomplete.map(({ id, server_id }) => Number(id || server_id)))
}

/** Gives whether there was anything to queue. */
export function queueIncompleteProductRepair(ids: readonly number[]): boolean {
  const valid = ids.filter(id => id > 0)
  for (const id of valid) if (queued.size < MOST_IDS) queued.add(id)
  if (!isScheduled) schedule()
  return valid.length > 0
}

/** Failed requests are repeated at growing intervals. */
async function flushIncompleteProductRepairs(): Promise<void> {
  const ids = [...queued].slice(0, IDS_PER_REQUEST)
  try {
    if (!repair) throw new Error('not connected')
    await repair(ids)
    for (const id of ids) queued.delete(id)
    delayInMs = FIRST_DELAY_MS
  } catch (error) {
    console.warn('[ProductGuard] integrity repair failed:', error instanceof Error ? error.message : error)
    delayInMs = Math.min(delayInMs * 2, LONGEST_DELAY_MS)
  }
  schedule()
}

function schedule(): void {
  isScheduled = queued.size > 0
  if (isScheduled) setTimeout(flushIncompleteProductRepairs, delayInMs)
}
