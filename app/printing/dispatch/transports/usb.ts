import { withTimeLimit } from '../../../storage/database/requests'
import { DRAWER_PULSE } from '../../receipts/escpos/commands'
import type { PrintResult } from '../printResult'
import type { PrinterOn, PrintOptions, Transport } from './transport'
import { askForDevice, findAllowedDevice, isNothingChosen, usbPromptErrorMessage } from './usbChooser'
import type { UsbDevice } from './webUsb'

const BYTES_AT_ONCE = 16_384
const SLOWLY = { bytes: 32, pauseMs: 20 }
/** A printer without paper takes nothing and says nothing. While it does, the next jobs wait less for it. */
const PATIENCE_MS = 8_000
const PATIENCE_WHEN_STUCK_MS = 2_000
let isStuck = false

export const NOT_CONNECTED = {
  receipt: 'Printer not connected. Please connect in Printer Settings.',
  barcode: 'Barcode printer not connected.',
}
const UNPLUGGED = 'No USB printer found. Please connect printer and try again.'
const NOT_TAKING = 'The printer does not take the job. Check its paper, cover and power, then print again.'
const HELD =
  'Another program holds this printer. Choose the print helper or the print dialog in Printer Settings.'

/** Jobs go to USB printers one after another: two at once would mix on the paper. */
let lastJob: Promise<unknown> = Promise.resolve()

export function inTurn<T>(job: () => Promise<T>): Promise<T> {
  const mine = lastJob.then(job, job)
  lastJob = mine.catch(() => {})
  return mine
}

/** The device of a printer, or the result that says why there is none. Asks for it only where somebody has pressed a button. */
export async function findDevice(
  usbId: string,
  { isAsked, role = 'receipt' }: PrintOptions,
): Promise<UsbDevice | PrintResult> {
  const known = await findAllowedDevice(usbId)
  if (known || !isAsked) return known ?? { success: false, message: NOT_CONNECTED[role] }
  return askForDevice(usbId).catch(error => {
    const isCancelled = isNothingChosen(error)
    // The browser shows its list only soon after a press, and a report may print by itself.
    const wasNotAsked = error instanceof DOMException && error.name === 'SecurityError'
    const isPlain = wasNotAsked || (role === 'receipt' && isCancelled)
    const message = isPlain ? NOT_CONNECTED[role] : usbPromptErrorMessage(error)
    return { success: false, message, ...(isCancelled && { isCancelled }) }
  })
}

async function write(device: UsbDevice, bytes: Uint8Array, { isSlow }: PrintOptions): Promise<void> {
  await device.open()
  try {
    if (!device.configuration) await device.selectConfiguration(1)
    const isOut = ({ direction }: { direction: string }) => direction === 'out'
    const target = device.configuration?.interfaces.find(({ alternate }) => alternate.endpoints.some(isOut))
    const endpoint = target?.alternate.endpoints.find(isOut)
    if (!target || !endpoint) throw new Error('No output endpoint found')
    await device.claimInterface(target.interfaceNumber)
    const step = isSlow ? SLOWLY.bytes : BYTES_AT_ONCE
    for (let start = 0; start < bytes.length; start += step) {
      if (isSlow && start > 0) await new Promise(resolve => setTimeout(resolve, SLOWLY.pauseMs))
      const piece = new Uint8Array(bytes.slice(start, start + step))
      const transfer = device.transferOut(endpoint.endpointNumber, piece)
      const patience = isStuck ? PATIENCE_WHEN_STUCK_MS : PATIENCE_MS
      isStuck = true
      const { status } = await withTimeLimit(transfer, patience, NOT_TAKING)
      if (status !== 'ok') throw new Error(NOT_TAKING)
      isStuck = false
    }
  } finally {
    // Closing also gives the device back and ends a transfer that hangs.
    await withTimeLimit(device.close(), PATIENCE_MS, NOT_TAKING).catch(() => {})
  }
}

async function send(
  printer: PrinterOn<'usb'>,
  bytes: Uint8Array,
  options: PrintOptions,
  done: string,
): Promise<PrintResult> {
  const device = await findDevice(printer.usbId, options)
  if ('success' in device) return device
  try {
    await inTurn(() => write(device, bytes, options))
    return { success: true, message: done }
  } catch (error) {
    const { name, message } = error as Error // browsers and this file throw nothing else
    if (name === 'SecurityError') return { success: false, message: HELD }
    if (name === 'NotFoundError') return { success: false, message: UNPLUGGED }
    return { success: false, message: name === 'NetworkError' ? NOT_TAKING : message }
  }
}

export const usbTransport = (printer: PrinterOn<'usb'>): Transport => ({
  print: (bytes, options) => send(printer, bytes, options, 'Printed via USB'),
  openDrawer: () => send(printer, DRAWER_PULSE, { isAsked: false }, 'Cash drawer opened via USB'),
})
