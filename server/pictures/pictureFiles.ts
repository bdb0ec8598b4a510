import { bytesOfEmbedded, embeddedIn, PICTURE_FIELDS, replaceEmbedded } from '../../common/pictures/embedded'
import type { Kind } from '../../common/records/kinds'
import { MOST_BYTES, withoutManyPictures } from '../../common/records/soundRecord'
import { readStoredJson } from '../../common/text/storedJson'
import type { Queries } from '../database/database'
import { Refusal } from '../http/refusal'
import type { Fields } from '../records/effects/effects'
import { storePicture } from './storePicture'

/**
 * What is stored of a record that an older device sends with its pictures inside: files, as those that are uploaded.
 * Each change of the record would write them anew, and whoever reads many records would hold them all in memory. A bad
 * one costs the picture, never the record.
 */
export async function withPictureFiles<Sent extends Fields>(
  queries: Queries,
  businessId: number,
  kind: Kind,
  record: Sent,
): Promise<Sent> {
  const pictures = PICTURE_FIELDS[kind]
  if (!pictures) return record
  const changes: Fields = {}
  for (const name of pictures.fields) {
    const value = readStoredJson(record[name]) ?? record[name]
    const files = new Map<string, string | null>()
    for (const picture of embeddedIn(value))
      files.set(picture, await fileOf(queries, businessId, pictures.kind, picture))
    if (files.size > 0) changes[name] = replaceEmbedded(value, picture => files.get(picture) ?? null)
  }
  return withoutManyPictures({ ...record, ...changes }, MOST_BYTES)
}

/** Null for what is no picture. */
export async function fileOf(
  queries: Queries,
  businessId: number,
  folder: Parameters<typeof storePicture>[2],
  picture: string,
): Promise<string | null> {
  try {
    return (await storePicture(queries, businessId, folder, bytesOfEmbedded(picture))).url
  } catch (error) {
    if (error instanceof Refusal) return null
    throw error
  }
}
