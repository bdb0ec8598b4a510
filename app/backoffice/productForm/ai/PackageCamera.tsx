/*
 * Shows a start button while the camera is off, and a live picture with stop and capture buttons
 * while it is on. The parent owns the on/off state and receives each capture as a `File`.
 * `RunningCamera` is mounted only while `isOn` holds, so its camera hook lives no longer than
 * that. If the camera fails, the picture gives way to a message with a retry button.
 */
import { useState } from 'react'
import { buildCameraConstraints } from '../../../foundation/camera'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { camera as cameraIcon, play, refresh } from '../../../ui/controls/icons'
import { CameraPicture } from '../../../ui/pictures/CameraPicture'
import { capturePhoto, useCamera } from '../../../ui/pictures/useCamera'

/** Upright, as packages stand. */
const RATIO = 9 / 16
/**
 * Shared by the live picture and the empty frame, so that the height stays the same when one takes
 * the place of the other.
 */
const FRAME = 'h-[min(18rem,34dvh)] rounded-card'
const EMPTY_FRAME = `${FRAME} flex flex-col items-center justify-center gap-3 bg-raised p-4 text-center text-sm`

interface PackageCameraProps {
  isOn: boolean
  onSwitch: (isOn: boolean) => void
  /** Of the photos held. */
  count: number
  onCaptured: (photo: File) => void
}

export function PackageCamera(props: PackageCameraProps) {
  // Counted out here because this component outlives the running one. A higher count changes the
  // `key`, so React drops the failed `RunningCamera` and mounts a new one, whose hook starts from
  // the beginning.
  const [tries, setTries] = useState(0)
  if (props.isOn) return <RunningCamera key={tries} {...props} onRetry={() => setTries(tries + 1)} />
  return (
    <div className={EMPTY_FRAME}>
      <Button variant="quiet" onClick={() => props.onSwitch(true)}>
        <Icon of={play} />
        Start Camera
      </Button>
    </div>
  )
}

function RunningCamera({
  count,
  onCaptured,
  onSwitch,
  onRetry,
}: PackageCameraProps & { onRetry: () => void }) {
  // A bare `facingMode` is a preference and not a demand, so the second entry can also be met by a
  // device without a rear camera.
  const camera = useCamera([buildCameraConstraints(), { video: { facingMode: 'environment' } }])

  async function capture() {
    // Uses the same `RATIO` as the preview. `Infinity` puts no upper limit on the longest side.
    const photo = await capturePhoto(camera.video, { ratio: RATIO, longestSide: Infinity })
    // A capture that yields no picture adds nothing to the photos held.
    if (photo) onCaptured(new File([photo], `photo-${Date.now()}.jpg`, { type: photo.type }))
  }

  if (camera.error)
    return (
      <div className={EMPTY_FRAME}>
        <p role="alert">Unable to access camera. Please check permissions or use file upload instead.</p>
        <Button variant="quiet" onClick={onRetry}>
          <Icon of={refresh} />
          Retry
        </Button>
      </div>
    )
  return (
    <div className="grid gap-2">
      <div className="flex justify-center rounded-card bg-raised">
        <CameraPicture camera={camera} className={FRAME} style={{ aspectRatio: RATIO }} />
      </div>
      <div className="grid grid-cols-2 gap-2">
        <Button variant="quiet" onClick={() => onSwitch(false)}>
          Stop Camera
        </Button>
        <Button variant={count > 0 ? 'accent-soft' : 'primary'} disabled={!camera.stream} onClick={capture}>
          <Icon of={cameraIcon} />
          Capture ({count})
        </Button>
      </div>
    </div>
  )
}
