import {
  nativeDevice,
  supportsBackgroundBluetoothPrinting,
  supportsBusinessAlerts,
} from '../foundation/shells/nativeDevice'
import type { SessionUser } from './types'

const ignore = () => undefined

/** The Android shell goes on printing and alerting in the background until it hears that the session is over. */
export function endShellSession(): void {
  if (supportsBackgroundBluetoothPrinting()) nativeDevice.disconnectBluetoothPrinter().catch(ignore)
  if (supportsBusinessAlerts()) nativeDevice.disableBusinessAlerts().catch(ignore)
}

/** The Bluetooth printer of the former branch must not print the next one's bills. */
export function leaveShellBranch({ id, business_id, branch_id }: SessionUser): void {
  if (!business_id || !branch_id || !supportsBackgroundBluetoothPrinting()) return
  nativeDevice.disconnectBluetoothPrinter({ scope: [id, business_id, branch_id].join(':') }).catch(ignore)
}
