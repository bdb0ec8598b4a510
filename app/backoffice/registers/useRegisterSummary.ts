import { registerKeyOf } from '../../../common/register/registers'
import { getAllOpenRegisters } from '../../data/registers/currentSession'
import { SUMMARY_KINDS } from '../../data/registers/registry'
import type { RegisterSession } from '../../data/registers/session'
import { getSessionSummary } from '../../data/registers/summary'
import { useLive } from '../../storage/live/useLive'
import { useSeesSummary } from './useSeesSummary'

/** The running account of a register while it is open; never for somebody who counts blind. */
export function useRegisterSummary(register: RegisterSession | null) {
  const isWanted = useSeesSummary() && register?.status === 'open'
  const key = isWanted ? registerKeyOf(register) : null
  async function read() {
    const stored = key && (await getAllOpenRegisters()).find(open => registerKeyOf(open) === key)
    return stored ? getSessionSummary(stored) : null
  }
  return useLive(SUMMARY_KINDS, read, key).data ?? null
}
