import { tryOpenCustomerDisplay } from '../display/window/launcher'
import { isHandheldDevice } from '../foundation/isHandheldDevice'
import { isWindowsTouchDevice } from '../foundation/performance'

/**
 * A counter's own screen belongs to the till, unless there is a second one to fill for the customer. To be called
 * within the tap: a browser grants either to no one else, and only one of them.
 */
export function fillScreenForTill(): void {
  if (tryOpenCustomerDisplay() || isHandheldDevice() || isWindowsTouchDevice()) return
  document.documentElement.requestFullscreen?.().catch(() => {})
}

export function leaveFullScreen(): void {
  if (document.fullscreenElement) document.exitFullscreen().catch(() => {})
}
