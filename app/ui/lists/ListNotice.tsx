import type { ReactNode } from 'react'
import { Button } from '../controls/Button'
import { Icon } from '../controls/Icon'
import { warning, wifiOff } from '../controls/icons'

/**
 * Where the rows of a list come from, as far as the screen must tell it. While they are `coming` the device is new: what
 * is there could be read, and more is being downloaded.
 */
export type ListStatus = 'ready' | 'loading' | 'coming' | 'error' | 'offline'

export interface ListForms {
  status?: ListStatus
  /** What stands there when there is nothing: a title, a sentence on what to do, perhaps the button that does it. */
  empty: { icon?: string; title: string; text?: ReactNode; action?: ReactNode }
  /** What screen readers say while the rows are on their way. */
  loadingText?: string
  /** Why the rows could not be read, in plain words. */
  fault?: ReactNode
  faultTitle?: string
  retryLabel?: string
  onRetry?: () => void
}

/** Stands in the place of the rows while there are none. Rows that are known stay in sight whatever the status. */
export function ListNotice(forms: ListForms) {
  const { status = 'ready', empty, loadingText = 'Loading', fault, onRetry } = forms
  const { faultTitle = 'This list could not be loaded', retryLabel = 'Try again' } = forms
  if (status === 'loading' || status === 'coming') return <ListSkeleton label={loadingText} />
  const retry = onRetry && (
    <Button variant="quiet" onClick={onRetry}>
      {retryLabel}
    </Button>
  )
  if (status === 'error') {
    return <Notice icon={warning} title={faultTitle} text={fault} action={retry} isAlert />
  }
  if (status === 'offline') {
    const text = fault ?? 'This list is not kept on this device. It shows as soon as the connection is back.'
    return <Notice icon={wifiOff} title="No connection" text={text} action={retry} />
  }
  return <Notice {...empty} />
}

/** Stands in the middle of an empty place, such as a page that somebody may not see. */
export function Notice({ icon, title, text, action, isAlert }: ListForms['empty'] & { isAlert?: boolean }) {
  return (
    <div className="ui-notice" role={isAlert ? 'alert' : undefined}>
      {icon && (
        <span className="ui-notice__icon">
          <Icon of={icon} size={24} />
        </span>
      )}
      <strong>{title}</strong>
      {text && <p>{text}</p>}
      {action}
    </div>
  )
}

const WIDTHS = ['62%', '48%', '71%', '55%', '66%', '43%']

function ListSkeleton({ label }: { label: string }) {
  return (
    <div role="status">
      <span className="sr-only">{label}</span>
      {WIDTHS.map(width => (
        <div key={width} className="ui-skeleton" aria-hidden="true">
          <i style={{ width }} />
          <i />
        </div>
      ))}
    </div>
  )
}
