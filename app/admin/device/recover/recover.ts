import type { Kind } from '../../../../common/records/kinds'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { findOutboxByEntityActionLocal } from '../../../storage/outbox/outbox'
import { outboxRowMessage } from '../../../storage/outbox/outboxPreview'
import { pushOutbox } from '../../../sync/push/pushOutbox'
import type { RecoverCandidate } from './candidates'
import { localIdOf, namesOf, requeue } from './requeue'
import type { OnProgress } from './tableCounts'

/** Others name these by their server ids, which they have to get first. */
const NAMED_BY_OTHERS: readonly Kind[] = ['suppliers', 'customers', 'products', 'cash_registers']

export interface RecoverPushResult {
  queued: number
  /** How many of those the server has taken. The others wait in the outbox. */
  applied: number
  /** One for each candidate that could not be queued or that the server refused. */
  errors: { pk: string; error: string }[]
}

/** Sends the candidates, oldest first. Never fails, and a second time it adds nothing. */
export async function recoverCandidates(
  candidates: readonly RecoverCandidate[],
  onProgress: OnProgress,
): Promise<RecoverPushResult> {
  const result: RecoverPushResult = { queued: 0, applied: 0, errors: [] }
  const oldestFirst = [...candidates].reverse()
  const rounds = [
    ...NAMED_BY_OTHERS.map(kind => oldestFirst.filter(({ entityKey }) => entityKey === kind)),
    oldestFirst.filter(({ entityKey }) => !NAMED_BY_OTHERS.includes(entityKey)),
  ]
  let position = 0
  for (const round of rounds) {
    const queued: RecoverCandidate[] = []
    for (const candidate of round) {
      const { label, sale_number, name, local_id, pk } = candidate
      onProgress(
        `Queuing ${++position}/${candidates.length}: ${label} ${sale_number ?? name ?? local_id ?? pk}`,
      )
      await requeue(candidate).then(
        () => queued.push(candidate),
        error => result.errors.push({ pk, error: errorMessage(error) }),
      )
    }
    if (queued.length === 0) continue
    onProgress('Pushing outbox to server…')
    // One run sends a few hundred changes.
    while ((await pushOutbox()).applied > 0);
    result.queued += queued.length
    for (const candidate of queued) await noteOutcome(candidate, result)
  }
  return result
}

/** Read from the outbox: the push that starts by itself may have been the one that sent it. */
async function noteOutcome(candidate: RecoverCandidate, result: RecoverPushResult): Promise<void> {
  const action = candidate.reason === 'data_mismatch' ? 'update' : 'create'
  const entries = await findOutboxByEntityActionLocal(
    namesOf(candidate.entityKey),
    action,
    localIdOf(candidate),
  )
  const entry = entries.sort((a, b) => a.id - b.id).at(-1)
  if (entry?.status === 'applied') result.applied++
  if (entry?.status === 'error')
    result.errors.push({ pk: candidate.pk, error: `Push failed: ${outboxRowMessage(entry)}` })
}
