/*
 * Supplies the running figures of an open register, and null for one that is absent, not open or
 * withheld from the user.
 */
import { registerKeyOf } from '../../../common/register/registers'
import { getAllOpenRegisters } from '../../data/registers/currentSession'
import { SUMMARY_KINDS } from '../../data/registers/registry'
import type { RegisterSession } from '../../data/registers/session'
import { getSessionSummary } from '../../data/registers/summary'
import { useLive } from '../../storage/live/useLive'
import { useSeesSummary } from './useSeesSummary'

/** For showing it: never for somebody who counts blind. */
export const useRegisterSummary = (register: RegisterSession | null) =>
  useRunningSummary(useSeesSummary() ? register : null)

/** The account of a register while it is open. */
export function useRunningSummary(register: RegisterSession | null) {
  // Without a key nothing is looked up, so `read` ends in null.
  const key = register?.status === 'open' ? registerKeyOf(register) : null
  async function read() {
    // The session is found anew among the open ones, so a register closed since gives null instead
    // of figures.
    const stored = key && (await getAllOpenRegisters()).find(open => registerKeyOf(open) === key)
    return stored ? getSessionSummary(stored) : null
  }
  return useLive(SUMMARY_KINDS, read, key).data ?? null
}
