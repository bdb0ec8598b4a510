import type { ReactNode } from 'react'
import { Button } from '../controls/Button'
import { Menu } from '../layers/Menu'

interface PageAction {
  label: string
  icon?: ReactNode
  disabled?: boolean
  onSelect: () => void
}

interface ManagementActionsMenuProps {
  /** Actions that a person may not take are left empty. */
  items: readonly (PageAction | null | undefined | false)[]
  label?: string
  /** Only the sign on phones, where other buttons need the room too. */
  isTerse?: boolean
}

/** The "+" of a management page: the one thing that can be added, or a menu of several. */
export function ManagementActionsMenu({ items, label = '+ Actions', isTerse }: ManagementActionsMenuProps) {
  const actions = items.filter(item => !!item)
  const [only] = actions
  if (!only) return null
  if (actions.length === 1) {
    return (
      <PlusButton label={only.label} isTerse={isTerse} disabled={only.disabled} onClick={only.onSelect} />
    )
  }
  return (
    <Menu label="Page actions" items={actions} trigger={<PlusButton label={label} isTerse={isTerse} />} />
  )
}

interface PlusButtonProps {
  label: string
  isTerse?: boolean
  disabled?: boolean
  onClick?: () => void
}

function PlusButton({ label, isTerse, ...button }: PlusButtonProps) {
  const words = label.replace(/^[+\s]+/, '')
  return (
    <Button {...button} aria-label={words}>
      <span aria-hidden="true">+</span>
      <span className={isTerse ? 'max-sm:hidden' : undefined}>{words}</span>
    </Button>
  )
}
