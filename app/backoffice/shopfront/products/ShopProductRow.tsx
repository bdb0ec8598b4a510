/*
 * Draws one product of the shop tab with its photos, its visibility and the actions on them.
 * Photos come in by camera, by upload or through background removal, and writes run inside one of
 * two tasks that hold the busy state and the fault shown in the row. The row keeps no copy of the
 * product: after a write it shows whatever product its parent passes in next. Sharing is left to
 * the parent through `onShare`.
 */
import { useState } from 'react'
import { Refusal } from '../../../../common/refusal'
import { usePermissions } from '../../../auth/permissions'
import { processProductImageForShop } from '../../../data/ai/aiPhotos'
import type { Product } from '../../../data/products/product'
import { storedPhotosOf } from '../../../data/products/productImageUrls'
import {
  addShopProductPhotos,
  appendProductPhotos,
  removeShopProductPhoto,
  setProductShopVisibility,
} from '../../../data/products/shopProductWrites'
import { showToast } from '../../../foundation/events'
import { pickFiles } from '../../../foundation/pickFiles'
import { pictureAddress } from '../../../foundation/pictures/pictureAddress'
import { Button } from '../../../ui/controls/Button'
import { State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { CameraDialog } from '../../../ui/pictures/CameraDialog'
import { ImageViewerModal } from '../../../ui/pictures/ImageViewerModal'
import { Thumbnails } from '../../../ui/pictures/Thumbnails'

const tell = (message: string) =>
  showToast(message, { type: 'success', duration: 2500, topic: 'shop-product' })

export function ShopProductRow({ product, onShare }: { product: Product; onShare: () => void }) {
  // Without this right the row is for reading: the remove action on photos and the buttons for
  // showing, adding and sharing are not drawn.
  const mayEdit = usePermissions().hasPermission('products', 'edit')
  const [isCameraOpen, setCameraOpen] = useState(false)
  const [viewed, setViewed] = useState<{ images: string[]; currentIndex: number } | null>(null)
  // Photos and visibility have separate tasks, so a running upload disables the photo buttons but
  // not Show and Hide. If both hold a fault, the row shows the one from the switch.
  const photoTask = useTask()
  const switchTask = useTask()
  const name = product.product_name ?? ''
  // The flag is compared strictly with the three forms that mean shown. A plain truth test would
  // not do, as a text such as "f" is truthy too; null, 0 and a missing flag count as hidden.
  const isShown = [true, 't', 1].some(mark => mark === product.shopfront_published)
  const photos = storedPhotosOf(product)
  // `images` keeps the order of `photos`, one address for each, so a place in the thumbnails is
  // also the place in `photos` that `removePhoto` needs.
  const images = photos.map(photo => pictureAddress('product', photo))

  const toggle = () =>
    switchTask.run(async () => {
      // `isShown` is the value from the render in which the button was pressed, so the write and
      // the message below agree even if the product changes meanwhile.
      await setProductShopVisibility(product, !isShown)
      tell(isShown ? 'Product hidden from shopfront' : 'Product published to shopfront')
    })

  function addPhotos(files: File[]) {
    // Both camera and upload end here. With no file chosen the camera dialog stays open, so the
    // user can still take a picture.
    if (files.length === 0) return
    // The dialog closes before the saving starts, because progress and faults are shown in the
    // row.
    setCameraOpen(false)
    void photoTask.run(async () => {
      const added = await addShopProductPhotos(product, files)
      // A count of 0 comes back without an error, so it is turned into a refusal here; otherwise
      // the row would report "Photo added" with nothing saved.
      if (added === 0) throw new Refusal('Failed to save photo')
      tell(added > 1 ? `${added} photos added` : 'Photo added')
    })
  }

  async function addWithoutBackground() {
    // The background is taken off a newly picked file, not off a photo the product already has.
    // Picking happens outside the task, so the buttons are not busy while the chooser is open, and
    // leaving without a file shows no fault.
    const [file] = await pickFiles({ accept: 'image/*' })
    if (!file) return
    await photoTask.run(async () => {
      // Processing comes first: if it fails, nothing has been written to the product.
      await appendProductPhotos(product, [await processProductImageForShop(file)])
      tell('Photo added (background removed for shop)')
    }, 'Failed to process image')
  }

  // The success message waits for the removal, and the chain is returned so that the task stays
  // busy until then and catches a failure.
  const removePhoto = (place: number) =>
    photoTask.run(() =>
      removeShopProductPhoto(product, photos[place] ?? '').then(() => tell('Image removed')),
    )

  // The viewer gets the list of images as it was when opened, so its index keeps pointing at the
  // pressed photo even if the product's photos change behind it.
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2 border-t border-line py-3">
      <div className="max-w-full">
        {photos.length === 0 && (
          <span className="grid size-18 place-items-center rounded-control bg-raised text-xs text-muted">
            No photo
          </span>
        )}
        <Thumbnails
          addresses={images}
          name={name}
          removeName="Remove image"
          onOpenAt={currentIndex => setViewed({ images, currentIndex })}
          onRemoveAt={mayEdit ? removePhoto : undefined}
        />
      </div>
      <div className="grid min-w-36 flex-1 justify-items-start gap-0.5 [overflow-wrap:anywhere]">
        <b className="font-semibold">{name}</b>
        <span className="text-sm text-muted">
          {[product.variant_name, product.item_code && `Code ${product.item_code}`]
            .filter(Boolean)
            .join(' · ')}
        </span>
        <State tone={isShown ? 'good' : undefined}>
          {isShown ? 'Shown on the shop' : 'Hidden from the shop'}
        </State>
      </div>
      {mayEdit && (
        <Button
          variant={isShown ? 'quiet' : 'accent-soft'}
          className="w-18 sm:order-1"
          aria-label={isShown ? `Hide ${name} from the shop` : `Show ${name} on the shop`}
          aria-pressed={isShown}
          onClick={toggle}
        >
          {isShown ? 'Hide' : 'Show'}
        </Button>
      )}
      {mayEdit && (
        <div className="flex flex-wrap items-center gap-1">
          <Button
            variant="ghost"
            size="sm"
            title={`Add a photo of ${name}`}
            disabled={photoTask.isBusy}
            onClick={() => setCameraOpen(true)}
          >
            {photoTask.isBusy ? 'Working…' : 'Add photo'}
          </Button>
          <Button
            variant="ghost"
            size="sm"
            title={`Remove the photo background for ${name}`}
            disabled={photoTask.isBusy}
            onClick={addWithoutBackground}
          >
            {photoTask.isBusy ? 'Working…' : 'Remove background'}
          </Button>
          <Button variant="ghost" size="sm" title={`Share ${name} to social media`} onClick={onShare}>
            {product.meta_catalog_published ? 'Shared' : 'Share'}
          </Button>
        </div>
      )}
      <div className="order-2 w-full empty:hidden">
        <Message isFault>{switchTask.fault || photoTask.fault}</Message>
      </div>
      {viewed && <ImageViewerModal name="Product" imageModal={viewed} setImageModal={setViewed} />}
      {isCameraOpen && (
        <CameraDialog
          title="Take Product Photo"
          ratio={9 / 16}
          onCaptured={photo => addPhotos([photo])}
          onClose={() => setCameraOpen(false)}
          otherAction={
            <Button
              variant="quiet"
              onClick={() =>
                pickFiles({ accept: 'image/jpeg,image/jpg,image/png,image/webp', multiple: true }).then(
                  addPhotos,
                )
              }
            >
              Upload
            </Button>
          }
        />
      )}
    </div>
  )
}
