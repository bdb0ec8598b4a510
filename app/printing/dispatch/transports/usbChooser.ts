import { parseUsbPrinterId } from '../../printers/usbPrinterId'
import { type UsbDevice, webUsb } from './webUsb'

/** What was picked for a printer: its record may name no device, or one of several of the same model. */
const picked = new Map<string, UsbDevice>()

const isAndroidBrowser = () => /android/i.test(navigator.userAgent)

/** The printer's device among those that the browser lets this site use. */
export async function findAllowedDevice(usbId: string): Promise<UsbDevice | undefined> {
  const devices = (await webUsb()?.getDevices()) ?? []
  const wanted = parseUsbPrinterId(usbId)
  return (
    devices.find(device => device === picked.get(usbId)) ??
    devices.find(device => device.vendorId === wanted?.vendorId && device.productId === wanted.productId)
  )
}

/** Opens the browser's list, which it does only soon after a press. Throws when nothing is picked. */
export async function askForDevice(usbId: string): Promise<UsbDevice> {
  const usb = webUsb()
  if (!usb) throw new Error('WebUSB API not available. Use Chrome/Edge browser.')
  const wanted = parseUsbPrinterId(usbId)
  // With a filter the list of a phone often stays empty.
  const device = await usb.requestDevice({ filters: wanted && !isAndroidBrowser() ? [wanted] : [] })
  picked.set(usbId, device)
  return device
}

export const isNothingChosen = (error: unknown) =>
  error instanceof Error && (error.name === 'NotFoundError' || /no device selected/i.test(error.message))

export function usbPromptErrorMessage(error: unknown): string {
  if (!isNothingChosen(error)) {
    return (error instanceof Error && error.message) || 'Could not open the USB printer list.'
  }
  if (!isAndroidBrowser()) return 'No USB printer chosen.'
  return /opr\/|opera/i.test(navigator.userAgent)
    ? 'Opera on this phone did not open the USB list. Plug the printer into the phone with a USB cable, then open this page in Chrome and choose the printer. If the printer stays on the computer, print from that computer.'
    : 'No USB printer chosen. Plug the label printer into this phone and pick it in the list.'
}
