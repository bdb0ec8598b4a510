/*
 * Draws the card through which a browser gains printers: over USB, over the network, through the
 * local print service and, where its page is found, through the helper app. The devices, printers
 * and service come in as props and are handed on to the sections. The only state kept here is
 * whether the helper page answered.
 */
import { useEffect, useState } from 'react'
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

/** The page comes with the helper app, and lies beside the application's folder. Most servers have none. */
const autoConnectPage = () => new URL('../auto_connect_print_client.html', location.href)

/** How a browser reaches printers; the installed apps bring their own. */
export function AddPrinters({ service, usbDevices, printers }: AddPrintersProps) {
  // Starts false, so the Auto-Connect section stays hidden until the page has been found.
  const [hasAutoConnect, setAutoConnect] = useState(false)
  // Asks once per mount. HEAD is enough, because the answer's status decides and the page itself
  // is not needed yet.
  useEffect(() => {
    const asked = fetch(autoConnectPage(), { method: 'HEAD' })
    // Only a status from 200 to 299 sets ok, so a 404 keeps the section hidden. A request that
    // fails outright ends the same way, and the empty catch keeps it from becoming an unhandled
    // rejection.
    asked.then(({ ok }) => setAutoConnect(ok)).catch(() => {})
  }, [])
  return (
    <Card title="Add & setup">
      <p className="mb-2 text-muted">Open a section only when you need to add or connect a printer.</p>
      <UsbSection devices={usbDevices} printers={printers} />
      <NetworkSection />
      <LocalServiceSection {...service} />
      {hasAutoConnect && (
        <Section title="Auto-Connect client">
          <p className="text-muted">Pair USB printers with this device via the helper app.</p>
          <div>
            <Button
              variant="quiet"
              onClick={() => window.open(autoConnectPage(), '_blank', 'noopener,noreferrer')}
            >
              Open Auto-Connect
            </Button>
          </div>
        </Section>
      )}
    </Card>
  )
}
