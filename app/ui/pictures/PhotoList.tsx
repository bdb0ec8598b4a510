/*
 * Keeps the photos of a form in a list that its owner holds: value comes in, and each addition or
 * removal hands a whole new list to onChange. Picked files and camera captures go through the same
 * add, which queues them as batches, checks and shrinks each, and joins it to the newest list. The
 * fault of a batch stands under the buttons, or is handed to the camera dialog while that is open.
 */
import { useEffect, useRef, useState } from 'react'
import type { UploadKind } from '../../../common/pictures/pictureKinds'
import { Refusal } from '../../../common/refusal'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { pickFiles } from '../../foundation/pickFiles'
import { pictureAddress } from '../../foundation/pictures/pictureAddress'
import { embedPicture, type ShrinkOptions } from '../../foundation/pictures/shrinkPicture'
import { Button } from '../controls/Button'
import { Icon } from '../controls/Icon'
import { camera, image } from '../controls/icons'
import { CameraDialog, type CameraDialogProps } from './CameraDialog'
import { Thumbnails } from './Thumbnails'

interface PhotoListProps {
  label: string
  kind: UploadKind
  /** As the record keeps them. New photos are embedded: the form saves the list as it is, and the push uploads them. */
  value: readonly string[]
  onChange: (photos: string[]) => void
  /** Photos are being prepared; a form that is saved now would lack them. */
  onBusy?: (isBusy: boolean) => void
  most?: number
  /** Of a file as it is chosen. */
  mostMegabytes?: number
  shrink?: ShrinkOptions
  addName?: string
  removeName?: string
  /** Offers the camera too. */
  camera?: Pick<CameraDialogProps, 'title' | 'ratio' | 'longestSide'>
}

/** The photos of a form: chosen or taken, shrunk, shown and removed, all without a network. */
export function PhotoList(props: PhotoListProps) {
  const { label, kind, value, onChange, most = Infinity, addName = 'Add photos' } = props
  const { add, isBusy, fault } = useAdding(props)
  const [isCameraOpen, setCameraOpen] = useState(false)
  const addresses = value.map(photo => pictureAddress(kind, photo))
  // Goes by place and not by value, so that of two equal photos only the pressed one leaves.
  const removeAt = (index: number) => onChange(value.filter((_, at) => at !== index))
  const isFull = value.length >= most

  return (
    <fieldset className="grid min-w-0 gap-2">
      <legend className="mb-1.5 text-sm text-muted">{label}</legend>
      <Thumbnails
        addresses={addresses}
        name="Photo"
        removeName={props.removeName ?? 'Remove photo'}
        onRemoveAt={removeAt}
      />
      <div className="flex flex-wrap gap-2">
        <Button
          variant="quiet"
          busy={isBusy}
          disabled={isFull}
          onClick={async () => add(await pickFiles({ accept: 'image/*', multiple: most > 1 }))}
        >
          {!isBusy && <Icon of={image} />}
          {isBusy ? 'Compressing...' : addName}
        </Button>
        {props.camera && (
          <Button variant="quiet" disabled={isFull} onClick={() => setCameraOpen(true)}>
            <Icon of={camera} />
            Take photo
          </Button>
        )}
      </div>
      {fault && !isCameraOpen && (
        <p role="alert" className="text-sm text-bad">
          {fault}
        </p>
      )}
      {isCameraOpen && (
        <CameraDialog
          {...props.camera}
          previews={addresses}
          fault={fault}
          onCaptured={photo => add([photo])}
          onDeleteAt={removeAt}
          onClose={() => setCameraOpen(false)}
        />
      )}
    </fieldset>
  )
}

/** Choices join one after the other, each to the list as it is by then: two quick photos lose neither. */
function useAdding(props: PhotoListProps) {
  const [isBusy, setBusy] = useState(false)
  const [fault, setFault] = useState<string | null>(null)
  // Lets a batch that ends after later renders still find the newest props. The effect below has
  // no dependency list, so it refills this after each render; null stays only once the component
  // is gone.
  const latest = useRef<PhotoListProps | null>(props)
  const queue = useRef(Promise.resolve())
  useEffect(() => {
    latest.current = props
    return () => {
      latest.current = null
    }
  })

  // Both checks run before any photo is prepared, so one bad file refuses its batch and leaves the
  // list as it was.
  async function join(files: File[]) {
    const { most = Infinity, mostMegabytes = 10, shrink } = props
    if (files.some(file => !file.type.startsWith('image/')))
      throw new Refusal('Please select only image files')
    if (files.some(file => file.size > mostMegabytes * 1024 * 1024))
      throw new Refusal(`Image size must be less than ${mostMegabytes}MB`)
    const photos: string[] = []
    // More than the limit could never fit, so the rest is not even shrunk.
    for (const file of files.slice(0, most)) photos.push(await embedPicture(file, shrink))
    // A form that has closed meanwhile gets none.
    if (!latest.current) return
    const before = latest.current.value
    // With a limit of 2, one photo in the list and two new ones, slice(0, 1) lets one in. Math.max
    // matters for a list already over its limit: slice would count a negative number from the end
    // and let photos through.
    const value = [...before, ...photos.slice(0, Math.max(0, most - before.length))]
    // The next batch may start before React has rendered the new value. Without this line it would
    // build on the old list and drop these photos.
    latest.current = { ...latest.current, value }
    latest.current.onChange(value)
    // Stands after onChange, so the photos that did fit are kept. It counts files, because photos
    // was already cut to the limit.
    if (before.length + files.length > most)
      throw new Refusal(`There is room for ${most} photo(s). The others were left out.`)
  }

  function tellBusy(isBusy: boolean) {
    setBusy(isBusy)
    props.onBusy?.(isBusy)
  }

  function add(files: File[]) {
    if (files.length === 0) return
    setFault(null)
    tellBusy(true)
    // The catch turns a failure into a message, so the queue never rejects and the next batch
    // still runs. Only the batch that is still last in the queue ends the busy state.
    const turn: Promise<void> = queue.current
      .then(() => join(files))
      .catch(error =>
        setFault(
          error instanceof Refusal ? error.message : `Failed to process photos: ${errorMessage(error)}`,
        ),
      )
      .then(() => void (queue.current === turn && tellBusy(false)))
    queue.current = turn
  }

  return { add, isBusy, fault }
}
