import { isServerId } from '../../../common/records/ids'
import { callServer } from '../../foundation/api'
import type { OutboxEntry } from '../../storage/database/schema'

export type LookUpItem = Pick<OutboxEntry, 'entity' | 'action' | 'local_id' | 'entity_id' | 'data'>

/**
 * Which of these new records the server has, by local id: for an answer that did not arrive. Only creates are asked
 * about, because a known record says nothing about whether an edit of it has arrived.
 */
export async function lookUpCreates(items: readonly LookUpItem[]): Promise<Map<string, number>> {
  const creates = items.filter(({ action, local_id }) => action === 'create' && local_id)
  if (creates.length === 0) return new Map()
  const answer = await callServer<{ new_ids?: Record<string, unknown> }>('/api/v1/sync/push_ack_lookup', {
    body: {
      items: creates.map(({ entity, action, local_id, data }) => ({
        entity,
        action,
        local_id,
        entity_id: null,
        // All that the server needs to know of the record is where it belongs.
        data: { business_id: data.business_id, branch_id: data.branch_id },
      })),
    },
    timeoutInMs: 12_000,
  })
  const known = Object.entries((answer.ok && answer.data?.new_ids) || {})
  return new Map(known.flatMap(([localId, id]) => (isServerId(id) ? [[localId, Number(id)]] : [])))
}
