/*
 * Gives the layout editor its two closing actions, each of which passes the desk to a function of
 * the banks folder.
 */
import { Button, type ButtonLook } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { check, undo } from '../../../ui/controls/icons'
import { resetChequeLayout } from '../banks/layouts'
import { finishLayoutEditing } from '../banks/manageBanks'
import { useDesk } from '../desk'

export function DoneButton({ variant }: Pick<ButtonLook, 'variant'>) {
  const { desk } = useDesk()
  return (
    <Button variant={variant} onClick={() => finishLayoutEditing(desk)}>
      <Icon of={check} />
      Done
    </Button>
  )
}

export function ResetButton() {
  const { desk, layout } = useDesk()
  // Without changes of the user's own there is nothing to discard. The hook has to run before this
  // return, since React needs the same hooks in each render.
  if (!layout.has_user_override) return null
  return (
    <Button
      variant="quiet"
      title="Discard your custom tweaks and use the bank's default layout"
      onClick={() => resetChequeLayout(desk)}
    >
      <Icon of={undo} />
      Reset to Default
    </Button>
  )
}
