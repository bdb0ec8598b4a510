import { type ReactNode, useContext } from 'react'
import { createPortal } from 'react-dom'
import { PageContext } from './usePage'

/** Puts the action buttons of a page into the header of the workspace. */
export function PageHeaderActions({ children }: { children: ReactNode }) {
  const target = useContext(PageContext).actionsTarget
  if (!target) return children
  return createPortal(
    <div className="management-kit appearance-surface page-header-actions">{children}</div>,
    target,
  )
}
