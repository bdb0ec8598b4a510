import { createStore } from 'zustand/vanilla'
import { stripControlChars } from '../../../common/text/cleanText'
import { emitAppEvent, onAppEvent } from '../../foundation/events'
import { isWindowsDeviceApp, nativeDevice } from '../../foundation/shells/nativeDevice'
import { onStored } from '../../storage/live/onStored'
import { webUsb } from '../dispatch/transports/webUsb'
import type { Printer } from './printer'
import { getAllLocalPrinters } from './printerRegistry'
import { refusalOf } from './refusalOf'
import { formatUsbPrinterId } from './usbPrinterId'

const AFTER_SIGN_IN_MS = 1_000
/** A computer that wakes up reports its devices one after another. */
const TOGETHER_MS = 300

export interface UsbPrinterDevice {
  usbId: string
  name: string
}

/** A printer that Windows itself knows. It is saved for a role when somebody chooses it. */
export interface WindowsPrinter {
  device: string
  name: string
  status?: string
}

interface DetectedPrinters {
  /** Null until they have been read for the first time. */
  printers: Printer[] | null
  /** What the browser lets this site use. It never asks anybody for this list. */
  usbDevices: UsbPrinterDevice[]
  /** In the Windows app only. */
  windowsPrinters: WindowsPrinter[]
  hasFailed: boolean
}

const NOTHING: DetectedPrinters = { printers: null, usbDevices: [], windowsPrinters: [], hasFailed: false }

/** The signed-in person's printers, and which of them can print right now. */
export const detectedPrinters = createStore<DetectedPrinters>(() => NOTHING)

let newest = 0

/** Looks again at what is there. Never throws, and asks nobody for anything. */
export async function autoDetectPrinters(): Promise<void> {
  newest += 1
  const mine = newest
  try {
    const [saved, usbDevices, windowsPrinters] = await Promise.all([
      getAllLocalPrinters({ probeNetwork: !isWindowsDeviceApp() }),
      listUsbDevices(),
      listWindowsPrinters(),
    ])
    // Somebody else may have signed in meanwhile, or a later look has seen more.
    if (mine !== newest) return
    const printers = saved.map(printer => ({ ...printer, status: statusOf(printer, usbDevices) }))
    detectedPrinters.setState({ printers, usbDevices, windowsPrinters, hasFailed: false })
    if (printers.length > 0) announce(printers)
  } catch (error) {
    console.error('[PrinterAutoDetect] Error during auto-detection:', error)
    if (mine === newest) detectedPrinters.setState({ hasFailed: true })
  }
}

function announce(printers: Printer[]): void {
  emitAppEvent('printersDetected', {
    total: printers.length,
    connected: printers.filter(isUsable).length,
    printers: printers.map(printer => ({
      printer_id: printer.id,
      connected: isUsable(printer),
      device_name: printer.name,
    })),
  })
}

async function listUsbDevices(): Promise<UsbPrinterDevice[]> {
  const devices =
    (await webUsb()
      ?.getDevices()
      .catch(() => [])) ?? []
  return devices.map(describeUsbDevice)
}

async function listWindowsPrinters(): Promise<WindowsPrinter[]> {
  if (!isWindowsDeviceApp()) return []
  const { devices } = await nativeDevice.listUsbDevices().catch(() => ({ devices: [] }))
  return devices as WindowsPrinter[] // the desktop shell answers so; only Android's lists USB devices here
}

export function describeUsbDevice(device: {
  vendorId: number
  productId: number
  productName?: string
}): UsbPrinterDevice {
  const usbId = formatUsbPrinterId(device)
  return { usbId, name: stripControlChars(device.productName) || `USB Printer (${usbId})` }
}

/** A network printer on which this server does not print. */
export const REFUSED = 'refused'

function statusOf(printer: Printer, devices: readonly UsbPrinterDevice[]) {
  const { type, connection, status } = printer
  if (refusalOf(printer)) return REFUSED
  if (type !== 'usb') return status
  const isThere = devices.some(({ usbId }) => usbId === connection.toUpperCase())
  return isThere ? 'connected' : 'not_connected'
}

/** Of some printers nobody can tell; they count as ready. */
export const isUsable = ({ status }: Printer) => status === undefined || status === 'connected'

/** Keeps the list true while somebody is signed in. Gives the function that forgets it. */
export function startPrinterDetection(): () => void {
  let timer = setTimeout(autoDetectPrinters, AFTER_SIGN_IN_MS)
  const lookSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(autoDetectPrinters, TOGETHER_MS)
  }
  const stops = [
    onStored(['pos_v3_printers'], lookSoon),
    onAppEvent('printerConnectionStatusChanged', lookSoon),
  ]
  const usb = webUsb()
  for (const event of ['connect', 'disconnect']) usb?.addEventListener(event, lookSoon)
  return () => {
    clearTimeout(timer)
    for (const stop of stops) stop()
    for (const event of ['connect', 'disconnect']) usb?.removeEventListener(event, lookSoon)
    newest += 1
    detectedPrinters.setState(NOTHING)
  }
}
