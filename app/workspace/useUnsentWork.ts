import { PENDING_SALES } from '../storage/database/schema'
import { useLive } from '../storage/live/useLive'
import { hasUnsentChanges } from '../storage/outbox/outbox'

/** Whether changes wait on this device. True until it is known, because it decides what may be deleted. */
export const useUnsentWork = (): boolean => useLive(['outbox', PENDING_SALES], hasUnsentChanges).data ?? true
