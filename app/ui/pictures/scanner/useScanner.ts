import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { buildCameraConstraints, type Camera, listVideoInputs } from '../../../foundation/camera'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { type CameraView, hasFrame, useCamera } from '../useCamera'
import { createReadTracker } from './codes'
import { type Decoder, loadBarcodeScannerLibrary } from './decoder'

const LOOK_EVERY_MS = 140
/** The article of the last scan is often still in sight. */
const QUIET_AFTER_PAUSE_MS = 900

export type Scanner = ReturnType<typeof useScanner>

/** A camera that reports the codes held before it. */
export function useScanner(onDetected: (code: string) => void, paused: boolean) {
  const [cameras, setCameras] = useState<Camera[]>([])
  const [index, setIndex] = useState(0)
  // The first choice is left to the device, which knows which of its rear cameras sees best.
  const chosen = index > 0 ? [{ deviceId: cameras[index]?.deviceId }] : []
  const camera = useCamera([...chosen, {}, { facingMode: 'user' }].map(wish => buildCameraConstraints(wish)))
  const { stream } = camera
  function take(code: string) {
    scanBeepAndVibrate()
    onDetected(code)
  }
  const reader = useCodeReader(camera, take, { paused })

  // Cameras have names only once one of them was allowed.
  useEffect(() => {
    if (stream) void listVideoInputs().then(found => setCameras(found.filter(({ deviceId }) => deviceId)))
  }, [stream])

  return {
    camera,
    ...reader,
    torch: useTorch(stream),
    switchCamera: cameras.length > 1 ? () => setIndex((index + 1) % cameras.length) : null,
  }
}

/** Looks for codes in what a running camera sees. The tracker says which reads count. */
export function useCodeReader(
  { video, stream, error }: CameraView,
  onCode: (code: string) => void,
  { paused = false, createTracker = createReadTracker },
) {
  const { decode, loadError } = useDecoder()
  const report = useEffectEvent(onCode)
  const wasPaused = useRef(false)

  useEffect(() => {
    if (!video || !stream || !decode) return
    if (paused) {
      wasPaused.current = true
      return video.pause()
    }
    video.play().catch(() => {})
    const track = createTracker(wasPaused.current ? performance.now() + QUIET_AFTER_PAUSE_MS : 0)
    wasPaused.current = false
    let isOver = false
    const look = async () => {
      const read = hasFrame(video) ? await decode(video).catch(() => '') : ''
      if (isOver) return
      timer = setTimeout(look, LOOK_EVERY_MS)
      const code = track(read, performance.now())
      if (code) report(code)
    }
    let timer = setTimeout(look, LOOK_EVERY_MS)
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [video, stream, decode, paused, createTracker])

  return { isStarting: !decode, error: error ?? loadError }
}

function useDecoder() {
  const [state, setState] = useState<{ decode?: Decoder; loadError?: string }>({})
  useEffect(() => {
    loadBarcodeScannerLibrary().then(
      decode => setState({ decode }),
      error => setState({ loadError: errorMessage(error) }),
    )
  }, [])
  return state
}

/** Null where the camera has none, or it does not obey. */
function useTorch(stream: MediaStream | null) {
  const [lit, setLit] = useState<MediaStreamTrack | null>(null)
  const [failed, setFailed] = useState<MediaStreamTrack | null>(null)
  const [track] = stream?.getVideoTracks() ?? []
  if (!track || track === failed || !Reflect.get(track.getCapabilities?.() ?? {}, 'torch')) return null
  const isOn = track === lit
  const toggle = () =>
    track
      .applyConstraints({ advanced: [{ torch: !isOn } as MediaTrackConstraintSet] }) // the types lack the torch
      .then(
        () => setLit(isOn ? null : track),
        () => setFailed(track),
      )
  return { isOn, toggle }
}

export function scanBeepAndVibrate(): void {
  try {
    navigator.vibrate?.(100)
    const audio = new AudioContext()
    const tone = new OscillatorNode(audio, { frequency: 1200 })
    tone.connect(new GainNode(audio, { gain: 0.3 })).connect(audio.destination)
    tone.onended = () => void audio.close()
    tone.start()
    tone.stop(audio.currentTime + 0.12)
  } catch {
    // A device without sound scans all the same.
  }
}
