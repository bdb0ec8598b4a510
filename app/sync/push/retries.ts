import { requeueOrphanedSales, type SaleUploads } from '../../data/sales/orphanedSales'
import { readSetting } from '../../foundation/settingsStore'
import { lsUnderscore } from '../../foundation/slot'
import type { OutboxEntry } from '../../storage/database/schema'
import { listOutbox, pruneAppliedOutbox, resetOutboxForRetry } from '../../storage/outbox/outbox'
import { isUnresolvedReturnLineError, PASSING_REFUSAL } from '../../storage/outbox/pushErrors'
import { lookUpCreates } from './lookUp'
import { storeServerIds } from './serverIds'

const RECOVER_EVERY_MS = 5 * 60_000
const DAY_MS = 24 * 60 * 60_000
const LAST_RETRY_KEY = lsUnderscore('outbox_daily_error_retry_at')

/** A failed change that may well pass by itself now. */
function isRetryableOutboxError({ error, reason }: Pick<OutboxEntry, 'error' | 'reason'>): boolean {
  const text = `${error ?? ''} ${reason ?? ''}`
  return PASSING_REFUSAL.test(text) || isUnresolvedReturnLineError(text)
}

const saleUploads: SaleUploads = {
  findOnServer: sales =>
    lookUpCreates(
      sales.map(({ local_id, business_id, branch_id }) => ({
        entity: 'sales',
        action: 'create',
        local_id,
        data: { business_id, branch_id },
      })),
    ),
  applyServerId: (localId, serverId) =>
    storeServerIds([{ kind: 'sales', localId, serverId, fields: {}, data: {} }]),
}

let lastRecoveryAt = Number.NEGATIVE_INFINITY

/**
 * Now and then, when nothing else can be sent: queues again what was refused too early or has lost its place in the queue.
 * Once a day every failed change gets another chance: a right may have been given, or a fault mended. Not so an edit
 * that was refused and undone here: it would come back unasked, with the rights of whoever is signed in by then.
 */
export async function requeueLostChanges(): Promise<boolean> {
  if (performance.now() - lastRecoveryAt < RECOVER_EVERY_MS) return false
  lastRecoveryAt = performance.now()
  const failed = (await listOutbox('error')).filter(entry => !entry.is_refused)
  const retried = isRetryDay(failed) ? failed : failed.filter(isRetryableOutboxError)
  const { reset } = await resetOutboxForRetry(retried.map(({ id }) => id))
  const { requeued } = await requeueOrphanedSales(saleUploads)
  await pruneAppliedOutbox()
  return reset + requeued > 0
}

function isRetryDay(failed: readonly OutboxEntry[]): boolean {
  // A clock that ran ahead for an hour must not put the next retry off for years.
  const sinceLastMs = Math.abs(Date.now() - Number(readSetting(LAST_RETRY_KEY)))
  if (failed.length === 0 || sinceLastMs < DAY_MS) return false
  try {
    localStorage.setItem(LAST_RETRY_KEY, String(Date.now()))
    return true
  } catch {
    return false
  }
}
