import { Icon } from '../../ui/controls/Icon'
import { bank, card, cash, device, shop, wallet } from '../../ui/controls/icons'

/** A payment method stores its sign as an emoji, which a device without their font draws as a box. */
export const DRAWN_SIGNS = new Map(
  Object.entries({ '💵': cash, '🏦': bank, '💳': card, '📱': device, '📲': wallet, '🏪': shop }),
)

/** One of the owner's own is shown as he typed it. */
export function PaymentSign({ sign }: { sign?: string }) {
  if (!sign) return null
  const icon = DRAWN_SIGNS.get(sign)
  return icon ? <Icon of={icon} size={20} className="shrink-0" /> : <span aria-hidden="true">{sign}</span>
}
