import { Card } from '../../../ui/controls/Card'
import type { UsbPrinterDevice } from '../detection'
import type { Printer } from '../printer'
import { LocalServiceSection } from './LocalServiceSection'
import { UsbSection } from './UsbSection'
import type { LocalService } from './useLocalService'

interface AddPrintersProps {
  service: LocalService
  usbDevices: UsbPrinterDevice[]
  printers: Printer[]
}

/** How a browser reaches printers; the installed apps bring their own. */
export function AddPrinters({ service, usbDevices, printers }: AddPrintersProps) {
  return (
    <Card title="Add & setup">
      <p className="mb-2 text-muted">Open a section only when you need to add or connect a printer.</p>
      <UsbSection devices={usbDevices} printers={printers} />
      <LocalServiceSection {...service} />
    </Card>
  )
}
