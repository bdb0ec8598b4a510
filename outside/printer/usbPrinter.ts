interface Options {
  vendorId?: number
  productId?: number
  /** Known from an earlier visit; otherwise the browser asks for it once. */
  isAuthorised?: boolean
}

declare global {
  interface Window {
    usbPrinter: {
      /** Every job as the bytes that arrived. */
      jobs: number[][]
      /** noPaper: it takes nothing and says nothing. held: another program has it. */
      fault: '' | 'noPaper' | 'held'
      /** What it answers to a command that holds the key. To all others it says nothing. */
      replies: Record<string, string>
    }
  }
}

/**
 * Connects a USB receipt printer to the page. It uses nothing outside itself, so that a browser test can send it ahead:
 * `page.addInitScript(installUsbPrinter, {})`.
 */
export function installUsbPrinter({
  vendorId = 0x04b8,
  productId = 0x0202,
  isAuthorised = true,
}: Options = {}): void {
  const printer: Window['usbPrinter'] = { jobs: [], fault: '', replies: {} }
  let isKnown = isAuthorised
  let endTransfer = () => {}
  const endpoints = [
    { endpointNumber: 1, direction: 'out' },
    { endpointNumber: 2, direction: 'in' },
  ]
  let unread: string[] = []
  const device = {
    vendorId,
    productId,
    productName: 'Receipt printer',
    configuration: null as object | null,
    async open() {
      printer.jobs.push([])
    },
    async close() {
      endTransfer()
    },
    async selectConfiguration() {
      device.configuration = { interfaces: [{ interfaceNumber: 0, alternate: { endpoints } }] }
    },
    async claimInterface() {
      if (printer.fault === 'held') throw new DOMException('Access denied.', 'SecurityError')
    },
    async transferOut(_endpoint: number, data: Uint8Array) {
      if (printer.fault === 'noPaper') {
        await new Promise<void>((_resolve, reject) => {
          endTransfer = () => reject(new DOMException('The transfer was cancelled.', 'AbortError'))
        })
      }
      printer.jobs.at(-1)?.push(...data)
      const command = new TextDecoder().decode(data)
      const reply = Object.entries(printer.replies).find(([key]) => command.includes(key))
      unread = reply ? [reply[1], ''] : []
      return { status: 'ok', bytesWritten: data.length }
    },
    async transferIn() {
      const piece = unread.shift() ?? (await new Promise<string>(() => {}))
      return { status: 'ok', data: new DataView(new TextEncoder().encode(piece).buffer) }
    },
  }
  const usb = Object.assign(new EventTarget(), {
    getDevices: async () => (isKnown ? [device] : []),
    requestDevice: async () => {
      isKnown = true
      return device
    },
  })
  Object.defineProperty(navigator, 'usb', { configurable: true, value: usb })
  window.usbPrinter = printer
}
