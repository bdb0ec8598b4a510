/*
 * Shows a product's first photo as a button that opens a viewer, or the camera if there is no
 * photo yet. Two states steer the dialogs: `shownAt` is the index in the viewer, null while it is
 * closed, and `isCapturing` opens the camera, which can be open together with the viewer. Captured
 * and uploaded pictures both end in `save`. The addresses are derived from `product` on each
 * render and are not kept in state.
 */
import { useState } from 'react'
import { usePermissions } from '../../../auth/permissions'
import type { Product } from '../../../data/products/product'
import { getProductImageUrls } from '../../../data/products/productImageUrls'
import { saveProductPhoto } from '../../../data/products/productListWrites'
import { showToast } from '../../../foundation/events'
import { pickFiles } from '../../../foundation/pickFiles'
import { Button } from '../../../ui/controls/Button'
import { camera } from '../../../ui/controls/icons'
import { Dialog } from '../../../ui/layers/Dialog'
import { CameraDialog } from '../../../ui/pictures/CameraDialog'
import { Picture } from '../../../ui/pictures/Picture'

/** Who counts goods has them in his hand: a good moment for a photo. */
export function ProductPhotos({ product }: { product: Product }) {
  const mayAdd = usePermissions().hasPermission('products', 'edit')
  const [shownAt, setShownAt] = useState<number | null>(null)
  const [isCapturing, setCapturing] = useState(false)
  const addresses = getProductImageUrls(product)
  const hasPhotos = addresses.length > 0
  // An index alone is not enough: if the last photo goes while the viewer is open, the viewer
  // closes instead of standing empty.
  const isViewing = shownAt !== null && hasPhotos

  // A failed save ends in a toast and not in a rejection, so callers need no catch. `failure` is
  // the start of that message.
  async function save(file: Blob, failure: string) {
    setCapturing(false)
    try {
      await saveProductPhoto(product, file)
      // An open viewer jumps to the first photo and a closed one stays closed. The updater form
      // matters because the user may have closed it while the photo was being saved.
      setShownAt(at => (at === null ? null : 0))
    } catch (error) {
      showToast(`${failure}: ${(error instanceof Error && error.message) || 'Unknown error'}`, {
        type: 'error',
      })
    }
  }

  async function upload() {
    // Only the first file is used. If none is picked, nothing is saved and the camera dialog stays
    // open.
    const [file] = await pickFiles({ accept: 'image/jpeg,image/jpg,image/png,image/webp' })
    if (file) await save(file, 'Failed to upload image')
  }

  // Without photos and without the right to add one, the button would have nothing to do.
  if (!hasPhotos && !mayAdd) return null
  const name = hasPhotos ? 'View product photos' : 'Add product photo'
  // The index is capped for the viewer, as the list may have shrunk: index 2 with two photos left
  // shows index 1.
  return (
    <>
      <button
        type="button"
        title={name}
        className="relative grid h-14 min-w-14 shrink-0 place-content-center justify-items-center overflow-hidden rounded-control bg-raised text-xs text-muted"
        onClick={() => (hasPhotos ? setShownAt(0) : setCapturing(true))}
      >
        <span className="sr-only">{name}</span>
        <Picture address={addresses[0]} icon={camera} className={hasPhotos ? 'size-14' : 'size-6'} />
        {!hasPhotos && <span className="px-2">Tap to capture</span>}
        {addresses.length > 1 && (
          <b className="absolute right-0.5 bottom-0.5 rounded-full bg-ink px-1.5 text-bg">
            {addresses.length}
          </b>
        )}
      </button>
      {isViewing && (
        <Viewer
          addresses={addresses}
          at={Math.min(shownAt, addresses.length - 1)}
          show={setShownAt}
          onAdd={mayAdd ? () => setCapturing(true) : undefined}
        />
      )}
      {isCapturing && (
        <CameraDialog
          title={isViewing ? 'Add another photo' : 'Take Product Photo'}
          otherAction={
            <Button variant="quiet" onClick={upload}>
              Upload
            </Button>
          }
          onCaptured={photo => save(photo, 'Failed to save photo')}
          onClose={() => setCapturing(false)}
        />
      )}
    </>
  )
}

interface ViewerProps {
  addresses: readonly string[]
  at: number
  show: (at: number | null) => void
  onAdd?: () => void
}

/**
 * The index belongs to the parent, and `show(null)` closes the dialog. It counts from 0, so index
 * 1 of 3 reads 2 / 3, and the buttons are disabled at both ends to keep it in range. Without
 * `onAdd` there is no footer button.
 */
function Viewer({ addresses, at, show, onAdd }: ViewerProps) {
  const footer = onAdd && <Button onClick={onAdd}>+ Add more images</Button>
  return (
    <Dialog title="Product photos" footer={footer} onClose={() => show(null)}>
      <section aria-label="Product images" className="grid gap-3">
        <Picture address={addresses[at]} isWhole className="h-[min(48dvh,440px)] w-full rounded-control" />
        {addresses.length > 1 && (
          <div className="flex items-center justify-between tabular-nums">
            <Button variant="quiet" disabled={at === 0} onClick={() => show(at - 1)}>
              ← Prev
            </Button>
            {at + 1} / {addresses.length}
            <Button variant="quiet" disabled={at === addresses.length - 1} onClick={() => show(at + 1)}>
              Next →
            </Button>
          </div>
        )}
      </section>
    </Dialog>
  )
}
