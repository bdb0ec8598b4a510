import type { SessionUser } from '../../auth/types'
import { getOrCreatePosDeviceId } from '../../foundation/device'
import { onAppEvent } from '../../foundation/events'
import { syncV3Client } from '../../sync/stream/client'
import { claimJob, removeOldMarks } from './claimJob'
import { invalidateOnlineBranchUsersWithPrintersCache } from './onlinePrinters'
import { PRINT_COMMAND } from './printJob'
import { jobReceiver } from './receiveJobs'
import { startPrinterReports } from './reportPrinters'

/** While somebody is signed in, his printers serve the whole branch. Gives the function that ends it. */
export function startRemotePrinting(user: SessionUser): () => void {
  removeOldMarks()
  const receive = jobReceiver({
    userId: user.id,
    branchId: user.branch_id ?? null,
    deviceId: getOrCreatePosDeviceId(),
    claim: claimJob,
    // What draws receipts is loaded by the first job: most devices never get one.
    execute: async job => (await import('./executeJob')).executeRemotePrintJob(job),
    answer: (action, data) =>
      syncV3Client.sendRelayChange({
        entity: PRINT_COMMAND,
        action,
        entity_id: data.command_id,
        data: { ...data },
      }),
  })
  const stops = [
    onAppEvent('printCommandReceived', receive),
    onAppEvent('userOnlineStatusChanged', invalidateOnlineBranchUsersWithPrintersCache),
    startPrinterReports(),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
