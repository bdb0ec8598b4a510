import type { AboutServer } from '../../common/receipt/aboutServer'
import { isLoopbackHost, publicOrigin } from '../../common/text/publicOrigin'
import { getAPIConfig } from './api'
import { deviceSetting } from './deviceSetting'
import { lsColon } from './slot'

/** What the server has last said of itself; nothing yet on a new device. Receipts are printed offline, too. */
export const aboutServer = deviceSetting<Partial<AboutServer>>(lsColon('about_server'), Object)

/** Where customers reach the server; empty when no link would lead them there. */
export const getPublicOrigin = () => publicOrigin(aboutServer.read().public_url ?? '', getAPIConfig().baseURL)

/** Where another device of the shop reaches the server; empty when this page's address leads every device to itself. */
export const getOriginForDevices = () =>
  isLoopbackHost(location.hostname) ? (aboutServer.read().public_url ?? '') : location.origin

/** Ends the sentences that say what is missing without such an address. */
export const WHO_SETS_IT =
  'Whoever runs the server sets PUBLIC_URL to an address that customers can open from anywhere.'
