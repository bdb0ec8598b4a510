/*
 * The checks behind the buttons of a printer card, each ending in a Report that the card displays.
 * All three turn the errors they meet into words instead of letting them through. The USB checks
 * first rule out a browser without WebUSB and a connection that names no device, then look for a
 * device or ask for one. The test print allows the device if need be and then sends a sample
 * receipt.
 */
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { sendReceipt } from '../../dispatch/sendReceipt'
import { askForDevice, findAllowedDevice, isNothingChosen } from '../../dispatch/transports/usbChooser'
import { type UsbDevice, webUsb } from '../../dispatch/transports/webUsb'
import { roadTo } from '../chosenReceiptPrinter'
import type { Printer } from '../printer'
import { refusalOf } from '../refusalOf'
import { testReceipt } from '../testReceipt'
import { parseUsbPrinterId } from '../usbPrinterId'

/** A title and the lines under it; a refusal has none. */
export type Report = [title: string, ...lines: string[]]

const NO_WEB_USB: Report = ['WebUSB not supported. Use Chrome/Edge browser.']
const NOT_FOUND: Report = [
  'USB Printer Not Found',
  'Please:',
  '1. Connect the USB printer to your computer',
  '2. Make sure it is powered on',
  '3. Try again',
]

/**
 * The browser raises a SecurityError when access is denied, for instance when a device is asked
 * for without a click behind it.
 */
const isRefused = (error: unknown) => error instanceof Error && error.name === 'SecurityError'
const nameLine = (device: UsbDevice, { name }: Printer) => `Printer: ${device.productName || name}`

export async function checkPrinterConnection(printer: Printer): Promise<Report> {
  if (!webUsb()) return NO_WEB_USB
  if (!parseUsbPrinterId(printer.connection)) {
    return ['Direct device path detected. Connection check not available for this type.']
  }
  try {
    // A device already allowed is found without bothering anyone; only when there is none does the
    // browser's chooser open.
    const known = await findAllowedDevice(printer.connection)
    if (known) return ['USB Printer Connected', nameLine(known, printer), 'Status: Ready to print']
    const device = await askForDevice(printer.connection)
    return ['USB Printer Found', nameLine(device, printer), 'Status: Device authorized and ready']
  } catch (error) {
    if (isNothingChosen(error)) return NOT_FOUND
    if (!isRefused(error)) return ['Connection Check Failed', errorMessage(error)]
    return [
      'Authorization Cancelled',
      'You need to authorize the printer to use it.',
      'Please try again and click "Connect" in the browser prompt.',
    ]
  }
}

/**
 * Opens the chooser even if a device is already allowed, which is how it differs from
 * checkPrinterConnection.
 */
export async function selectDevice(printer: Printer): Promise<Report> {
  if (!webUsb()) return NO_WEB_USB
  if (!parseUsbPrinterId(printer.connection)) {
    return ['Invalid USB connection string format. Expected: USB-XXXX-YYYY']
  }
  try {
    const device = await askForDevice(printer.connection)
    return ['Device Selected', nameLine(device, printer), 'Status: Device authorized and ready for printing']
  } catch (error) {
    if (isNothingChosen(error)) return NOT_FOUND
    return isRefused(error)
      ? ['Device selection cancelled by user']
      : ['Device Selection Failed', errorMessage(error)]
  }
}

/**
 * A function and not a constant, so that each print carries the current time. The lines come to 1
 * × 100 + 2 × 50 = 200.
 */
const sample = () =>
  testReceipt(
    [
      ['Test Product 1', 1, 100],
      ['Test Product 2', 2, 50],
    ],
    {
      businessAddress: '123 Test Street',
      businessPhone: import.meta.env.VITE_TEST_RECEIPT_PHONE ?? '',
      branchName: 'Test Branch',
      saleNumber: 'TEST-001',
      cashier: 'Test User',
      footer: 'This is a test print. Thank you!',
    },
  )

/**
 * Types that cannot print from here are turned away with a title alone, before any device is asked
 * for.
 */
export async function testPrinter(printer: Printer): Promise<Report> {
  const { name, type, connection } = printer
  if (type === 'bluetooth') return ['Bluetooth printers are not supported. Use USB, network, or localhost.']
  const road = roadTo(printer)
  if (!road) return ['Web printing not supported. Please use USB or Bluetooth printer.']
  const about = [`Printer: ${name}`, `Type: ${type}`, '']
  try {
    // The device must be allowed before sending. A chooser closed without a choice throws here,
    // and the catch answers that the printer is not connected.
    if (type === 'usb' && !(await findAllowedDevice(connection))) await askForDevice(connection)
    // Without the shop's form: this printer is tried, on its own width of paper.
    const { success, message } = await sendReceipt(sample(), null, { printer: road, isAsked: true })
    // sendReceipt reports failure in its result, so it is thrown to share the wording in the
    // catch.
    if (!success) throw new Error(message)
    return ['Test Print Sent Successfully!', ...about, message || 'Print job sent to printer.']
  } catch (error) {
    if (isNothingChosen(error))
      return ['USB Printer Not Connected', 'Please connect the printer and try again.']
    const message = errorMessage(error)
    // A reason already known for this printer is returned alone and so appears as a toast; the
    // troubleshooting steps would not help against it.
    if (message === refusalOf(printer)) return [message]
    return [
      'Test Print Failed',
      ...about,
      `Error: ${explain(message)}`,
      '',
      'Troubleshooting:',
      '- Printer is powered on',
      '- Printer is connected by USB or network',
      '- The correct printer is selected',
    ]
  }
}

/**
 * An empty message gets a general text. The breaks within the timeout text survive because the
 * card displays reports with their line breaks.
 */
const explain = (message: string) =>
  /timeout|timed out/.test(message)
    ? 'Connection timeout. Please:\n1. Keep the printer connected\n2. Ensure the printer is powered on\n3. Try again'
    : message || 'Unknown error occurred'
