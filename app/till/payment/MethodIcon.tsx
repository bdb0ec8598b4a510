import { Icon } from '../../ui/controls/Icon'
import { bank, card, cash, device, note, wallet } from '../../ui/controls/icons'

/** The usual methods have icons of the till's own family, unless the shop chose another one. */
const ICONS: Partial<Record<string, string>> = {
  '💵': cash,
  '💳': card,
  '📝': note,
  '🏦': bank,
  '📱': device,
  '💰': wallet,
}

export function MethodIcon({ method }: { method: { method_icon: string } }) {
  const drawing = ICONS[method.method_icon]
  return drawing ? <Icon of={drawing} size={22} /> : <span aria-hidden="true">{method.method_icon}</span>
}
