/** What the browser says of a USB device. */
interface UsbDevice {
  vendorId: number
  productId: number
}

const fourDigits = (id: number) => id.toString(16).toUpperCase().padStart(4, '0')

/** By this text a printer's record knows its device: "USB-04B8-0202". Empty without a device. */
export function formatUsbPrinterId(device: Partial<UsbDevice> | null | undefined): string {
  if (device?.vendorId === undefined) return ''
  return `USB-${fourDigits(device.vendorId)}-${fourDigits(device.productId ?? 0)}`
}

export function parseUsbPrinterId(text: string | null | undefined): UsbDevice | null {
  const [, vendor, product] = /^USB-([0-9a-f]{4})-([0-9a-f]{4})$/i.exec(text ?? '') ?? []
  if (!vendor || !product) return null
  return { vendorId: Number.parseInt(vendor, 16), productId: Number.parseInt(product, 16) }
}
