import { callServer } from '../../../../foundation/api'
import { askForDevice, findAllowedDevice, isNothingChosen } from '../../../dispatch/transports/usbChooser'
import { isUsbDeviceUsable } from '../../../dispatch/transports/usbExchange'
import { type UsbDevice, webUsb } from '../../../dispatch/transports/webUsb'
import type { LabelPrinter } from '../../../printers/chosenLabelPrinter'
import type { Printer } from '../../../printers/printer'
import { getAllLocalPrinters } from '../../../printers/printerRegistry'
import { formatUsbPrinterId } from '../../../printers/usbPrinterId'
import { messageOf } from '../../jobs/showLabelToast'
import { tell } from '../../jobs/tell'

/** Without a device, `status` says why. */
export interface UsbLink {
  device?: UsbDevice
  status?: string
  /** The record of the printer, where the device is known as one. */
  printer?: Printer
}

type Notice = Parameters<typeof tell>

/** The default comes first. */
const findConfigured = async () =>
  (await getAllLocalPrinters()).find(({ role, type }) => role === 'barcode' && type.toLowerCase() === 'usb')

/** Under its record's key, so that the speed and darkness saved for it hold here too. */
export function toLabelPrinter(device: UsbDevice, printer: Printer | undefined): LabelPrinter {
  const usbId = formatUsbPrinterId(device)
  return {
    transport: 'usb',
    usbId,
    name: printer?.name ?? 'Printer',
    key: printer?.localId ?? printer?.id ?? usbId,
  }
}

/** What the link is now, and what to tell somebody who asked. Never throws. */
export async function refreshPrinterStatus(link: UsbLink): Promise<[UsbLink, Notice?]> {
  try {
    const attached = await webUsb()?.getDevices()
    if (!attached) return [{ status: 'WebUSB not supported' }]
    if (link.device) {
      const device = await findAllowedDevice(formatUsbPrinterId(link.device))
      if (device) return [{ ...link, device }]
      return [{ status: 'Printer disconnected' }, ['Printer disconnected', 'info', 2_000]]
    }
    if (attached.length === 0) {
      return [
        { status: 'No USB devices found' },
        ['No printer found. Please connect a printer.', 'info', 2_000],
      ]
    }
    return await findAndVerify()
  } catch (error) {
    console.warn('[Labels] The USB printer could not be looked for:', error)
    return [{ status: 'Failed to check printer' }, ['Failed to check printer status', 'error', 2_000]]
  }
}

async function findAndVerify(): Promise<[UsbLink, Notice]> {
  const printer = await findConfigured()
  if (!printer) {
    const notice = 'No barcode printer configured. Mark a printer as "Barcode Printer" in Settings.'
    return [{ status: 'No barcode printer configured' }, [notice, 'info', 2_500]]
  }
  const device = await findAllowedDevice(printer.connection)
  if (!device) {
    const notice = 'Barcode printer not detected. Connect/authorize the configured barcode printer.'
    return [{ status: `Not detected: ${printer.name}` }, [notice, 'info', 2_500]]
  }
  if (!(await isUsbDeviceUsable(device))) {
    return [
      { status: 'Printer not accessible' },
      ['Printer found but not accessible. Please reconnect.', 'error'],
    ]
  }
  return [{ device, printer, status: printer.name }, ['Printer verified and ready', 'success', 2_000]]
}

/** The server keeps a list of the label printers in use. Nothing depends on its answer. */
export async function registerDevice({ connection, name }: Printer): Promise<void> {
  const body = { device_id: connection, device_name: 'VEV-ORU', printer_name: name }
  const { ok, status, message } = await callServer('/api/v1/barcode/register_device', { body })
  if (ok) return
  const reason = status === 401 ? 'Authentication required. Please login.' : message
  console.warn('[Labels] The printer was not registered:', reason)
}

/** The configured printer, else whichever is picked in the browser's list. Null when none is, which it has told. */
export async function connectBarcodePrinter(): Promise<UsbLink | null> {
  try {
    const printer = await findConfigured()
    const usbId = printer?.connection ?? ''
    const device = (await findAllowedDevice(usbId)) ?? (await askForDevice(usbId))
    if (!(await isUsbDeviceUsable(device))) {
      tell('Printer found but not accessible. Please check permissions.', 'error')
      return null
    }
    const status = device.productName || printer?.name || 'Printer'
    tell(`Connected: ${status}`, 'success')
    return { device, printer, status }
  } catch (error) {
    if (isNothingChosen(error)) tell('No printer selected')
    else tell(`Connection failed: ${messageOf(error, 'Unknown error')}`, 'error')
    return null
  }
}
