// The part of WebUSB that printers need; TypeScript's own library does not describe it.

interface UsbEndpoint {
  endpointNumber: number
  direction: 'in' | 'out'
}
interface UsbInterface {
  interfaceNumber: number
  alternate: { endpoints: UsbEndpoint[] }
}
export interface UsbDevice {
  vendorId: number
  productId: number
  productName?: string
  configuration: { interfaces: UsbInterface[] } | null
  open(): Promise<void>
  close(): Promise<void>
  selectConfiguration(value: number): Promise<void>
  claimInterface(number: number): Promise<void>
  transferOut(endpoint: number, data: BufferSource): Promise<{ status: string }>
  transferIn(endpoint: number, length: number): Promise<{ status: string; data?: DataView }>
}
interface Usb extends EventTarget {
  getDevices(): Promise<UsbDevice[]>
  requestDevice(options: { filters: { vendorId?: number; productId?: number }[] }): Promise<UsbDevice>
}

/** Missing in Safari and Firefox, and on pages that came by plain http. */
export const webUsb = (): Usb | undefined => (navigator as Navigator & { usb?: Usb }).usb
