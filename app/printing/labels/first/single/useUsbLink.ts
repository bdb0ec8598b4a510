import { useCallback, useEffect, useRef, useState } from 'react'
import { webUsb } from '../../../dispatch/transports/webUsb'
import { tell } from '../../jobs/tell'
import { refreshPrinterStatus, registerDevice, type UsbLink } from './usbLabelPrinter'

/** Nothing tells that another program has let go of a printer. */
const LOOK_AGAIN_MS = 5_000

/** The USB label printer, found when the screen opens and followed while it is plugged in and out. */
export function useUsbLink() {
  const [link, show] = useState<UsbLink>({})
  const latest = useRef(link)
  const setLink = useCallback((next: UsbLink) => {
    latest.current = next
    show(next)
  }, [])

  const refresh = useCallback(
    async (isAsked = false) => {
      const before = latest.current
      const [found, notice] = await refreshPrinterStatus(before)
      // A printer that was connected meanwhile is newer than this look.
      if (latest.current === before || !latest.current.device) setLink(found)
      if (isAsked && notice) tell(...notice)
      return latest.current
    },
    [setLink],
  )

  useEffect(() => {
    const left = new AbortController()
    const { signal } = left
    void refresh().then(({ printer }) => printer && registerDevice(printer))
    const plugged = async () => (await refresh()).device && tell('Printer connected', 'success', 1_500)
    const unplugged = async () => (await refresh()).device || tell('Printer disconnected', 'info', 1_500)
    webUsb()?.addEventListener('connect', plugged, { signal })
    webUsb()?.addEventListener('disconnect', unplugged, { signal })
    const timer = setInterval(() => document.hidden || latest.current.device || refresh(), LOOK_AGAIN_MS)
    return () => {
      left.abort()
      clearInterval(timer)
    }
  }, [refresh])

  return { link, setLink, refresh }
}
