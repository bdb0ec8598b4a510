import { type RefCallback, useEffect, useState } from 'react'

const REAR: MediaStreamConstraints = { video: { facingMode: 'environment' } }
const NO_CAMERA = 'Unable to access camera. Please check permissions and try again.'

export interface CameraView {
  /** For a `<video muted playsInline>`, which then shows the camera. */
  show: RefCallback<HTMLVideoElement>
  video: HTMLVideoElement | null
  /** Null while the camera starts, and when it cannot. */
  stream: MediaStream | null
  error: string | null
}

/**
 * Runs the first of the wished cameras that opens, for as long as the component stands. It is off while the window is
 * hidden, and also when it only opens after its dialog has closed.
 */
export function useCamera(wishes: readonly MediaStreamConstraints[] = [REAR]): CameraView {
  const [video, show] = useState<HTMLVideoElement | null>(null)
  const [{ stream, error }, setState] = useState<Pick<CameraView, 'stream' | 'error'>>({
    stream: null,
    error: null,
  })
  const isHidden = useIsHidden()
  const wished = JSON.stringify(wishes)

  useEffect(() => {
    if (isHidden) return
    let isOver = false
    const opening = openCamera(JSON.parse(wished), () => isOver)
    opening.then(
      stream => isOver || setState({ stream, error: null }),
      failure => isOver || setState({ stream: null, error: describe(failure) }),
    )
    return () => {
      isOver = true
      setState({ stream: null, error: null })
      opening.then(endTracks, () => {})
    }
  }, [wished, isHidden])

  useEffect(() => {
    if (!video || !stream) return
    video.srcObject = stream
    video.play().catch(() => {})
    return () => {
      video.srcObject = null
    }
  }, [video, stream])

  return { show, video, stream, error }
}

async function openCamera(
  [wish, ...others]: MediaStreamConstraints[],
  isOver: () => boolean,
): Promise<MediaStream> {
  try {
    return await navigator.mediaDevices.getUserMedia(wish)
  } catch (failure) {
    if (others.length === 0 || isOver()) throw failure
    return openCamera(others, isOver)
  }
}

function endTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}

/** The browser's own words ("Permission denied") say why, but not what to do. */
const describe = (failure: unknown) =>
  failure instanceof DOMException && failure.message
    ? `${failure.message.replace(/\.$/, '')}. ${NO_CAMERA}`
    : NO_CAMERA

function useIsHidden(): boolean {
  const [isHidden, setHidden] = useState(document.hidden)
  useEffect(() => {
    const follow = () => setHidden(document.hidden)
    document.addEventListener('visibilitychange', follow)
    return () => document.removeEventListener('visibilitychange', follow)
  }, [])
  return isHidden
}

export const hasFrame = (video: HTMLVideoElement | null): video is HTMLVideoElement =>
  video !== null && video.readyState >= video.HAVE_CURRENT_DATA && video.videoWidth > 0

/** The middle of what the camera sees, as a JPEG whose width is `ratio` times its height. Null without a frame. */
export async function capturePhoto(
  video: HTMLVideoElement | null,
  { ratio = 1, longestSide = 1280 } = {},
): Promise<Blob | null> {
  if (!hasFrame(video)) return null
  const width = Math.min(video.videoWidth, video.videoHeight * ratio)
  const height = width / ratio
  const scale = Math.min(1, longestSide / Math.max(width, height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const [left, top] = [(video.videoWidth - width) / 2, (video.videoHeight - height) / 2]
  canvas
    .getContext('2d', { willReadFrequently: true })
    ?.drawImage(video, left, top, width, height, 0, 0, canvas.width, canvas.height)
  return new Promise(resolve => canvas.toBlob(resolve, 'image/jpeg', 0.9))
}
