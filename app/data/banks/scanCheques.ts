/*
 * Turns photos of cheques into readings by way of the server. The photos are first embedded as
 * text, the whole list goes to the caller, and then each photo is sent in a request of its own. A
 * failure that is foreseen comes back as a warning beside an empty list of cheques, so one bad
 * photo leaves the readings of the others intact.
 */
import {
  CHEQUE_SCAN_PATH,
  type ChequeScanAnswer,
  type ReadCheque,
  type ScanUsage,
} from '../../../common/ledger/chequeScan'
import { bytesOfEmbedded } from '../../../common/pictures/embedded'
import { NO_PICTURE } from '../../../common/pictures/pictureType'
import { callServer, readSessionToken } from '../../foundation/api'
import { embedPicture, PAPER_PHOTO } from '../../foundation/pictures/shrinkPicture'

/** Photos of a customer's cheques, and the shop in which they were chosen. */
export interface ChequeScanIntent {
  files: readonly Blob[]
  businessId: number | null | undefined
  branchId: number | null | undefined
}

export interface PhotoReading {
  cheques: ReadCheque[]
  /** Why there are none; else empty. */
  warning: string
  usage?: ScanUsage
}

const READ_WITHIN_MS = 35_000
const UNREADABLE = 'Could not read the cheque photo. Enter its details manually.'

/** Reads all photos at once, each whatever becomes of the others. `onPhotos` gets them first, as a record keeps them. */
export async function scanCheques(
  intent: ChequeScanIntent,
  signal: AbortSignal,
  onPhotos: (photos: string[]) => void,
): Promise<PhotoReading[]> {
  // A photo that cannot be embedded becomes '' and keeps its place, so photos and readings match
  // the files by index.
  const photos = await Promise.all(intent.files.map(file => embedPicture(file, PAPER_PHOTO).catch(() => '')))
  onPhotos(photos)
  return Promise.all(photos.map(photo => scanChequePhoto(photo, intent, signal)))
}

async function scanChequePhoto(
  photo: string,
  { businessId, branchId }: ChequeScanIntent,
  signal: AbortSignal,
): Promise<PhotoReading> {
  const failed = (warning: string) => ({ cheques: [], warning })
  if (!photo) return failed(NO_PICTURE)
  if (!businessId || !branchId) return failed('Select a business and branch before scanning a cheque.')
  const token = await readSessionToken().catch(() => null)
  if (!token) return failed('Sign in again to scan the cheque.')

  const body = new FormData()
  body.set('photo', new Blob([bytesOfEmbedded(photo)]), 'photo')
  body.set('business_id', String(businessId))
  body.set('branch_id', String(branchId))
  const call = { body, token, signal, timeoutInMs: READ_WITHIN_MS, fallback: UNREADABLE }
  const answer = await callServer<Partial<ChequeScanAnswer> | null>(CHEQUE_SCAN_PATH, call)
  if (answer.failure === 'timeout') return failed('The cheque scan timed out. Enter the details manually.')
  // Only a refusal shows the message of the answer; other failures get the general sentence.
  if (!answer.ok) return failed(answer.failure === 'refused' ? answer.message : UNREADABLE)

  const { fields, usage } = answer.data ?? {}
  if (!fields) return failed(UNREADABLE)
  // Without `cheques`, `fields` counts as one cheque if at least one of them is filled. An empty
  // `cheques` stays empty, since ?? passes over null and undefined only.
  const cheques = answer.data?.cheques ?? (Object.values(fields).some(Boolean) ? [fields] : [])
  const warning = cheques.length > 0 ? '' : 'No readable cheque details. Enter them from the photo.'
  return { cheques, warning, usage }
}
