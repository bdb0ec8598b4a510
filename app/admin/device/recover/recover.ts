import { errorMessage } from '../../../foundation/errors/errorMessage'
import { findOutboxByEntityActionLocal } from '../../../storage/outbox/outbox'
import { outboxRowMessage } from '../../../storage/outbox/outboxPreview'
import { pushOutbox } from '../../../sync/push/pushOutbox'
import type { RecoverCandidate } from './candidates'
import { namesOf, type Queued, requeue } from './requeue'
import { ROUNDS } from './rounds'
import type { OnProgress } from './tableCounts'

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
  const known = ROUNDS.flat()
  const rounds = [
    ...ROUNDS.map(kinds => oldestFirst.filter(({ entityKey }) => kinds.includes(entityKey))),
    // Never sent before, and of a kind that nothing here names.
    oldestFirst.filter(({ entityKey }) => !known.includes(entityKey)),
  ]
  let position = 0
  for (const round of rounds) {
    const queued = new Map<string, Queued>()
    for (const candidate of round) {
      const { label, sale_number, name, local_id, pk } = candidate
      onProgress(
        `Queuing ${++position}/${candidates.length}: ${label} ${sale_number ?? name ?? local_id ?? pk}`,
      )
      await requeue(candidate).then(
        change => queued.set(pk, change),
        error => result.errors.push({ pk, error: errorMessage(error) }),
      )
    }
    if (queued.size === 0) continue
    onProgress('Pushing outbox to server…')
    // One run sends a few hundred changes.
    while ((await pushOutbox()).applied > 0);
    result.queued += queued.size
    for (const [pk, change] of queued) await noteOutcome(pk, change, result)
  }
  return result
}

/** Read from the outbox: the push that starts by itself may have been the one that sent it. */
async function noteOutcome(
  pk: string,
  { kind, action, local_id }: Queued,
  result: RecoverPushResult,
): Promise<void> {
  const entries = await findOutboxByEntityActionLocal(namesOf(kind), action, local_id)
  const entry = entries.sort((a, b) => a.id - b.id).at(-1)
  if (entry?.status === 'applied') result.applied++
  if (entry?.status === 'error') result.errors.push({ pk, error: `Push failed: ${outboxRowMessage(entry)}` })
}
