/** A phone or a tablet. Client hints know it; older browsers only say who they are. */
export function isHandheldDevice(): boolean {
  // Only some browsers have client hints, and the standard types leave them out.
  const hints = (navigator as { userAgentData?: { mobile?: boolean } }).userAgentData
  const agent = /Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini/i
  return Boolean(hints?.mobile) || agent.test(navigator.userAgent) || matchMedia('(pointer: coarse)').matches
}
