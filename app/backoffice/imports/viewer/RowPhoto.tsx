/*
 * Shows a photo of the workbook as a thumbnail button, and the same photo in full size in a
 * dialog. Both use `RowPhoto`, which asks its loader for an address and shows a text until there
 * is one. Thumbnails wait until they come near the visible part, the full photo does not.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { classes } from '../../../ui/classes'
import { Dialog } from '../../../ui/layers/Dialog'
import { useIsNear } from './useIsNear'

/** Gives the address of a photo of the workbook, or the empty text when there is none. */
export type PhotoLoader = (imagePath: string, full: boolean) => Promise<string>

interface RowPhotoProps {
  imagePath: string
  name: string
  load: PhotoLoader
  full?: boolean
}

function RowPhoto({ imagePath, name, load, full = false }: RowPhotoProps) {
  // The ref sits on the placeholder, which is all that is needed: nearness is not taken back once
  // it was reached.
  const [isNear, place] = useIsNear('120px')
  /** Empty: it cannot be shown. */
  const [address, setAddress] = useState<string>()
  const isWanted = imagePath !== '' && (full || isNear)
  // An effect event calls the current `load` without making it a dependency, so a new function
  // from the parent starts no second load. A failure becomes the empty address.
  const loadOwn = useEffectEvent(() => load(imagePath, full).catch(() => ''))
  // Nothing here resets the address for another path. The callers set `key={imagePath}`, which
  // starts a fresh component instead.
  useEffect(() => {
    if (isWanted) void loadOwn().then(setAddress)
  }, [isWanted])

  if (address) {
    return (
      <img
        src={address}
        alt={name}
        loading="lazy"
        decoding="async"
        className="size-full min-h-0 object-contain"
        onError={() => setAddress('')}
      />
    )
  }
  const waiting = address === '' ? 'Image unavailable' : 'Loading image…'
  // As generated text it is no part of the name of the button around it.
  return (
    <span
      ref={place}
      data-text={imagePath ? waiting : 'No image'}
      className="grid size-full place-items-center p-1 text-center text-xs text-muted before:content-[attr(data-text)]"
    />
  )
}

/** A thumbnail that opens the whole photo. */
export function RowPhotoViewer({ className, ...photo }: RowPhotoProps & { className?: string }) {
  const { imagePath, name } = photo
  const [isOpen, setOpen] = useState(false)
  const title = (
    <>
      <span className="sr-only">Full image of </span>
      {name}
    </>
  )
  return (
    <>
      <button
        type="button"
        aria-label={`View full image of ${name}`}
        disabled={!imagePath}
        className={classes('block shrink-0 overflow-hidden rounded-control bg-raised', className)}
        onClick={() => setOpen(true)}
      >
        <RowPhoto key={imagePath} {...photo} />
      </button>
      <Dialog
        open={isOpen}
        size="lg"
        title={title}
        closeName="Close full image"
        focusesClose
        onClose={() => setOpen(false)}
      >
        <div className="h-[65dvh]">
          <RowPhoto key={imagePath} {...photo} name={`${name} full size`} full />
        </div>
      </Dialog>
    </>
  )
}
