import { publicOrigin } from '../../common/text/publicOrigin'
import { getAPIConfig } from './api'
import { deviceSetting } from './deviceSetting'
import { lsColon } from './slot'

/** What the server said last. Receipts are printed offline, too. */
export const publicUrl = deviceSetting(lsColon('public_url'), stored =>
  typeof stored === 'string' ? stored : '',
)

/** Where customers reach the server; empty when no link would lead them there. */
export const getPublicOrigin = () => publicOrigin(publicUrl.read(), getAPIConfig().baseURL)

/** Ends the sentences that say what is missing without such an address. */
export const WHO_SETS_IT =
  'Whoever runs the server sets PUBLIC_URL to an address that customers can open from anywhere.'
