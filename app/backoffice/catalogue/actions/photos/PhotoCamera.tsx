/*
 * Takes one photo from the camera or a file and stores it with the product. Both ways end in
 * `save`, which runs `addPhotos` as a task and closes the dialog only on success. `choosePhotos`
 * and `addPhotos` are exported so that the photo viewer can add several files by the same route.
 */
import { Refusal } from '../../../../../common/refusal'
import type { Product } from '../../../../data/products/product'
import { saveProductPhoto } from '../../../../data/products/productListWrites'
import { errorMessage } from '../../../../foundation/errors/errorMessage'
import { pickFiles } from '../../../../foundation/pickFiles'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { upload } from '../../../../ui/controls/icons'
import { useTask } from '../../../../ui/form/useTask'
import { CameraDialog } from '../../../../ui/pictures/CameraDialog'

export const choosePhotos = ({ multiple }: { multiple: boolean }) =>
  pickFiles({ accept: 'image/jpeg,image/jpg,image/png,image/webp', multiple })

/** One after the other, so that the last becomes the main photo. Those before a bad one stay. */
export async function addPhotos(product: Product, files: readonly File[], failure: string): Promise<void> {
  try {
    for (const file of files) await saveProductPhoto(product, file)
  } catch (error) {
    // The caller's words go in front of the cause, so the message tells whether a capture or an
    // upload failed.
    throw new Refusal(`${failure}: ${errorMessage(error) || 'Unknown error'}`)
  }
}

interface PhotoCameraProps {
  title: string
  product: Product
  onSaved?: () => void
  onClose: () => void
}

/** One photo, taken or chosen. The dialog closes once it is stored with the product. */
export function PhotoCamera({ title, product, onSaved, onClose }: PhotoCameraProps) {
  const task = useTask()

  async function save(files: File[], failure: string) {
    // An empty list means that nothing was chosen, so the dialog simply stays. It also stays after
    // a failure, with the fault shown. `task.run` gets no failure text, as `addPhotos` has already
    // put it into the error.
    if (files.length === 0 || !(await task.run(() => addPhotos(product, files, failure)))) return
    // Called before closing, so the parent can react to the new photo while this dialog is still
    // mounted.
    onSaved?.()
    onClose()
  }

  return (
    <CameraDialog
      {...{ title, onClose }}
      fault={task.fault || null}
      onCaptured={photo => save([photo], 'Failed to save photo')}
      otherAction={
        <Button
          variant="quiet"
          busy={task.isBusy}
          onClick={async () => save(await choosePhotos({ multiple: false }), 'Failed to upload image')}
        >
          {!task.isBusy && <Icon of={upload} />}
          Upload
        </Button>
      }
    />
  )
}
