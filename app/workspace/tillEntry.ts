import { isWindowsTouchDevice } from '../foundation/performance'

/** Client hints know it; older browsers only say who they are. */
function isPhoneLike(): boolean {
  // Only some browsers have client hints, and the standard types leave them out.
  const hints = (navigator as { userAgentData?: { mobile?: boolean } }).userAgentData
  const agent = /Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini/i
  return Boolean(hints?.mobile) || agent.test(navigator.userAgent) || matchMedia('(pointer: coarse)').matches
}

/** A counter's own screen belongs to the till. To be called within the tap: a browser grants it to no one else. */
export function fillScreenForTill(): void {
  if (isPhoneLike() || isWindowsTouchDevice()) return
  document.documentElement.requestFullscreen?.().catch(() => {})
}

export function leaveFullScreen(): void {
  if (document.fullscreenElement) document.exitFullscreen().catch(() => {})
}
