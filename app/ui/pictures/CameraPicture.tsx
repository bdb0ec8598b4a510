import type { CSSProperties } from 'react'
import { classes } from '../classes'
import type { CameraView } from './useCamera'

interface CameraPictureProps {
  camera: CameraView
  /** What it is needed for is not ready yet. */
  isStarting?: boolean
  className?: string
  style?: CSSProperties
}

/** The live picture. It has its size before the camera runs, so that nothing jumps. */
export function CameraPicture({ camera, isStarting, className, style }: CameraPictureProps) {
  return (
    <div className={classes('relative overflow-hidden bg-raised', className)} style={style}>
      <video ref={camera.show} muted playsInline className="absolute size-full object-cover" />
      {!camera.error && (isStarting || !camera.stream) && (
        <p role="status" className="absolute inset-0 grid place-items-center bg-raised text-sm text-muted">
          Starting camera...
        </p>
      )}
    </div>
  )
}
