/*
 * Marks a batch as printed when its status is `completed`, otherwise as cancelled.
 */
import type { Batch } from '../../../../data/stickers/batchHistory'
import { State } from '../../../../ui/controls/State'

export function BatchBadge({ status }: Pick<Batch, 'status'>) {
  return status === 'completed' ? <State tone="good">✓ PRINTED</State> : <State>CANCELLED</State>
}
