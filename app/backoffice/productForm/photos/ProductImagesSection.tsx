/*
 * Shows the pictures of a product in two groups: addresses already kept in the form, and files
 * newly added that still wait for upload. Both groups read and write the form store, so they stay
 * in step without passing anything to each other. New files come from the camera or the gallery
 * through addNewImages, whose answer becomes the message on screen. Removing a background moves a
 * picture from the second group to the first, because the result is an address and no longer a
 * file.
 */
import { useState } from 'react'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { showToast } from '../../../foundation/events'
import { pickFiles } from '../../../foundation/pickFiles'
import { pictureAddress } from '../../../foundation/pictures/pictureAddress'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { camera, image, sparkles } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { CameraDialog } from '../../../ui/pictures/CameraDialog'
import { Thumbnails } from '../../../ui/pictures/Thumbnails'
import { useProductForm, useProductFormStore } from '../state/store'
import { addNewImages, removeBackgroundFromFirst } from './newPhotos'
import { usePreviews } from './usePreviews'

/**
 * Limits the thumbnails, not the stored list: with 15 kept images the legend still says 15, and
 * the three behind the twelfth move up as earlier ones are removed.
 */
const MOST_SHOWN = 12

export function ProductImagesSection() {
  // The entry serves as the key, so a new entry mounts the new-image part afresh and drops its
  // message and busy state.
  const { imagesMode, entry } = useProductForm('imagesMode', 'entry')
  return (
    <>
      <KeptImages />
      {imagesMode && <NewImages key={entry} />}
    </>
  )
}

/**
 * The slice starts at the front, so the index of a thumbnail is also its index in the full list,
 * and toSpliced can use it unchanged.
 */
function KeptImages() {
  const form = useProductFormStore()
  const { isEdit, existingImageUrls: kept } = useProductForm('isEdit', 'existingImageUrls')
  if (kept.length === 0) return null
  return (
    <fieldset className="col-span-full min-w-0">
      <legend className="ui-field__label mb-1">
        {isEdit ? 'Existing Product Images' : 'Product Images'} ({kept.length}{' '}
        {kept.length === 1 ? 'image' : 'images'})
      </legend>
      <Thumbnails
        addresses={kept.slice(0, MOST_SHOWN).map(photo => pictureAddress('product', photo))}
        name="Product"
        removeName="Remove image"
        onRemoveAt={index => form.setState({ existingImageUrls: kept.toSpliced(index, 1) })}
      />
    </fieldset>
  )
}

function NewImages() {
  const form = useProductFormStore()
  const { newFiles, imageCaptureOpen } = useProductForm('newFiles', 'imageCaptureOpen')
  const previews = usePreviews(newFiles)
  const [fault, setFault] = useState<string | null>(null)
  const [isProcessing, setProcessing] = useState(false)
  // The answer replaces the earlier message, and null clears it. With 4 images held and 3 good
  // ones picked, 5 stay and the message says that there is room for 5.
  const add = async (files: File[]) => setFault(await addNewImages(form, files))

  // A message such as the one about missing room may no longer hold once a picture is gone, so it
  // is cleared first.
  function removeAt(index: number) {
    setFault(null)
    form.setState({ newFiles: newFiles.toSpliced(index, 1) })
  }

  // Errors end in a toast and are not thrown on, so the busy state is reset after a failure too.
  async function removeBackground() {
    setProcessing(true)
    try {
      // False means there was no file to send, or it was removed while the work ran. Neither gets
      // a toast.
      if (await removeBackgroundFromFirst(form))
        showToast('Background removed — image ready for shop', { type: 'success' })
    } catch (error) {
      showToast(errorMessage(error) || 'Failed to process image', { type: 'error' })
    }
    setProcessing(false)
  }

  // The message has one place at a time: in the camera dialog while that is open, otherwise under
  // the buttons. Previews follow the order of newFiles, which lets removeAt serve both thumbnail
  // lists.
  return (
    <fieldset className="col-span-full grid min-w-0 gap-2">
      <legend className="ui-field__label mb-1.5">
        Add New Images <span className="font-normal">(Max 5 images • 5MB each)</span>
      </legend>
      <div className="flex flex-wrap gap-2">
        <Button variant="quiet" onClick={() => form.setState({ imageCaptureOpen: true })}>
          <Icon of={camera} />
          Camera
        </Button>
        <Button
          variant="quiet"
          onClick={async () => add(await pickFiles({ accept: 'image/*', multiple: true }))}
        >
          <Icon of={image} />
          Gallery
        </Button>
        {newFiles.length > 0 && (
          <Button
            variant="quiet"
            title="Remove background with AI and optimize for shop front display"
            busy={isProcessing}
            onClick={removeBackground}
          >
            {!isProcessing && <Icon of={sparkles} />}
            {isProcessing ? 'Processing…' : 'Remove background'}
          </Button>
        )}
      </div>
      {!imageCaptureOpen && <Message isFault>{fault}</Message>}
      {previews.length > 0 && (
        <div>
          <p className="text-sm text-muted">New Images (will upload when online)</p>
          <Thumbnails addresses={previews} name="New" removeName="Remove image" onRemoveAt={removeAt} />
        </div>
      )}
      {imageCaptureOpen && (
        <CameraDialog
          previews={previews}
          fault={fault}
          onCaptured={photo => add([photo])}
          onDeleteAt={removeAt}
          onClose={() => form.setState({ imageCaptureOpen: false })}
        />
      )}
    </fieldset>
  )
}
