/*
 * Folds a titled block open and shut with the browser's own `details` element, so React keeps no
 * state for it. The children are rendered even while it is shut.
 */
import type { ReactNode } from 'react'
import { Icon } from '../../../ui/controls/Icon'
import { down } from '../../../ui/controls/icons'

interface SectionProps {
  title: string
  badge?: ReactNode
  /**
   * Runs at each opening, not just the first; closing calls nothing.
   */
  onOpen?: () => void
  children: ReactNode
}

export function Section({ title, badge, onOpen, children }: SectionProps) {
  return (
    <details
      className="group border-t border-line/55"
      onToggle={event => event.currentTarget.open && onOpen?.()}
    >
      <summary className="flex min-h-11 cursor-pointer list-none items-center gap-2 py-2 font-semibold [&::-webkit-details-marker]:hidden">
        <span className="min-w-0 flex-1">{title}</span>
        {badge}
        <Icon of={down} size={16} className="shrink-0 text-muted group-open:rotate-180" />
      </summary>
      <div className="grid gap-3 pb-4">{children}</div>
    </details>
  )
}
