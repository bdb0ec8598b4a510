/*
 * Shows a picture in a dialog where it is moved and zoomed behind a fixed frame, then cuts out the
 * framed part as a JPEG. The frame is described by a box in fractions of the photo, and that same
 * box places the preview and cuts the final picture, so what is seen is what is saved. The box
 * comes from useCrop, or is the whole photo when the user asks for that. Nothing can be cropped or
 * accepted until the image has loaded and its true proportions are known.
 */
import { useEffect, useState } from 'react'
import { Refusal } from '../../../../../common/refusal'
import { readDataUrl } from '../../../../foundation/readDataUrl'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { Chip } from '../../../../ui/controls/Chip'
import { Message } from '../../../../ui/form/Message'
import { useTask } from '../../../../ui/form/useTask'
import { Dialog } from '../../../../ui/layers/Dialog'
import { type CropBox, croppedSize, MAX_PHOTO_ZOOM, WHOLE_PHOTO } from './crop'
import { useCrop } from './useCrop'

interface PhotoCropStepProps {
  file: Blob
  /** What the photo shows, as it stands inside a sentence. */
  name: string
  /** Width by height. */
  ratio: number
  longestSide: number
  /** Gets the JPEG as text, to be saved with its record. */
  onUse: (photo: string) => void
  onClose: () => void
}

const percent = (fraction: number) => `${100 * fraction}%`

export function PhotoCropStep({ file, name, ratio, longestSide, onUse, onClose }: PhotoCropStepProps) {
  const [address, setAddress] = useState<string>()
  // The very element of the preview, set by its load event. It is drawn onto the canvas later, so
  // the file is not decoded a second time by hand.
  const [image, setImage] = useState<HTMLImageElement | null>(null)
  const [isWhole, setWhole] = useState(false)
  const task = useTask()
  // The 1 just keeps the calculation going until the photo has loaded.
  const imageRatio = image ? image.naturalWidth / image.naturalHeight : 1
  const crop = useCrop({ image: imageRatio, frame: ratio })
  // For the whole photo the frame takes the photo's own proportions, so nothing is cut off and no
  // empty bars appear.
  const [box, frameRatio] = isWhole ? [WHOLE_PHOTO, imageRatio] : [crop.box, ratio]
  // Moving, zooming and switching wait for this, so the box does not change under a running
  // compression.
  const isIdle = image !== null && !task.isBusy

  // An object URL keeps its file in memory until it is revoked, so the old one is given back when
  // the file changes or the dialog goes.
  useEffect(() => {
    const made = URL.createObjectURL(file)
    setAddress(made)
    return () => URL.revokeObjectURL(made)
  }, [file])

  // Either way the crop starts again from the centre at zoom 1, which is also why "Center crop"
  // can call this with false when nothing else changes.
  function show(whole: boolean) {
    setWhole(whole)
    crop.reset()
  }
  // Compressing, reading and handing over run as one task. The dialog closes just when that task
  // reports success, so after a failure the framing is still there for another try.
  async function accept() {
    if (!image) return
    const work = async () => onUse(await readDataUrl(await compressCroppedPhoto(image, box, longestSide)))
    if (await task.run(work, 'Could not prepare this photo.')) onClose()
  }

  const footer = (
    <>
      <Button variant="ghost" disabled={task.isBusy} onClick={onClose}>
        Cancel crop
      </Button>
      <Button disabled={!image} busy={task.isBusy} onClick={accept}>
        Use photo
      </Button>
    </>
  )
  // The picture is enlarged and shifted until the box fills the frame. For a 4:3 photo in a square
  // frame the box is 0.75 wide and starts at 0.125, so the image is 133.3% wide and its left edge
  // lies at -16.7%. The frame's width is limited through its ratio, so that its height stays
  // within 44% of the screen.
  return (
    <Dialog
      title={`Crop ${name}`}
      closeName="Close crop editor"
      keepOpen
      busy={task.isBusy}
      footer={footer}
      onClose={onClose}
    >
      <p className="-mt-2.5 text-sm text-muted">
        Drag to frame the photo. Pinch with two or three fingers to zoom.
      </p>
      <Message isFault>{task.fault}</Message>
      <div
        role="application"
        aria-label="Crop preview"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move the photo in it
        tabIndex={0}
        className={classes(
          'relative mx-auto shrink-0 overflow-clip rounded-control bg-raised select-none',
          !isWhole && 'cursor-move touch-none',
        )}
        style={{ aspectRatio: frameRatio, width: `min(100%, ${44 * frameRatio}dvh)` }}
        {...(isIdle && !isWhole && crop.handlers)}
      >
        <img
          src={address}
          alt=""
          draggable={false}
          className={classes('absolute max-w-none', !image && 'invisible')}
          style={{
            width: percent(1 / box.width),
            height: percent(1 / box.height),
            left: percent(-box.x / box.width),
            top: percent(-box.y / box.height),
          }}
          onLoad={event => setImage(event.currentTarget)}
          onError={() => task.setFault('Could not open this photo. Try a JPEG or PNG image.')}
        />
        <i hidden={isWhole} className="absolute inset-x-1/3 inset-y-0 border-x border-muted/70" />
        <i hidden={isWhole} className="absolute inset-x-0 inset-y-1/3 border-y border-muted/70" />
      </div>
      <div className="flex items-center gap-3 text-sm">
        <label className="flex flex-1 items-center gap-3">
          Zoom
          <input
            type="range"
            className="h-control min-w-0 flex-1 accent-accent"
            min={1}
            max={MAX_PHOTO_ZOOM}
            step="any"
            disabled={!isIdle || isWhole}
            value={crop.zoom}
            onChange={event => crop.setZoom(event.target.valueAsNumber)}
          />
        </label>
        <span className="w-10 text-right tabular-nums">{Math.round(crop.zoom * 100)}%</span>
      </div>
      <div className="flex justify-center gap-2">
        <Button variant="quiet" size="sm" disabled={!isIdle} onClick={() => show(false)}>
          Center crop
        </Button>
        <Chip on={isWhole} disabled={!isIdle} onClick={() => show(!isWhole)}>
          Full photo
        </Chip>
      </div>
    </Dialog>
  )
}

/**
 * Cuts the box out at the photo's natural size, not at the size of the preview. A 4000 by 3000
 * photo with the centred square box is read from x = 500 as 3000 by 3000, and drawn as 1000 by
 * 1000 when that is the longest side.
 */
async function compressCroppedPhoto(
  image: HTMLImageElement,
  box: CropBox,
  longestSide: number,
): Promise<Blob> {
  const { naturalWidth: width, naturalHeight: height } = image
  const size = croppedSize({ width, height }, box, longestSide)
  const canvas = Object.assign(document.createElement('canvas'), size)
  const pen = canvas.getContext('2d')
  if (!pen) throw new Refusal('Could not prepare this photo.')
  // A JPEG would show black where the photo is transparent.
  pen.fillStyle = 'white'
  pen.fillRect(0, 0, size.width, size.height)
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(
    image,
    box.x * width,
    box.y * height,
    box.width * width,
    box.height * height,
    0,
    0,
    size.width,
    size.height,
  )
  // toBlob answers null when it cannot encode, and the check below treats an empty result the same
  // way.
  const jpeg = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', 0.87))
  if (!jpeg?.size) throw new Refusal('Could not compress this photo.')
  return jpeg
}
