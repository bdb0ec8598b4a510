import { KINDS } from '../../../common/records/kinds'
import { noteProductId } from '../../data/sales/pending/records'
import type { OutboxEntry } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { MAX_PUSH_UNACK_ATTEMPTS } from '../../storage/outbox/pushErrors'
import { reportSyncHealthIssue, reportSyncHealthRecovery } from '../../storage/outbox/syncHealth'
import { releaseWaitingEdits } from '../../storage/outbox/unsyncedEdits'
import type { Verdict } from './answer'
import { kindOf } from './batches'
import { announceItemCode, type KnownRecord, storeServerIds } from './serverIds'
import { noteDoubtfulFigures, noteDoubts } from './trueRecords'

export interface Settled {
  entry: OutboxEntry
  verdict: Verdict
}

/** What else is known of the answer, for whoever looks at the change later. */
export interface AnswerNote {
  httpStatus?: number
  timestamp?: string
}

/**
 * Notes in the outbox what became of sent changes, and gives new records the ids of the server. Gives the number of
 * those that are done. When the device dies in between, the same changes go out again and get the same answer.
 */
export async function settle(
  settled: readonly Settled[],
  { httpStatus, timestamp }: AnswerNote = {},
): Promise<number> {
  const now = new Date().toISOString()
  const note = { httpStatus, timestamp: timestamp ?? now }
  const created: KnownRecord[] = []
  const doubtful: OutboxEntry[] = []
  const counted: OutboxEntry[] = []
  let [waiting, exhausted] = [0, 0]
  await writeTogether(['outbox', 'meta', 'tables'], async tx => {
    for (const { entry, verdict } of settled) {
      const stored = await tx.get<OutboxEntry>('outbox', entry.id)
      if (!stored) continue // Cancelled meanwhile.
      // A refused create stays as it is: there is no other record to show, and it may be the only trace of a sale.
      const isRefused = verdict.status === 'error' && verdict.isRefusal && stored.action !== 'create'
      const isOvertaken = stored.is_overtaken && verdict.status === 'applied'
      if (isOvertaken && stored.action === 'create') counted.push(stored)
      else if (isRefused || isOvertaken) doubtful.push(stored)
      const changed = {
        ...stored,
        ...outcomeOf(stored, verdict, note),
        ...(isRefused && { is_refused: true }),
        updated_at: now,
      }
      tx.put('outbox', changed)
      if (verdict.status === 'pending' && changed.status === 'error') exhausted++
      else if (verdict.status === 'pending') waiting++
      const known = readCreated(stored, verdict)
      if (known) created.push(known)
      if (known) await releaseEditsOf(tx, known, now)
      if (known?.kind === 'products') await noteProductId(tx, known.localId, known.serverId)
    }
    await noteDoubts(tx, doubtful)
    await noteDoubtfulFigures(tx, counted)
  })
  if (waiting) reportSyncHealthIssue('pushOutboxWait', `${waiting} row(s) waiting for server_id`)
  if (exhausted) reportSyncHealthIssue('pushOutbox', `${exhausted} row(s) exhausted unack retries`)

  const applied = settled.filter(({ verdict }) => verdict.status === 'applied').length
  if (applied) reportSyncHealthRecovery(3)
  for (const record of created) announceItemCode(record)
  await storeServerIds(created)
  return applied
}

function outcomeOf(
  entry: OutboxEntry,
  verdict: Verdict,
  { httpStatus, timestamp }: AnswerNote,
): Partial<OutboxEntry> {
  if (verdict.status === 'applied') {
    const { serverId, reason } = verdict
    return {
      status: 'applied',
      data: withoutSecrets(entry.data),
      error: null,
      error_status: null,
      server_timestamp: timestamp,
      server_result: { acknowledged: true, server_id: serverId, timestamp },
      ...(serverId && { entity_id: serverId }),
      reason: reason ?? (entry.action === 'create' ? `Synced with server_id=${serverId}` : entry.reason),
    }
  }
  const attempts = (entry.push_unack_count ?? 0) + 1
  const isCounted = verdict.status === 'pending' && verdict.isCounted
  const isExhausted = isCounted && attempts >= MAX_PUSH_UNACK_ATTEMPTS
  const attemptNote = isExhausted
    ? ` · exhausted after ${MAX_PUSH_UNACK_ATTEMPTS} attempts`
    : ` (attempt ${attempts}/${MAX_PUSH_UNACK_ATTEMPTS})`
  return {
    status: isExhausted ? 'error' : verdict.status,
    error: verdict.reason,
    reason: isCounted ? verdict.reason + attemptNote : verdict.reason,
    ...(verdict.status === 'error' && verdict.isRefusal && { data: withoutSecrets(entry.data) }),
    error_status: httpStatus ?? null,
    server_timestamp: timestamp,
    // Later edits read from this whether the server has refused the record itself.
    server_result: { http_status: httpStatus ?? null, ...(verdict.error && { error: verdict.error }) },
    ...(isCounted && { push_unack_count: attempts }),
    ...(verdict.status === 'pending' &&
      verdict.refusedTo && {
        refused_to: verdict.refusedTo.id,
        refused_in: verdict.refusedTo.business_id,
      }),
  }
}

/** They were needed once, to be sent: a refused change may lie here for weeks. */
function withoutSecrets(sent: OutboxEntry['data']): OutboxEntry['data'] {
  const { password, current_password, pos_cashier_pin, ...data } = sent
  return pos_cashier_pin ? { ...data, _pin_given: true } : data
}

function readCreated(entry: OutboxEntry, verdict: Verdict): KnownRecord | null {
  const kind = kindOf(entry)
  const { action, local_id: localId, data } = entry
  if (!kind || !localId || action !== 'create' || verdict.status !== 'applied' || !verdict.serverId)
    return null
  return { kind, localId, serverId: verdict.serverId, fields: verdict.fields ?? {}, data }
}

/** Edits that were made before the server knew the record have waited for its id. */
async function releaseEditsOf(tx: WriteTransaction, record: KnownRecord, now: string): Promise<void> {
  const { kind, localId, serverId } = record
  await releaseWaitingEdits(tx, { entities: [kind, ...(KINDS[kind].pushedAs ?? [])], localId }, serverId, now)
}

/** Puts changes back that were taken to be sent and were not. */
export async function putBack(
  entries: readonly { entry: OutboxEntry; reason: string; status?: 'pending' | 'error' }[],
): Promise<void> {
  if (entries.length === 0) return
  await writeTogether(['outbox'], async tx => {
    for (const { entry, reason, status = 'pending' } of entries) {
      const stored = await tx.get<OutboxEntry>('outbox', entry.id)
      if (stored?.status !== 'syncing') continue
      tx.put('outbox', { ...stored, status, reason, ...(status === 'error' && { error: reason }) })
    }
  })
}
