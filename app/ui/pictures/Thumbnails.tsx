/*
 * Shows a row of small photos and, on a press, one of them whole in a dialog. The list belongs to
 * the caller; the only state here is which address is open and which address failed to load. A
 * press goes to onOpenAt if there is one, and then the dialog here stays shut. Removal, from the
 * row or from the dialog, is only reported by index, and the caller has to pass a shorter list.
 */
import { useState } from 'react'
import { Button } from '../controls/Button'
import { Icon } from '../controls/Icon'
import { close, image } from '../controls/icons'
import { Dialog } from '../layers/Dialog'

interface ThumbnailsProps {
  addresses: readonly string[]
  /** What each is called, before its number. */
  name: string
  /** Stands under each, and above it when it is shown whole. */
  captions?: readonly string[]
  removeName?: string
  /** For whoever shows a pressed photo in his own way. */
  onOpenAt?: (index: number) => void
  /** Without it, photos can only be looked at. */
  onRemoveAt?: (index: number) => void
}

/** Photos in a row. A press shows one whole. */
export function Thumbnails({ addresses, name, captions, removeName, onOpenAt, onRemoveAt }: ThumbnailsProps) {
  // Keeps the address and not the index, so that a list that changes meanwhile does not put
  // another photo into the open dialog.
  const [shown, setShown] = useState<string | null>(null)
  // Becomes -1 when nothing is open and also when the open photo has left the list; either way the
  // dialog closes. Equal addresses give the place of the first.
  const shownAt = shown === null ? -1 : addresses.indexOf(shown)
  // Must stay below the hook, since React needs the same hooks at every render.
  if (addresses.length === 0) return null

  // Serves the cross in the row and Delete in the dialog. Either way the dialog is closed before
  // the caller hears of it.
  function removeAt(index: number) {
    setShown(null)
    onRemoveAt?.(index)
  }
  const footer = onRemoveAt && (
    <>
      <Button variant="ghost" onClick={() => setShown(null)}>
        Close
      </Button>
      <Button variant="danger" onClick={() => removeAt(shownAt)}>
        Delete
      </Button>
    </>
  )
  return (
    <>
      <ul className="flex flex-wrap gap-3 pt-1.5">
        {addresses.map((address, index) => (
          <li key={index} className="relative">
            <button
              type="button"
              className="grid size-18 place-items-center overflow-hidden rounded-control border border-line bg-raised"
              onClick={() => (onOpenAt ? onOpenAt(index) : setShown(address))}
            >
              <Thumbnail address={address} name={`${name} ${index + 1}`} />
            </button>
            {captions && <p className="w-18 truncate text-xs text-muted">{captions[index]}</p>}
            {onRemoveAt && (
              <button
                type="button"
                aria-label={removeName}
                title={removeName}
                className="absolute -top-1.5 -right-1.5 grid size-6 place-items-center rounded-full bg-ink text-bg before:absolute before:-inset-2"
                onClick={() => removeAt(index)}
              >
                <Icon of={close} size={14} />
              </button>
            )}
          </li>
        ))}
      </ul>
      <Dialog
        open={shownAt >= 0}
        title={captions?.[shownAt] ?? 'Photo Preview'}
        size="lg"
        onClose={() => setShown(null)}
        footer={footer}
      >
        <img
          src={addresses[shownAt]}
          alt={`${name} ${shownAt + 1}`}
          className="mx-auto max-h-[68dvh] rounded-control object-contain"
        />
      </Dialog>
    </>
  )
}

/** Without a network, a photo that this device has never shown cannot be had. */
export function Thumbnail({
  address,
  name,
  className = 'size-18',
}: {
  address: string
  name: string
  className?: string
}) {
  // Remembers which address failed, not merely that one did. The row is keyed by index, so after a
  // removal this same component gets the next photo's address: if the first of two had failed and
  // is removed, the second is still tried.
  const [missing, setMissing] = useState('')
  if (missing === address)
    return (
      <span role="img" aria-label={name} className="text-muted">
        <Icon of={image} size={24} />
      </span>
    )
  return (
    <img
      src={address}
      alt={name}
      loading="lazy"
      className={`${className} object-cover`}
      onError={() => setMissing(address)}
    />
  )
}
