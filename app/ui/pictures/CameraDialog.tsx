import { type ReactNode, useState } from 'react'
import { Button } from '../controls/Button'
import { Icon } from '../controls/Icon'
import { camera as cameraIcon } from '../controls/icons'
import { Dialog } from '../layers/Dialog'
import { CameraPicture } from './CameraPicture'
import { Thumbnails } from './Thumbnails'
import { capturePhoto, useCamera } from './useCamera'

export interface CameraDialogProps {
  title?: string
  /** The dialog stays open for more; who needs only one photo closes it here. */
  onCaptured: (photo: File) => void
  onClose: () => void
  /** The addresses of the photos taken so far. */
  previews?: readonly string[]
  onDeleteAt?: (index: number) => void
  /** Width by height. */
  ratio?: number
  longestSide?: number
  /** Why the last photo was not taken over. */
  fault?: string | null
  /** In place of "Done". */
  otherAction?: ReactNode
}

/** Takes photos with the rear camera. What the frame shows is what the photo holds. */
export function CameraDialog(props: CameraDialogProps) {
  const { title = 'Capture Product Photo', previews = [], ratio = 1, longestSide = 1280, onClose } = props
  const side = { ideal: longestSide }
  const camera = useCamera([{ video: { facingMode: 'environment', width: side, height: side } }])
  const [failure, setFailure] = useState<string | null>(null)
  const fault = camera.error ?? failure ?? props.fault

  async function capture() {
    setFailure(null)
    try {
      const photo = await capturePhoto(camera.video, { ratio, longestSide })
      if (photo) props.onCaptured(new File([photo], `photo_${Date.now()}.jpg`, { type: photo.type }))
    } catch (error) {
      setFailure((error instanceof Error && error.message) || 'Capture failed.')
    }
  }

  const footer = (
    <>
      {props.otherAction ?? (
        <Button variant="quiet" onClick={onClose}>
          Done
        </Button>
      )}
      <Button autoFocus onClick={capture}>
        <Icon of={cameraIcon} />
        Capture
      </Button>
    </>
  )
  return (
    <Dialog title={title} onClose={onClose} footer={footer}>
      <CameraPicture
        camera={camera}
        className="mx-auto rounded-card"
        style={{ aspectRatio: ratio, width: `min(100%, ${48 * ratio}dvh)` }}
      />
      <p
        role={fault ? 'alert' : undefined}
        className={`text-center text-sm ${fault ? 'text-bad' : 'text-muted'}`}
      >
        {fault ?? 'Tap “Capture” to take a photo.'}
      </p>
      {previews.length > 0 && (
        <section className="grid gap-1">
          <h3 className="text-sm text-muted">Captured Photos</h3>
          <Thumbnails
            addresses={previews}
            name="Captured"
            removeName="Delete photo"
            onRemoveAt={props.onDeleteAt}
          />
        </section>
      )}
    </Dialog>
  )
}
