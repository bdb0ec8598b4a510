import { isCustomerWindowOpen } from '../display/window/customerWindow'
import { tryOpenCustomerDisplay } from '../display/window/launcher'
import { isPhoneOrTablet } from '../display/window/screens'
import { webSocketService } from '../sync/realtime/webSocketService'

/** A tablet becomes the display. A computer opens one on its second screen, and no page; else it shows the settings. */
export function chooseDisplayPage(): string | null {
  if (isPhoneOrTablet()) return 'customerDisplay'
  const hasDisplay = isCustomerWindowOpen() || webSocketService.getCustomerDisplayConnected()
  return !hasDisplay && tryOpenCustomerDisplay() ? null : 'customerDisplaySettings'
}
