/*
 * Posts a notice of a charge or quick item to the server, with the cashier, the branch and this
 * device's id, and does not await the answer.
 */
import { readNumber } from '../../../common/numbers'
import { callServer } from '../../foundation/api'
import { getOrCreatePosDeviceId } from '../../foundation/device'
import type { Till } from './tillStore'

interface PosEvent {
  eventType: 'charge' | 'quick_item'
  name: string
  amount: number
}

/** Tells the owner's devices of something sold beside the catalogue. The sale never waits for it. */
export function notifyPosEvent(till: Till, { eventType, name, amount }: PosEvent): void {
  // Put as a negation so that NaN is dropped as well, along with zero, negative amounts and blank
  // names.
  if (!name.trim() || !(amount > 0)) return
  const body = {
    event_type: eventType,
    name: name.trim(),
    amount,
    cashier_name: till.getState().cashier?.name.trim() || null,
    branch_id: readNumber(till.scope.branch_id) ?? undefined,
  }
  const headers = { 'X-Tavro-Device-Id': getOrCreatePosDeviceId() }
  void callServer('/api/v1/notifications/pos-event', { body, headers })
}
