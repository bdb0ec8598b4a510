import { useCallback, useEffect, useState } from 'react'
import { onAppEvent } from '../../../foundation/events'
import { webSocketService } from '../../../sync/realtime/webSocketService'
import { getOnlineBranchUsersWithPrinters, type OnlinePrinterUser } from '../../remote/onlinePrinters'

const EVERY_MS = 15_000

export interface StaffPrinterList {
  /** Null until the first answer; offline there are none. */
  users: OnlinePrinterUser[] | null
  load: () => Promise<void>
}

/** Who in the branch is online with a printer, for as long as the screen is open. */
export function useStaffPrinters(): StaffPrinterList {
  const [users, setUsers] = useState<OnlinePrinterUser[] | null>(null)
  const load = useCallback(
    async () => setUsers(await getOnlineBranchUsersWithPrinters({ forceRefresh: true })),
    [],
  )

  useEffect(() => {
    webSocketService.ensureConnected()
    void load()
    const timer = setInterval(load, EVERY_MS)
    const stops = [onAppEvent('userOnlineStatusChanged', load), webSocketService.onStatusChange(load)]
    return () => {
      clearInterval(timer)
      for (const stop of stops) stop()
    }
  }, [load])

  return { users, load }
}
