/*
 * Draws the buttons and the list for picking a printer that the Android shell knows, worded for
 * Bluetooth or USB by one flag. It holds no state: the parent keeps the devices and the choice,
 * and hears of every press through the callbacks.
 */
import { Button } from '../../../ui/controls/Button'
import { Select } from '../../../ui/controls/Select'
import type { ShellDevice } from '../../dispatch/transports/shellPrinters'

interface ShellDevicePickerProps {
  isBluetooth: boolean
  /**
   * An empty list disables the select. For Bluetooth the last five characters of `device` join the
   * label: an address ending in `3A:7F` reads `Name · 3A:7F`.
   */
  devices: ShellDevice[]
  value: string
  onChange: (device: string) => void
  onFind: () => void
  onOpenSettings: () => void
}

/** One of the devices that are plugged into the phone, or paired with it. */
export function ShellDevicePicker(props: ShellDevicePickerProps) {
  const { isBluetooth, devices, value, onChange, onFind, onOpenSettings } = props
  // Undefined while no listed device has this value, and then no hint appears.
  const chosen = devices.find(({ device }) => device === value)
  return (
    <>
      {isBluetooth && (
        <p className="text-muted">
          Pair the printer in Android Bluetooth settings, then return and find paired printers.
        </p>
      )}
      <div className="flex flex-wrap gap-2">
        {isBluetooth && (
          <Button variant="quiet" onClick={onOpenSettings}>
            Bluetooth settings
          </Button>
        )}
        <Button variant="quiet" onClick={onFind}>
          {isBluetooth ? 'Find paired printers' : 'Find USB printers'}
        </Button>
      </div>
      <Select
        label={isBluetooth ? 'Paired printer' : 'Attached printer'}
        placeholder={isBluetooth ? 'Select a paired printer' : 'Select a USB printer'}
        // Two printers of one model differ only in their address.
        options={devices.map(({ device, name }) => ({
          value: device,
          label: isBluetooth ? `${name} · ${device.slice(-5)}` : name,
        }))}
        value={value || null}
        disabled={devices.length === 0}
        help={!isBluetooth && chosen && reconnectHint(chosen)}
        onChange={onChange}
      />
    </>
  )
}

function reconnectHint({ supportsDefaultHandler }: ShellDevice) {
  // Unknown support must be told apart from `false` first, or the next line would warn about a
  // model of which nothing is known.
  if (supportsDefaultHandler === undefined) return undefined
  if (!supportsDefaultHandler) return 'Android may ask for USB access again when this model reconnects.'
  return (
    <>
      Choose <strong>Always use</strong> in Android’s USB prompt to reconnect automatically.
    </>
  )
}
