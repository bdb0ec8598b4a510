import { createHash, randomBytes } from 'node:crypto'
import { PICTURE_FOLDERS, type PictureKind, uploadPath } from '../../common/pictures/pictureKinds'
import {
  MOST_PICTURE_BYTES,
  NO_PICTURE,
  PICTURE_TOO_LARGE,
  pictureTypeOf,
} from '../../common/pictures/pictureType'
import type { Queries } from '../database/database'
import { Refusal } from '../http/refusal'

/** Keeps the bytes as they are, under a name of our own, and gives their address. */
export async function storePicture(
  queries: Queries,
  businessId: number,
  kind: PictureKind,
  bytes: Uint8Array,
): Promise<{ url: string; filename: string }> {
  if (bytes.length > MOST_PICTURE_BYTES) throw new Refusal(413, PICTURE_TOO_LARGE)
  const found = pictureTypeOf(bytes)
  if (!found) throw new Refusal(415, NO_PICTURE)
  return storeUpload(queries, businessId, kind, bytes, found)
}

/** For a caller who has bounded the file and found its type himself, as that of a video. */
export async function storeUpload(
  queries: Queries,
  businessId: number,
  kind: PictureKind,
  bytes: Uint8Array,
  found: { type: string; ending: string },
): Promise<{ url: string; filename: string }> {
  const newName = `${randomBytes(16).toString('hex')}.${found.ending}`
  const digest = createHash('sha256').update(bytes).digest()
  const [stored] = await queries.query<{ name: string }>(
    `insert into pictures (business_id, folder, digest, name, type, bytes) values ($1, $2, $3, $4, $5, $6)
     on conflict (business_id, folder, digest) do update set name = pictures.name
     returning name`,
    [businessId, PICTURE_FOLDERS[kind], digest, newName, found.type, bytes],
  )
  const filename = stored?.name ?? newName
  return { url: uploadPath(kind, filename), filename }
}
