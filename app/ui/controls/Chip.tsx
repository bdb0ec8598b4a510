import type { ReactNode } from 'react'

interface ChipProps {
  children: ReactNode
  /** Makes it a filter that is on or off. */
  onClick?: () => void
  on?: boolean
  disabled?: boolean
}

export function Chip({ children, onClick, on = false, disabled }: ChipProps) {
  if (!onClick) return <span className="ui-chip">{children}</span>
  return (
    <button type="button" className="ui-chip" aria-pressed={on} disabled={disabled} onClick={onClick}>
      {children}
    </button>
  )
}
