/*
 * Draws a row as one wide button with a menu button beside it. Both open the same menu, because
 * the row and `Menu` share one popup layer. They are siblings, since HTML allows no button inside
 * another.
 */
import type { ReactNode } from 'react'
import { IconButton } from '../controls/IconButton'
import { more } from '../controls/icons'
import { useLongPress } from '../controls/useLongPress'
import { Menu, type MenuItem } from '../layers/Menu'
import { usePopupLayer } from '../layers/usePopupLayer'

interface RowWithActionsProps {
  /**
   * `ListRow` drops the empty entries first and comes here only when at least one action is left.
   */
  actions: readonly MenuItem[]
  actionsName?: string
  selected?: boolean
  onClick?: () => void
  children: ReactNode
}

/** A `ListRow` whose actions open from the button at its end, by holding the row, or by a secondary click. */
export function RowWithActions({ actions, actionsName, selected, onClick, children }: RowWithActionsProps) {
  const layer = usePopupLayer()
  const showActions = () => layer.onOpenChange(true)
  // Without `onClick` a tap opens the menu too, so the row is never a button that does nothing.
  const press = useLongPress({ onTap: onClick ?? showActions, onHold: showActions })
  return (
    <div className="ui-row ui-row--actions">
      <button type="button" className="ui-row" aria-current={selected || undefined} {...press}>
        {children}
      </button>
      <Menu
        label="Actions"
        items={actions}
        layer={layer}
        trigger={<IconButton name={actionsName ?? 'More actions'} icon={more} />}
      />
    </div>
  )
}
