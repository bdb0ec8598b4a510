import type { HTMLAttributes, ReactNode } from 'react'
import { createPortal } from 'react-dom'

interface PageHeaderActionsProps {
  /** The place for them in the header of the workspace, where there is one. */
  target?: Element | null
  appearance?: { surfaceProps: HTMLAttributes<HTMLElement> } | null
  children: ReactNode
}

/** Puts the action buttons of a page into the header of the workspace, in the look of the page. */
export function PageHeaderActions({ target, appearance, children }: PageHeaderActionsProps) {
  if (!target) return children
  return createPortal(
    <div {...appearance?.surfaceProps} className="management-kit appearance-surface page-header-actions">
      {children}
    </div>,
    target,
  )
}
