import { isHandheldDevice } from '../foundation/isHandheldDevice'
import { isWindowsTouchDevice } from '../foundation/performance'

/** A counter's own screen belongs to the till. To be called within the tap: a browser grants it to no one else. */
export function fillScreenForTill(): void {
  if (isHandheldDevice() || isWindowsTouchDevice()) return
  document.documentElement.requestFullscreen?.().catch(() => {})
}

export function leaveFullScreen(): void {
  if (document.fullscreenElement) document.exitFullscreen().catch(() => {})
}
