/*
 * Lays out one import: a cancel button on top, the chosen card at the side and the form next to
 * it. The card is given no actions, so it only shows the row. An error takes the place of the
 * form, and without either a loading area fills the space.
 */
import type { ReactNode } from 'react'
import { Button } from '../../../ui/controls/Button'
import { LoadingArea } from '../../../ui/controls/Spinner'
import { Message } from '../../../ui/form/Message'
import { type CardFacts, LoadListCard } from './LoadListCard'

interface ImportItemFrameProps {
  /**
   * Left out, there is no card and the form has the whole width.
   */
  source?: CardFacts
  error?: string
  /**
   * Locks the cancel button and the card; the children have to lock themselves.
   */
  busy?: boolean
  cancelLabel?: string
  onCancel: () => void
  children?: ReactNode
}

/** The row that is being imported, beside the form that takes it. */
export function ImportItemFrame({
  source,
  error,
  busy,
  cancelLabel = 'Cancel',
  onCancel,
  children,
}: ImportItemFrameProps) {
  return (
    <section aria-label="Open import item" className="grid grid-cols-1 gap-space">
      <div>
        <Button variant="quiet" disabled={busy} onClick={onCancel}>
          {cancelLabel}
        </Button>
      </div>
      <div className="flex flex-col gap-space wide:flex-row wide:items-start">
        {source && (
          <aside aria-label="Selected Excel item" className="shrink-0 wide:w-108">
            <LoadListCard {...source} busy={busy} />
          </aside>
        )}
        <div className="min-w-0 flex-1">
          {error ? <Message isFault>{error}</Message> : children || <LoadingArea />}
        </div>
      </div>
    </section>
  )
}
