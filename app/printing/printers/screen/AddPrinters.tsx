import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import type { UsbPrinterDevice } from '../detection'
import type { Printer } from '../printer'
import { LocalServiceSection } from './LocalServiceSection'
import { NetworkSection } from './NetworkSection'
import { Section } from './Section'
import { UsbSection } from './UsbSection'
import type { LocalService } from './useLocalService'

interface AddPrintersProps {
  service: LocalService
  usbDevices: UsbPrinterDevice[]
  printers: Printer[]
}

/** The page comes with the helper app, and lies beside the application's folder. */
const openAutoConnect = () =>
  window.open(new URL('../auto_connect_print_client.html', location.href), '_blank', 'noopener,noreferrer')

/** How a browser reaches printers; the installed apps bring their own. */
export function AddPrinters({ service, usbDevices, printers }: AddPrintersProps) {
  return (
    <Card title="Add & setup">
      <p className="mb-2 text-muted">Open a section only when you need to add or connect a printer.</p>
      <UsbSection devices={usbDevices} printers={printers} />
      <NetworkSection />
      <LocalServiceSection {...service} />
      <Section title="Auto-Connect client">
        <p className="text-muted">Pair USB printers with this device via the helper app.</p>
        <div>
          <Button variant="quiet" onClick={openAutoConnect}>
            Open Auto-Connect
          </Button>
        </div>
      </Section>
    </Card>
  )
}
