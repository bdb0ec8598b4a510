/*
 * Two controls for Bluetooth printers inside the app shell: one connects or releases a single
 * printer, the other opens the system's notification settings. Each draws nothing unless a
 * Bluetooth printer is there and the shell supports the feature. Failures of both end in the same
 * toast.
 */
import { showToast } from '../../../foundation/events'
import {
  nativeDevice,
  supportsBackgroundBluetoothPrinting,
  supportsBluetoothPrinterNotificationSettings,
} from '../../../foundation/shells/nativeDevice'
import { Button } from '../../../ui/controls/Button'
import { IconButton } from '../../../ui/controls/IconButton'
import { bell } from '../../../ui/controls/icons'
import { useTask } from '../../../ui/form/useTask'
import { setBluetoothConnection } from '../../dispatch/transports/shellPrinters'
import { autoDetectPrinters } from '../detection'
import type { Printer } from '../printer'

/**
 * A printer without shell data gives undefined here and so counts as not Bluetooth.
 */
const isBluetooth = ({ shell }: Printer) => shell?.transport === 'bluetooth'

const tellFault = (error: unknown) =>
  showToast((error instanceof Error && error.message) || 'Could not change the Bluetooth connection', {
    type: 'error',
  })

/** A Bluetooth printer serves one phone at a time, so it must be possible to let go of it. */
export function BluetoothConnection({ printer, disabled }: { printer: Printer; disabled: boolean }) {
  // Stands before the early return because React needs the same hooks on each render.
  const task = useTask()
  if (!isBluetooth(printer) || !supportsBackgroundBluetoothPrinting()) return null
  // An attempt under way counts as held, so the button reads Disconnect and sends false.
  const isHeld = printer.status === 'connected' || printer.status === 'connecting'
  async function change() {
    // The failure is caught on this line, so the detection below runs either way and refreshes the
    // status from which the label is taken.
    await setBluetoothConnection(printer.id, !isHeld).catch(tellFault)
    await autoDetectPrinters()
  }
  return (
    <Button variant="quiet" size="sm" busy={task.isBusy} disabled={disabled} onClick={() => task.run(change)}>
      {isHeld ? 'Disconnect' : 'Connect'}
    </Button>
  )
}

export function BluetoothNotifications({ printers }: { printers: Printer[] }) {
  if (!printers.some(isBluetooth) || !supportsBluetoothPrinterNotificationSettings()) return null
  return (
    <IconButton
      name="Bluetooth notifications"
      icon={bell}
      className="-my-2"
      onClick={() => nativeDevice.openBluetoothPrinterNotificationSettings().catch(tellFault)}
    />
  )
}
