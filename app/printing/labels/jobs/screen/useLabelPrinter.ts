import { useEffect, useRef, useState } from 'react'
import { onAppEvent } from '../../../../foundation/events'
import { isWindowsDeviceApp } from '../../../../foundation/shells/nativeDevice'
import { findChosenPrinter, followChosenPrinter } from '../findChosenPrinter'
import { describeLabelPrinter, type FoundLabelPrinter, type PrinterReply } from '../printerStatus'

export type LabelPrinterState = ReturnType<typeof useLabelPrinter>

/** Nothing tells of a remote or a Windows printer that has gone away, so these are asked. */
function askAgainInMs(found: FoundLabelPrinter | null): number | null {
  if (isWindowsDeviceApp()) return 5_000
  if (found?.printer.transport !== 'remote') return null
  return found.isThere ? 15_000 : 5_000
}

/** The device's label printer and whether it can print, kept true while the screen is open. */
export function useLabelPrinter() {
  const [found, setFound] = useState<FoundLabelPrinter | null>(null)
  const [read, setRead] = useState<{ device: string; reply: PrinterReply }>()
  const refresh = useRef(async () => {})

  useEffect(() => {
    let newest = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    async function look(): Promise<void> {
      const mine = ++newest
      clearTimeout(timer)
      const printer = await findChosenPrinter()
      if (mine !== newest) return
      setFound(printer)
      if (!printer?.isThere) setRead(undefined)
      const ms = askAgainInMs(printer)
      if (ms) timer = setTimeout(lookIfSeen, ms)
    }
    const lookIfSeen = () => void (document.hidden || look())
    refresh.current = look
    const stops = [followChosenPrinter(look), onAppEvent('syncCompleted', lookIfSeen)]
    document.addEventListener('visibilitychange', lookIfSeen)
    void look()
    return () => {
      newest += 1
      clearTimeout(timer)
      for (const stop of stops) stop()
      document.removeEventListener('visibilitychange', lookIfSeen)
    }
  }, [])

  const printer = found?.printer ?? null
  const device = `${printer?.key} ${found?.saved?.connection}`
  const status = describeLabelPrinter(found, read?.device === device ? read.reply : undefined)
  return {
    ...status,
    printer,
    title: printer ? `${printer.name || 'Barcode printer'} · ${status.word}` : 'No barcode printer',
    refresh: () => refresh.current(),
    /** What a USB printer answered when it was asked for its settings. */
    noteReply: (reply: PrinterReply) => setRead({ device, reply }),
  }
}
