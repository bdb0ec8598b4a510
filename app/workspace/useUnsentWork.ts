import { hasUnsentChanges } from '../storage/outbox'
import { useOutboxReading } from '../storage/useOutboxReading'

/** Whether changes wait on this device. True until it is known, because it decides what may be deleted. */
export const useUnsentWork = (): boolean => useOutboxReading(hasUnsentChanges, true)
