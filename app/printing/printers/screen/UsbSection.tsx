/*
 * Lists the USB printers that the browser already lets this site use, and asks for further ones
 * through Web USB. A device fresh from the browser's chooser and one from the list take the same
 * way: setting `adding` opens the dialog for it. No list is kept here; what is drawn comes from
 * the `devices` and `printers` props.
 */
import { useState } from 'react'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { State } from '../../../ui/controls/State'
import { webUsb } from '../../dispatch/transports/webUsb'
import { autoDetectPrinters, describeUsbDevice, type UsbPrinterDevice } from '../detection'
import type { Printer } from '../printer'
import { AddUsbDialog } from './AddUsbDialog'
import { Section } from './Section'

interface UsbSectionProps {
  /** Those that the browser lets this site use. */
  devices: UsbPrinterDevice[]
  printers: Printer[]
}

export function UsbSection({ devices, printers }: UsbSectionProps) {
  const [isBusy, setBusy] = useState(false)
  const [adding, setAdding] = useState<UsbPrinterDevice | null>(null)
  // Missing where the browser has no Web USB; both buttons are then disabled.
  const usb = webUsb()
  // Only the saved connection is raised to upper case, so `usbId` has to be in upper case already:
  // a saved `ab` matches `AB`.
  const isAdded = ({ usbId }: UsbPrinterDevice) =>
    printers.some(({ type, connection }) => type === 'usb' && connection.toUpperCase() === usbId)

  // One flag serves both buttons, so neither action can start while the chooser is open or a
  // detection runs.
  async function run(work: () => Promise<void>) {
    setBusy(true)
    await work()
    setBusy(false)
  }

  async function discover() {
    // A failed listing is reported, yet the detection below still runs.
    await usb?.getDevices().catch(() => showToast('Failed to list USB devices', { type: 'error' }))
    await autoDetectPrinters()
  }

  async function pickDevice() {
    try {
      // Browsers open this chooser only in answer to a user's gesture, so nothing slow may be
      // awaited before it. The empty filter does not narrow the choice to printers.
      const device = await usb?.requestDevice({ filters: [] })
      if (device) setAdding(describeUsbDevice(device))
      await autoDetectPrinters()
    } catch (error) {
      const { name, message } = error as Error // browsers throw nothing else
      // `NotFoundError` is what the browser throws when the chooser is closed without a choice.
      const text = name === 'NotFoundError' ? 'No device selected' : message || 'Failed to access USB device'
      showToast(text, { type: 'error' })
    }
  }

  return (
    <Section title="Add USB printer">
      <p className="text-muted">
        {usb ? 'Chrome/Edge + HTTPS required.' : 'Web USB not supported. Use Chrome/Edge on HTTPS.'}
      </p>
      <div className="flex flex-wrap gap-2">
        <Button variant="quiet" disabled={!usb || isBusy} onClick={() => run(pickDevice)}>
          Add USB…
        </Button>
        <Button variant="ghost" disabled={!usb || isBusy} onClick={() => run(discover)}>
          Discover
        </Button>
      </div>
      <ul>
        {devices.map(device => (
          <li key={device.usbId} className="flex items-center gap-3 border-t border-line/55 py-2">
            <span className="min-w-0 flex-1">
              <span className="block [overflow-wrap:anywhere]">{device.name}</span>
              <span className="text-xs text-muted">{device.usbId}</span>
            </span>
            {isAdded(device) ? (
              <State tone="good">Added</State>
            ) : (
              <Button size="sm" variant="quiet" onClick={() => setAdding(device)}>
                Add
              </Button>
            )}
          </li>
        ))}
      </ul>
      {adding && <AddUsbDialog device={adding} onClose={() => setAdding(null)} />}
    </Section>
  )
}
