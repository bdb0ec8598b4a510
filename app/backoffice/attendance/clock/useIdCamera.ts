import { useEffect, useState } from 'react'
import { buildCameraConstraints, type Camera, listVideoInputs } from '../../../foundation/camera'
import { deviceSetting } from '../../../foundation/deviceSetting'
import { useCamera } from '../../../ui/pictures/useCamera'

type Facing = 'user' | 'environment'

const lastFacing = deviceSetting(
  'tavro_id_scan_camera_facing',
  (stored): Facing => (stored === 'user' ? 'user' : 'environment'),
)
const lastCamera = deviceSetting('tavro_id_scan_camera_device_id', stored =>
  typeof stored === 'string' ? stored : '',
)
const opposite = (facing: Facing): Facing => (facing === 'user' ? 'environment' : 'user')

/** Undefined where the device has to choose by the side alone. */
function pickScanCamera(cameras: readonly Camera[], facing: Facing, storedId = ''): string | undefined {
  const words = facing === 'user' ? /front|user|face|selfie/i : /back|rear|environment|outer/i
  const picked =
    cameras.find(({ deviceId }) => deviceId === storedId) ??
    cameras.find(({ label }) => words.test(label)) ??
    cameras.at(facing === 'user' ? -1 : 0)
  return picked?.deviceId
}

/** Undefined while they are being listed. Before one was allowed they have neither ids nor names. */
export function useCameraList(): Camera[] | undefined {
  const [cameras, setCameras] = useState<Camera[]>()
  useEffect(() => void listVideoInputs().then(setCameras), [])
  return cameras
}

/** A tablet on the wall looks to the front, a phone in the hand to the rear: the device remembers which. */
export function useIdCamera(cameras: readonly Camera[]) {
  const [wish, setWish] = useState(() => {
    const facing = lastFacing.read()
    return { facing, deviceId: pickScanCamera(cameras, facing, lastCamera.read()) }
  })
  const wishes = [
    ...(wish.deviceId ? [{ deviceId: wish.deviceId }] : []),
    { facingMode: wish.facing },
    { facingMode: opposite(wish.facing) },
  ]
  const camera = useCamera(wishes.map(one => buildCameraConstraints(one)))
  const facing = lastFacing.use()

  useEffect(() => {
    const running = camera.stream?.getVideoTracks()[0]?.getSettings()
    if (running?.deviceId) lastCamera.write(running.deviceId)
    if (running?.facingMode === 'user' || running?.facingMode === 'environment')
      lastFacing.write(running.facingMode)
  }, [camera.stream])

  async function turn() {
    const next = opposite(facing)
    // Anew: before one was allowed, the list could not tell two cameras apart.
    const deviceId = pickScanCamera(await listVideoInputs(), next)
    lastFacing.write(next)
    lastCamera.write('')
    setWish({ facing: next, deviceId })
  }
  return { camera, side: facing === 'user' ? 'Front' : 'Rear', turn }
}
