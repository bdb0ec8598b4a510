import { newLocalId } from '../../../common/records/ids'
import { deviceSetting } from '../../foundation/deviceSetting'
import { isCustomerDisplayMode } from '../../foundation/displayMode'
import { lsColon } from '../../foundation/slot'
import { forgetKeptSale } from '../stream/keptSale'

const WINDOW_FLAG = lsColon('extended_customer_display')
const WINDOW_TOKEN = lsColon('extended_customer_display_token')

/** A tablet finds its till again after a restart. A window on a second monitor has a pairing of its own. */
const deviceToken = deviceSetting(lsColon('customer_display_token'), stored =>
  typeof stored === 'string' ? stored : '',
)

export function readDisplayToken(): string {
  return isCustomerDisplayMode() ? (sessionStorage.getItem(WINDOW_TOKEN) ?? '') : deviceToken.read()
}

/** An empty one ends the pairing. */
export function storeDisplayToken(token: string): void {
  // It may be another till, another day or another business, whose customer must not see the last bill of this one.
  if (token !== readDisplayToken()) forgetKeptSale()
  if (isCustomerDisplayMode()) {
    sessionStorage.setItem(WINDOW_FLAG, '1')
    sessionStorage.setItem(WINDOW_TOKEN, token)
  } else if (token) deviceToken.write(token)
  else deviceToken.remove()
}

/**
 * The token that a display link stands for. Its code serves once, so the display adds what only it knows. Opened again
 * on the same display, the link changes nothing, also where it is an older one, whose code is the whole token.
 */
export function tokenOfLink(link: string): string | undefined {
  const code = /[?&]token=([^&#\s]+)/.exec(link)?.[1]
  if (!code) return
  const present = readDisplayToken()
  return present.split('.')[0] === code ? present : `${code}.${newLocalId()}`
}

/** Keeps the token of a display link and takes it out of the address, from where a reload would bring it back. */
export function takeTokenFromAddress(): void {
  const token = tokenOfLink(location.search)
  if (!token) return
  storeDisplayToken(token)
  const address = new URL(location.href)
  address.searchParams.delete('token')
  history.replaceState(history.state, '', address)
}
