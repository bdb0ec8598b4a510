/*
 * Watches a newly booked sale until it has a server id, then writes back those of its return and
 * charge lines that are no longer stored. A change to stored sales triggers the check, and a timer
 * does so in any case. Both paths end in restoreLines, which adds only what is missing and so may
 * run twice.
 */
import { isCharge, isExchangeReturn } from '../../../common/sale/lineKinds'
import { serverIdOf } from '../../storage/database/records'
import { writeTogether } from '../../storage/database/writeTogether'
import { followStored } from '../../storage/live/followStored'
import { findSaleRowByAnyId } from './findSale'
import { readLinesToChange } from './saleLines'
import type { SaleLineRow, SaleRow } from './storedSales'

const AFTER_NEWS_MS = 2_000
const AT_LATEST_MS = 6_000
const MOST_READS = 3

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/**
 * Returned goods and charges name no product, so a server's copy of the bill may come without them. Once the bill has
 * been sent, whatever of them is gone from this device is put back.
 */
export function keepReturnsAndCharges(sale: SaleRow, lines: readonly SaleLineRow[]): void {
  const watched = lines.filter(line => isExchangeReturn(line) || isCharge(line))
  if (watched.length === 0) return
  // Runs from timers that nobody awaits, so a failure has to be caught here.
  const restore = () =>
    restoreLines(sale, watched).catch(error =>
      console.error('[Sales] Failed to preserve exchange return items:', error),
    )
  // The await comes before stop(), so `stop` is assigned by then even if the callback is run at
  // once.
  const stop = followStored(['sales'], async () => {
    if (!(await readServerId(sale))) return
    stop()
    setTimeout(restore, AFTER_NEWS_MS)
  })
  setTimeout(() => {
    stop()
    void restore()
  }, AT_LATEST_MS)
}

async function restoreLines(sale: SaleRow, lines: readonly SaleLineRow[]): Promise<void> {
  const serverId = await waitForServerId(sale)
  if (!serverId) return
  await writeTogether(['tables'], async tx => {
    // Read and written in one transaction. The number is blanked because another bill may carry
    // the same one.
    const stored = await readLinesToChange(tx, { ...sale, server_id: serverId, sale_number: null })
    const known = new Set(stored.map(line => line.local_id))
    const missing = lines.filter(line => !known.has(line.local_id))
    // The line now points to the server's id of the sale.
    for (const line of missing) tx.put('tables', { ...line, sale_id: serverId })
  })
}

async function readServerId(sale: SaleRow): Promise<number> {
  return serverIdOf((await findSaleRowByAnyId(sale.local_id)) ?? {})
}

/**
 * Reads up to three times with a second between; 0 means no id came, and restoreLines then gives
 * up.
 */
async function waitForServerId(sale: SaleRow): Promise<number> {
  for (let read = 1; read <= MOST_READS; read++) {
    const serverId = await readServerId(sale)
    if (serverId) return serverId
    if (read < MOST_READS) await wait(1_000)
  }
  return 0
}
