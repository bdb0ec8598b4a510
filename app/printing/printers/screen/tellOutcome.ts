import { showToast } from '../../../foundation/events'

/** Does something and says how it ended. True when it was done. */
export async function tellOutcome(
  work: () => Promise<unknown>,
  { done, failed }: Record<'done' | 'failed', string>,
): Promise<boolean> {
  try {
    await work()
    showToast(done, { type: 'success' })
    return true
  } catch (error) {
    console.error(`[PrinterSettings] ${failed}:`, error)
    showToast((error instanceof Error && error.message) || failed, { type: 'error' })
    return false
  }
}
