import { getOrCreatePosDeviceId } from '../../foundation/device'
import { onAppEvent } from '../../foundation/events'
import { webSocketService } from '../../sync/realtime/webSocketService'
import { autoDetectPrinters, detectedPrinters } from '../printers/detection'
import { type PrinterStatusReport, toReport } from './offeredPrinters'
import { sharedLabelPrinter, sharedReceiptPrinter, thisHost } from './sharedPrinters'

const PRINTER_STATUS_HEARTBEAT_MS = 60_000
/** A shell's printers may hang on the network, and go without a word. */
const SHELL_HEARTBEAT_MS = 15_000
/** After a change the rest may follow: a print helper that is just starting, a second printer on the same switch. */
const FOLLOW_UPS_MS = [2_000, 8_000, 20_000]

const NONE = toReport(null, null)

function reportPrinterStatus(report: PrinterStatusReport): void {
  const device = thisHost() === 'android' && { android_printer_device_id: getOrCreatePosDeviceId() }
  webSocketService.send({ type: 'printer_status_update', ...report, ...device })
}

const readReport = async (): Promise<PrinterStatusReport> =>
  toReport(...(await Promise.all([sharedReceiptPrinter(), sharedLabelPrinter()])))

/** Keeps the branch told which printers this device can print on. Gives the function that ends it. */
export function startPrinterReports(): () => void {
  let newest = 0
  let last = JSON.stringify(NONE)
  let followUps: ReturnType<typeof setTimeout>[] = []

  async function verifyAndReportPrinterStatus(): Promise<void> {
    const mine = ++newest
    const report = await readReport().catch(error => {
      console.error('[RemotePrint] verifyAndReportPrinterStatus error:', error)
    })
    if (!report || mine !== newest) return
    // Also when nothing has changed: the connection may be a new one, which the server knows nothing of.
    reportPrinterStatus(report)
    if (JSON.stringify(report) === last) return
    last = JSON.stringify(report)
    followUps.forEach(clearTimeout)
    followUps = FOLLOW_UPS_MS.map(ms => setTimeout(check, ms))
  }
  const check = () => void verifyAndReportPrinterStatus()
  const detect = () => void autoDetectPrinters()

  const heartbeat =
    thisHost() === 'web'
      ? setInterval(check, PRINTER_STATUS_HEARTBEAT_MS)
      : setInterval(detect, SHELL_HEARTBEAT_MS)
  const inOtherWindow = ({ key }: StorageEvent) => key && /_printer|_printing/.test(key) && check()
  window.addEventListener('storage', inOtherWindow)
  const stops = [
    detectedPrinters.subscribe(check),
    onAppEvent('printerSettingsUpdated', check),
    onAppEvent('tavroNativeDeviceResume', detect),
    webSocketService.onStatusChange(() => webSocketService.getStatus().connected && check()),
  ]
  check()
  return () => {
    newest += 1
    clearInterval(heartbeat)
    followUps.forEach(clearTimeout)
    window.removeEventListener('storage', inOtherWindow)
    for (const stop of stops) stop()
    // The socket may go on into another branch, where these printers do not stand.
    reportPrinterStatus(NONE)
  }
}
