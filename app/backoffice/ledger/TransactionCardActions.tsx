/*
 * Draws the small controls of a transaction card: a row of buttons and a mark for attached
 * pictures. The caller decides what is offered by passing handlers or leaving them out.
 */
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { attachment, done, edit, image, trash } from '../../ui/controls/icons'

/** An action that is left out is not offered. */
interface TransactionCardActionsProps {
  /**
   * Disables all the buttons together, so a second action cannot be started from this card while
   * one is running.
   */
  busy: boolean
  onComplete?: () => void
  /** Takes the place of adding one: the viewer offers that. */
  onViewImages?: () => void
  onAddImage?: () => void
  onEdit?: () => void
  onDelete?: () => void
  editLabel?: string
  deleteLabel?: string
}

export function TransactionCardActions(props: TransactionCardActionsProps) {
  const { busy, onViewImages, editLabel = 'Edit transaction', deleteLabel = 'Delete transaction' } = props
  // The order here is the order on the card. Entries without a handler are skipped when drawing.
  const actions = [
    { name: 'Mark completed', icon: done, onClick: props.onComplete },
    {
      name: onViewImages ? 'View images' : 'Add image',
      icon: image,
      onClick: onViewImages ?? props.onAddImage,
    },
    { name: editLabel, icon: edit, onClick: props.onEdit },
    { name: deleteLabel, icon: trash, onClick: props.onDelete },
  ]
  // The icon doubles as the React key, so two actions must not share one.
  return (
    <fieldset aria-label="Transaction actions" className="flex justify-end gap-2">
      {actions.map(
        action =>
          action.onClick && <IconButton key={action.icon} {...action} variant="quiet" disabled={busy} />,
      )}
    </fieldset>
  )
}

export function TransactionAttachmentIcon({ count }: { count: number }) {
  // No pictures, no mark: a count of 0 would otherwise be read out as "0 attached images".
  if (!count) return null
  const name = `${count} attached ${count === 1 ? 'image' : 'images'}`
  return (
    <span role="img" aria-label={name} title={name} className="flex text-muted">
      <Icon of={attachment} size={16} />
    </span>
  )
}
