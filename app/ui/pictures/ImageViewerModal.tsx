import { type ReactNode, type SyntheticEvent, useEffect, useId, useState } from 'react'
import { createPortal } from 'react-dom'
import { bytesOfEmbedded, isEmbeddedPicture } from '../../../common/pictures/embedded'
import { useManagementDialog } from '../layers/useManagementDialog'

interface ImageModal {
  images: string[]
  currentIndex: number
}

interface ImageViewerModalProps {
  imageModal: ImageModal
  setImageModal: (next: ImageModal | null) => void
  /** Spoken name of the whole, and of each picture before its number. */
  label?: string
  name?: string
  closeName?: string
  /** Stands in the place of a picture that does not load. */
  faultText?: string
  /** In the place of the picture's number. */
  footer?: ReactNode
  /** A press on the picture opens it in a window of its own, where small print can be enlarged. */
  opensWindow?: boolean
}

const NOT_FOUND = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400"><rect width="400" height="400" fill="#888"/>' +
    '<text x="200" y="206" text-anchor="middle" font-family="sans-serif" font-size="20" fill="#fff">Image not found</text></svg>',
)}`

/** For the `onError` of a picture. */
export function showNotFound({ currentTarget }: SyntheticEvent<HTMLImageElement>): void {
  if (currentTarget.src !== NOT_FOUND) currentTarget.src = NOT_FOUND
}

/** Browsers open no window for a picture that is still embedded, so it gets an address while it is shown. */
function useLink(picture: string | undefined): string | undefined {
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    if (!isEmbeddedPicture(picture)) return
    // Never the type that it names: an SVG would run its scripts as the application.
    const made = URL.createObjectURL(new Blob([bytesOfEmbedded(picture)], { type: 'image/jpeg' }))
    setAddress(made)
    return () => URL.revokeObjectURL(made)
  }, [picture])
  return picture?.startsWith('data:') ? address : picture
}

/** Pictures over the whole window. */
export function ImageViewerModal(props: ImageViewerModalProps) {
  const { imageModal, setImageModal, label = 'Product images', name = 'Product image' } = props
  const { closeName = 'Close', faultText, footer, opensWindow } = props
  const id = useId()
  const [failed, setFailed] = useState<string>()
  const { images, currentIndex } = imageModal
  const link = useLink(opensWindow ? images[currentIndex] : undefined)
  const hasSeveral = images.length > 1

  function close() {
    setImageModal(null)
    return true
  }
  function go(by: number) {
    setFailed(undefined)
    setImageModal({ images, currentIndex: (currentIndex + by + images.length) % images.length })
  }
  useManagementDialog(id, close, { onBack: close })

  return createPortal(
    <div className="ui-viewer" role="dialog" aria-modal="true" aria-label={label} data-management-dialog={id}>
      <button
        type="button"
        className="ui-viewer__backdrop"
        tabIndex={-1}
        aria-hidden="true"
        onClick={close}
      />
      {failed && failed === images[currentIndex] ? (
        <p role="alert" className="relative">
          {faultText}
        </p>
      ) : (
        <a className="contents" href={link} target="_blank" rel="noreferrer">
          <img
            key={images[currentIndex]}
            src={images[currentIndex]}
            alt={`${name} ${currentIndex + 1}`}
            onError={faultText ? () => setFailed(images[currentIndex]) : showNotFound}
          />
        </a>
      )}
      <button type="button" className="ui-viewer__key top-4 right-4" aria-label={closeName} onClick={close}>
        ✕
      </button>
      {hasSeveral && (
        <>
          <button
            type="button"
            className="ui-viewer__key left-4"
            aria-label="Previous image"
            onClick={() => go(-1)}
          >
            ‹
          </button>
          <button
            type="button"
            className="ui-viewer__key right-4"
            aria-label="Next image"
            onClick={() => go(1)}
          >
            ›
          </button>
        </>
      )}
      <div className="ui-viewer__count flex items-center gap-4">
        {footer ?? (hasSeveral && `${currentIndex + 1} / ${images.length}`)}
      </div>
    </div>,
    document.body,
  )
}
