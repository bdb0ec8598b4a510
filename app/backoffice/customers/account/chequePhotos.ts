/*
 * Says which cheque photos can be scanned and words the reason when a choice cannot.
 */
import { MAX_CHEQUE_SCAN_PHOTOS } from '../../../../common/ledger/vocabulary'

export const CHEQUE_PHOTO_TYPES = ['image/jpeg', 'image/png', 'image/webp']
const MOST_BYTES = 20 * 1024 * 1024

/** Why these photos cannot be read; empty when they can. */
export function chequePhotosFault(photos: readonly Pick<Blob, 'type' | 'size'>[]): string {
  if (photos.length > MAX_CHEQUE_SCAN_PHOTOS)
    return `Choose up to ${MAX_CHEQUE_SCAN_PHOTOS} cheque photos at a time.`
  // `every` is true for an empty list, so choosing nothing is no fault; exactly 20 MB still
  // passes.
  const areFit = photos.every(({ type, size }) => CHEQUE_PHOTO_TYPES.includes(type) && size <= MOST_BYTES)
  return areFit ? '' : 'Choose JPEG, PNG, or WebP cheque photos under 20 MB each.'
}
