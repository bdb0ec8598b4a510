import { bytesOfEmbedded } from '../../../common/pictures/embedded'
import type { UploadKind } from '../../../common/pictures/pictureKinds'
import { Refusal } from '../../../common/refusal'
import { emitAppEvent, showToast } from '../../foundation/events'
import { uploadPicture } from '../../foundation/pictures/uploadPicture'

/** The longest that the queue, and so the next sale, waits for pictures. */
const PATIENCE_MS = 2_000

/** By embedded picture: its address, null when the server will never take it, undefined while it is on its way. */
const outcomes = new Map<string, string | null | undefined>()
/** Two at a time leave room on the line for the sales. */
let lanes = [Promise.resolve(), Promise.resolve()]

/**
 * Uploads pictures beside the queue, and gives the outcomes that are known within a moment. One that arrives later
 * starts another push, which finds it here; one that fails on the way is tried again by the next.
 */
export async function uploadBeside(
  pictures: ReadonlyMap<string, UploadKind>,
): Promise<Map<string, string | null | undefined>> {
  let isAwaited = true
  const started = [...pictures].flatMap(([picture, kind]) => {
    if (outcomes.has(picture)) return []
    outcomes.set(picture, undefined)
    const [lane = Promise.resolve(), ...others] = lanes
    const turn = lane.then(async () => {
      await upload(kind, picture)
      if (!isAwaited && outcomes.has(picture)) emitAppEvent('outboxChange', { updated: true })
    })
    lanes = [...others, turn]
    return turn
  })
  await Promise.race([Promise.all(started), new Promise(resolve => setTimeout(resolve, PATIENCE_MS))])
  isAwaited = false

  const known = new Map([...pictures.keys()].map(picture => [picture, outcomes.get(picture)]))
  for (const [picture, outcome] of known) if (outcome !== undefined) outcomes.delete(picture)
  return known
}

async function upload(kind: UploadKind, picture: string): Promise<void> {
  try {
    outcomes.set(picture, (await uploadPicture(kind, new Blob([bytesOfEmbedded(picture)]))).url)
  } catch (error) {
    if (!(error instanceof Refusal)) {
      outcomes.delete(picture)
      return console.warn('Image upload error:', error)
    }
    outcomes.set(picture, null)
    showToast(`A photo could not be uploaded; everything else was saved. ${error.message}`, { type: 'error' })
  }
}
