import { normalizeDisplayPrefs } from '../../common/display/prefs'
import { deviceSetting } from '../foundation/deviceSetting'
import { lsColon } from '../foundation/slot'

/** The last that this device saw, so that a display has its layout before the server answers. */
export const displayPrefs = deviceSetting(lsColon('customer_display_prefs'), normalizeDisplayPrefs)

/** What the windows of a device tell each other without the server. Preferences travel by the setting above. */
type Notice = { type: 'media' } | { type: 'celebrate_preview'; theme: string }

const CHANNEL = lsColon('customer_display_prefs_channel')

export function tellDisplayWindows(notice: Notice): void {
  const channel = new BroadcastChannel(CHANNEL)
  channel.postMessage(notice)
  channel.close()
}

export function onDisplayNotice(listener: (notice: Notice) => void): () => void {
  const channel = new BroadcastChannel(CHANNEL)
  channel.onmessage = ({ data }) => listener(data)
  return () => channel.close()
}
