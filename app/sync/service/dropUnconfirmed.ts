import { KINDS, type Kind } from '../../../common/records/kinds'
import { figureHoldersOf } from '../../../common/records/trueRecords'
import { toEpochMs } from '../../../common/time/time'
import { authService } from '../../auth/authService'
import { listPendingSales } from '../../data/sales/pending/records'
import { callServer } from '../../foundation/api'
import { recordKey, storeOfTable } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { listOutbox } from '../../storage/outbox/outbox'
import { getRowsByPkPrefix } from '../../storage/reads/queries'
import { applyTrueRows } from '../apply/applyTrueRows'
import type { ServerRow } from '../apply/readIncoming'

/** For so long a record that another till has told of may be on its way to the server. */
export const ON_ITS_WAY_MS = 600_000
/** With the products, accounts and customers that count them, it is still one question. */
const MOST_AT_ONCE = 40

const SENT_KINDS = (Object.keys(KINDS) as Kind[]).filter(kind => KINDS[kind].pushedAs)

/**
 * What another device has told of and never sent would count in all figures here for good, and nobody could delete it.
 * A record on which something builds that waits here stays, since the other device may only have lost its connection.
 */
export async function dropUnconfirmed(isCurrent: () => boolean): Promise<void> {
  const business_id = authService.user?.business_id
  const late = (await Promise.all(SENT_KINDS.map(readLate))).flat()
  if (!business_id || late.length === 0) return
  const waiting = JSON.stringify([
    await listOutbox('pending', { strict: true }),
    await listOutbox('syncing', { strict: true }),
    await listPendingSales(),
  ])
  const isNeeded = ({ local_id, local_sale_id }: TableRow) =>
    [local_id, local_sale_id].some(id => id && waiting.includes(String(id)))
  const unneeded = late.filter(({ row }) => !isNeeded(row))

  for (let start = 0; start < unneeded.length; start += MOST_AT_ONCE) {
    const portion = unneeded.slice(start, start + MOST_AT_ONCE)
    const unwanted = portion.map(({ kind, row }) => ({ kind, id: null, local_id: row.local_id ?? null }))
    const holders = portion.flatMap(({ kind, row }) => figureHoldersOf(kind, row))
    const askedAt = performance.now()
    const answer = await callServer<{ rows: ServerRow[] }>('/api/v1/sync/records', {
      body: { business_id, records: [...unwanted, ...holders] },
    })
    if (!answer.ok || !isCurrent()) return
    await applyTrueRows(answer.data.rows, { unwanted, askedAt, isCurrent })
  }
}

async function readLate(kind: Kind): Promise<{ kind: Kind; row: TableRow }[]> {
  const rows = await getRowsByPkPrefix(storeOfTable(kind), recordKey(kind, null, ''))
  return rows.flatMap(row => {
    const heardAt = toEpochMs(row._relayed_at)
    return heardAt > 0 && Date.now() - heardAt >= ON_ITS_WAY_MS ? [{ kind, row }] : []
  })
}
