import {
  HEAD_BYTES,
  MOST_PICTURE_BYTES,
  NO_PICTURE,
  PICTURE_TOO_LARGE,
  pictureTypeOf,
} from '../../../common/pictures/pictureType'
import { Refusal } from '../../../common/refusal'
import { readDataUrl } from '../readDataUrl'
import type { Shrinking } from './shrink.worker'

export type ShrinkOptions = Partial<Shrinking>

/** For bills and receipts, whose small print must stay readable. */
export const PAPER_PHOTO: ShrinkOptions = { longestSide: 1920, mostBytes: 1024 * 1024, quality: 0.85 }

/**
 * A JPEG, or a PNG that was small enough, made in a worker so that the screen goes on. What this browser cannot decode
 * comes back as it is.
 */
export function shrinkPicture(
  blob: Blob,
  { longestSide = 1280, mostBytes = 1024 * 1024, quality = 0.78 }: ShrinkOptions = {},
): Promise<Blob> {
  const worker = new Worker(new URL('./shrink.worker.ts', import.meta.url), { type: 'module' })
  return new Promise<Blob>(resolve => {
    worker.onmessage = ({ data }: MessageEvent<Blob | null>) => resolve(data ?? blob)
    worker.onerror = () => resolve(blob)
    worker.postMessage({ blob, shrinking: { longestSide, mostBytes, quality } })
  }).finally(() => worker.terminate())
}

/**
 * The picture, shrunk, as text for a field of `PICTURE_FIELDS`: it is saved with its record and uploaded by the push.
 * What the server would not take is refused now, while somebody can still choose another.
 */
export async function embedPicture(blob: Blob, options?: ShrinkOptions): Promise<string> {
  const found = pictureTypeOf(new Uint8Array(await blob.slice(0, HEAD_BYTES).arrayBuffer()))
  if (!found) throw new Refusal(NO_PICTURE)
  const small = await shrinkPicture(blob.slice(0, blob.size, found.type), options)
  if (small.size > MOST_PICTURE_BYTES) throw new Refusal(PICTURE_TOO_LARGE)
  return readDataUrl(small, 'Could not read image')
}
