/*
 * Keeps the open cart, the paid bill and the mark of a running celebration on the device.
 */
import { type DisplayCart, readDisplayCart } from '../../../common/display/cart'
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsColon } from '../../foundation/slot'

// What a display shows again after a reload, before its server answers.

export const isWorthShowing = (cart: DisplayCart) => cart.items.length > 0 || cart.total > 0

const keptCart = (key: string, completed: boolean) =>
  deviceSetting(lsColon(key), stored => {
    const cart = readDisplayCart(stored)
    // A record in the wrong state or with nothing to show reads as null, so a paid bill cannot
    // return as an open cart.
    return cart.completed === completed && isWorthShowing(cart) ? cart : null
  })

export const lastCart = keptCart('customer_display_last_cart', false)
export const lastBill = keptCart('customer_display_last_bill', true)
/**
 * Only a stored number 1 gives 1; everything else reads as 0.
 */
export const celebrating = deviceSetting(lsColon('customer_display_celebrate'), stored =>
  Number(stored === 1),
)

export function forgetKeptSale(): void {
  for (const kept of [lastCart, lastBill, celebrating]) kept.remove()
}
