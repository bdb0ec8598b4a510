import { showToast } from '../../../foundation/events'

const SHOWN_FOR_MS = 2200

/** One message at a time: "sending" must not stand beside "sent". A fault stays as long as faults do. */
export const tell = (message: string) =>
  showToast(message, { type: 'success', duration: SHOWN_FOR_MS, topic: 'labels' })

export function tellFault(fault: unknown, fallback = '') {
  const message = fault instanceof Error ? fault.message : fault
  showToast((typeof message === 'string' && message) || fallback, { type: 'error', topic: 'labels' })
}
