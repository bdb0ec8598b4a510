/*
 * Lets the user pick, replace, preview and remove the picture of an image element. A chosen file
 * goes to `storePicture`, which turns it into a patch holding either a server address or an
 * embedded copy, and the patch is then passed to `change`. The upload runs inside `useTask`, which
 * supplies the busy state and the fault shown below the buttons. As the upload is asynchronous,
 * the patch goes through a ref to the newest `change` and not through the one captured at the
 * click.
 */
import { useEffect, useRef } from 'react'
import type { BarcodeTemplateElement } from '../../../../../common/labels/template'
import { Refusal } from '../../../../../common/refusal'
import { pickFiles } from '../../../../foundation/pickFiles'
import { uploadPicture } from '../../../../foundation/pictures/uploadPicture'
import { readDataUrl } from '../../../../foundation/readDataUrl'
import { Button } from '../../../../ui/controls/Button'
import { useTask } from '../../../../ui/form/useTask'
import { downscaleImageToPng, getElementImageSource } from '../../engine/paint/pictures'
import { Alert, fieldsOf, Group, Hint, optionsOf } from '../fields'
import type { Inspected } from './inspected'

/**
 * 10 × 1024 × 1024 is 10,485,760 bytes. A file of exactly that size still passes, since the test
 * is "greater than".
 */
const MOST_BYTES = 10 * 1024 * 1024
const FITS = optionsOf({ contain: 'Contain (keep ratio)', cover: 'Cover (fill box)', fill: 'Stretch to box' })

/** On the server where it can be reached; otherwise a small copy inside the template. */
async function storePicture(file: File): Promise<Partial<BarcodeTemplateElement>> {
  // Stands before the `try` on purpose of order: thrown inside, it would be caught below and the
  // oversized file embedded in the template instead.
  if (file.size > MOST_BYTES) throw new Refusal('Image too large. Maximum size is 10 MB.')
  try {
    // Both results set both fields, one filled and one empty, so a new picture never leaves the
    // earlier source of the other kind behind.
    return { image_url: (await uploadPicture('label', file)).url, image_data: '' }
  } catch (error) {
    // Any failed upload arrives here, not just an unreachable server. The message of that failure
    // goes along to the reading step, with a general text when there is none.
    const picture = await readDataUrl(file, (error instanceof Error && error.message) || 'Upload failed.')
    // A failed downscale becomes an empty string, so that it and an empty result end in the same
    // refusal on the next line.
    const image_data = await downscaleImageToPng(picture).catch(() => '')
    if (!image_data) throw new Refusal('Could not load image.')
    return { image_data, image_url: '' }
  }
}

export function ImageSection({ element, change }: Inspected) {
  const upload = useTask()
  const source = getElementImageSource(element)
  // The box around a child may have changed by the time the picture arrives.
  const latestChange = useRef(change)
  // Without a dependency list the effect runs after every render, which keeps the ref at the
  // newest callback.
  useEffect(() => {
    latestChange.current = change
  })

  // Closing the picker without a file ends here before the task starts, so the button does not
  // turn busy while the user is still choosing.
  async function choose() {
    const [file] = await pickFiles({ accept: 'image/png,image/jpeg,image/webp,image/gif' })
    if (!file) return
    await upload.run(async () => {
      const fields = await storePicture(file)
      // `.current` is read after the wait. Reading it before would bring back the stale callback
      // that the ref is there to avoid.
      latestChange.current(fields)
    }, 'Upload failed.')
  }

  return (
    <Group title="Image">
      <Hint>
        Upload a logo or picture (saved on server, shared with all branch users). Printed when{' '}
        <b>Send as → 4. ZPL Image</b> is selected.
      </Hint>
      {source && (
        <img
          src={source}
          alt="Preview"
          className="label-paper col-span-full h-24 w-full rounded-control object-contain p-2"
        />
      )}
      <Button
        variant="quiet"
        className={source ? 'px-0' : 'col-span-full'}
        busy={upload.isBusy}
        onClick={choose}
      >
        {upload.isBusy ? 'Uploading…' : source ? 'Replace image' : 'Upload image'}
      </Button>
      {source && (
        <Button variant="ghost" className="px-0" onClick={() => change({ image_data: '', image_url: '' })}>
          Remove image
        </Button>
      )}
      {upload.fault && <Alert>{upload.fault}</Alert>}
      {fieldsOf(element, change).choice('Fit', 'image_fit', FITS)}
    </Group>
  )
}
