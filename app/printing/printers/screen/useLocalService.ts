import { useCallback, useEffect, useRef, useState } from 'react'
import { isNativeDeviceApp } from '../../../foundation/shells/nativeDevice'
import {
  getLocalhostPrintServerStatus,
  type LocalPrintServiceStatus,
} from '../../dispatch/transports/localPrintServiceStatus'
import { PRINT_SERVICE, readChoice } from '../printerChoice'

export interface LocalService {
  /** Null until somebody has asked. */
  status: LocalPrintServiceStatus | null
  isChecking: boolean
  /** Somebody pressed a button for it: the browser may ask him for access to the network. */
  check: () => void
  cancel: () => void
}

/** What the print service of this computer says. Unasked it is called only when something is printed there. */
export function useLocalService(): LocalService {
  const [status, setStatus] = useState<LocalPrintServiceStatus | null>(null)
  const [isChecking, setChecking] = useState(false)
  const running = useRef<AbortController | null>(null)

  const cancel = useCallback(() => {
    running.current?.abort()
    running.current = null
    setChecking(false)
  }, [])

  const ask = useCallback(
    async (requestPermission: boolean) => {
      cancel()
      const mine = new AbortController()
      running.current = mine
      setChecking(true)
      const answer = await getLocalhostPrintServerStatus({ requestPermission, signal: mine.signal })
      if (running.current !== mine) return
      running.current = null
      setStatus(answer)
      setChecking(false)
    },
    [cancel],
  )

  useEffect(() => {
    const isChosen = (['receipt', 'barcode'] as const).some(role => readChoice(role) === PRINT_SERVICE[role])
    if (isChosen && !isNativeDeviceApp()) void ask(false)
    return cancel
  }, [ask, cancel])

  return { status, isChecking, check: () => void ask(true), cancel }
}
