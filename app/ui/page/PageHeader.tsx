import type { ReactNode } from 'react'
import { Button } from '../controls/Button'

interface PageHeaderProps {
  title: ReactNode
  icon?: ReactNode
  onBack?: () => void
  actions?: ReactNode
}

export function PageHeader({ title, icon, onBack, actions }: PageHeaderProps) {
  return (
    <header className="ui-page-header">
      {onBack && (
        <Button variant="ghost" size="sm" aria-label="Back" onClick={onBack}>
          ← Back
        </Button>
      )}
      <h1>
        {icon}
        {title}
      </h1>
      {actions && <div className="ui-page-header__actions">{actions}</div>}
    </header>
  )
}
