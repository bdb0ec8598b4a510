/*
 * Shows the pictures of a record in the shared image viewer, with their count and an optional
 * upload button below. The position is kept here, while the list of pictures and the closing
 * belong to the caller.
 */
import { useState } from 'react'
import { pictureAddress } from '../../foundation/pictures/pictureAddress'
import { Button } from '../../ui/controls/Button'
import { ImageViewerModal } from '../../ui/pictures/ImageViewerModal'

interface TransactionAttachmentViewerProps {
  /** As the record names them. */
  images: readonly string[]
  onClose: () => void
  /**
   * Without it the viewer offers no upload.
   */
  onUploadMore?: () => void
  busy?: boolean
}

/** The pictures of a transaction or payment, from the first one on. */
export function TransactionAttachmentViewer(props: TransactionAttachmentViewerProps) {
  const { images, onClose, onUploadMore, busy } = props
  const [index, setIndex] = useState(0)
  // The list can become shorter while the viewer is open: at index 2 with two pictures left, the
  // last one, index 1, is shown. The caller has to pass at least one picture, since an empty list
  // would give -1.
  const currentIndex = Math.min(index, images.length - 1)
  return (
    <ImageViewerModal
      label="Transaction attachment"
      name="Attachment"
      closeName="Close image"
      faultText="This image could not be loaded."
      imageModal={{ images: images.map(image => pictureAddress('expense', image)), currentIndex }}
      setImageModal={next => (next ? setIndex(next.currentIndex) : onClose())}
      footer={
        <>
          {currentIndex + 1} of {images.length}
          {onUploadMore && (
            <Button disabled={busy} onClick={onUploadMore}>
              {busy ? 'Uploading…' : 'Upload more'}
            </Button>
          )}
        </>
      }
    />
  )
}
