import { type HTMLAttributes, type ReactNode, useContext } from 'react'
import { createPortal } from 'react-dom'
import { PageContext } from './usePage'

interface PageHeaderActionsProps {
  appearance?: { surfaceProps: HTMLAttributes<HTMLElement> } | null
  children: ReactNode
}

/** Puts the action buttons of a page into the header of the workspace, in the look of the page. */
export function PageHeaderActions({ appearance, children }: PageHeaderActionsProps) {
  const target = useContext(PageContext).actionsTarget
  if (!target) return children
  return createPortal(
    <div {...appearance?.surfaceProps} className="management-kit appearance-surface page-header-actions">
      {children}
    </div>,
    target,
  )
}
