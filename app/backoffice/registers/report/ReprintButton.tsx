/*
 * Draws the button that prints a closed register's report again; the printing itself and the busy
 * state belong to whoever passes in `reprint`.
 */
import type { RegisterSession } from '../../../data/registers/session'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { print } from '../../../ui/controls/icons'

export interface Reprint {
  isBusy: boolean
  run: (register: RegisterSession) => void
}

interface ReprintButtonProps {
  register: RegisterSession
  reprint: Reprint
  className?: string
}

export function ReprintButton({ register, reprint, className }: ReprintButtonProps) {
  // A register with any other status gets no button at all, rather than a disabled one.
  if (register.status !== 'closed') return null
  return (
    <Button
      variant="quiet"
      className={className}
      disabled={reprint.isBusy}
      onClick={() => reprint.run(register)}
    >
      <Icon of={print} size={16} />
      {reprint.isBusy ? 'Printing…' : 'Reprint X-Report'}
    </Button>
  )
}
