import { isLowEndDevice } from './performance'

/** What to ask of a scanning camera: no more than the device can read codes from in time. */
export function buildCameraConstraints({
  facingMode = 'environment',
  deviceId = '',
  lowEndMaxWidth = 640,
  lowEndMaxHeight = 480,
  defaultMaxWidth = 1280,
  defaultMaxHeight = 720,
  lowEndFps = 10,
  defaultFps = 15,
} = {}): MediaStreamConstraints {
  const low = isLowEndDevice()
  const framesPerSecond = low ? lowEndFps : defaultFps
  return {
    video: {
      width: { ideal: low ? lowEndMaxWidth : defaultMaxWidth },
      height: { ideal: low ? lowEndMaxHeight : defaultMaxHeight },
      frameRate: { ideal: framesPerSecond, max: Math.max(framesPerSecond, low ? 15 : 30) },
      ...(deviceId ? { deviceId: { exact: deviceId } } : { facingMode }),
    },
  }
}

export type Camera = { deviceId: string; label: string }

/** The device's cameras, those at its back first: they are the ones that see a product. */
export async function listVideoInputs(): Promise<Camera[]> {
  try {
    const devices = await navigator.mediaDevices.enumerateDevices()
    return rearCamerasFirst(
      devices
        .filter(device => device.kind === 'videoinput')
        .map(({ deviceId, label }) => ({ deviceId, label: label || `Camera ${deviceId.slice(0, 8)}` })),
    )
  } catch {
    return []
  }
}

export function rearCamerasFirst(cameras: Camera[]): Camera[] {
  const isRear = ({ label }: Camera) => /back|rear|environment|outer|exter/i.test(label)
  return [...cameras.filter(isRear), ...cameras.filter(camera => !isRear(camera))]
}
