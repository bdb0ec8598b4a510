import { hasUnsentChanges } from '../storage/outbox/outbox'
import { useOutboxReading } from '../storage/outbox/useOutboxReading'

/** Whether changes wait on this device. True until it is known, because it decides what may be deleted. */
export const useUnsentWork = (): boolean => useOutboxReading(hasUnsentChanges, true)
