import { callServer } from '../../foundation/api'
import type { Till } from '../screen/tillStore'

/** Tells the owner of a line whose price was typed. No bill waits for it, and without a network it is not told at all. */
export function notifyPosEvent(
  till: Till,
  event_type: 'charge' | 'quick_item',
  name: string,
  amount: number,
): void {
  void callServer('/api/v1/notifications/pos-event', {
    body: { event_type, name, amount, branch_id: Number(till.scope.branch_id) || undefined },
  })
}
