import { UPLOAD_ROUTES, type UploadKind } from '../../../common/pictures/pictureKinds'
import { MOST_PICTURE_BYTES, PICTURE_TOO_LARGE } from '../../../common/pictures/pictureType'
import { Refusal } from '../../../common/refusal'
import { callServer, readSessionToken } from '../api'

export interface UploadedImage {
  /** What a record keeps: a path on our own server. */
  url: string
  filename: string
}

/** Papers are larger than the photo of a product, and take long on a slow line. */
const timeLimitInMs = (kind: UploadKind) => (kind === 'product' ? 45_000 : 300_000)
const BAD_PICTURE = new Set([413, 415, 422])

/**
 * Sends a picture now. Throws a `Refusal` when the picture itself is at fault; after any other error it may be sent
 * again, and then gets the same address. A photo that belongs to a record needs none of this: see `embedPicture`.
 */
export async function uploadPicture(kind: UploadKind, blob: Blob): Promise<UploadedImage> {
  if (blob.size > MOST_PICTURE_BYTES) throw new Refusal(PICTURE_TOO_LARGE)
  const token = await readSessionToken()
  if (!token) throw new Error('Not authenticated. Please login first.')
  const body = new FormData()
  // The server names it, by what it finds inside.
  body.set('image', blob, 'image')
  const answer = await callServer<Partial<UploadedImage> | null>(UPLOAD_ROUTES[kind], {
    body,
    token,
    timeoutInMs: timeLimitInMs(kind),
    fallback: '',
  })
  if (!answer.ok) {
    const message = answer.message || `Upload failed: ${answer.status}`
    throw BAD_PICTURE.has(answer.status) ? new Refusal(message) : new Error(message)
  }
  const { url, filename } = answer.data ?? {}
  if (!url || !filename) throw new Error('No image URL returned from server')
  return { url, filename }
}
