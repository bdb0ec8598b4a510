/*
 * Shows the photos of a bill as thumbnails and opens the pressed one in a viewer, or draws nothing
 * for a bill without photos.
 */
import { useState } from 'react'
import { pictureAddress } from '../../../foundation/pictures/pictureAddress'
import { ImageViewerModal } from '../../../ui/pictures/ImageViewerModal'
import { Thumbnails } from '../../../ui/pictures/Thumbnails'
import { type Bill, billPhotoList } from '../billTexts'

export function BillPhotoGrid({ bill }: { bill: Bill }) {
  const images = billPhotoList(bill).map(photo => pictureAddress('product', photo))
  // Null while the viewer is closed. It keeps the addresses it was opened with, so that the index
  // goes on matching them.
  const [viewer, setViewer] = useState<{ images: string[]; currentIndex: number } | null>(null)
  // Must stay below `useState`: hooks have to run on every render.
  if (images.length === 0) return null
  return (
    <section className="grid gap-1">
      <h3 className="text-sm text-muted">Photos:</h3>
      <Thumbnails
        addresses={images}
        name="Bill photo"
        onOpenAt={currentIndex => setViewer({ images, currentIndex })}
      />
      {viewer && (
        <ImageViewerModal
          label="Supplier bill photos"
          name="Bill photo"
          imageModal={viewer}
          setImageModal={setViewer}
        />
      )}
    </section>
  )
}
