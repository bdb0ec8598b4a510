/*
 * Uploads the pictures embedded in a batch of outbox entries and divides the entries into those
 * that can be sent now and those that wait. If an edit in the batch touches pictures, fields that
 * a later unsent edit replaces are dropped first. The uploads run between two outbox transactions,
 * and the second writes back what was reached, so stored entries and returned copies carry the
 * same data.
 */
import { embeddedIn, PICTURE_FIELDS, replaceEmbedded } from '../../../common/pictures/embedded'
import type { UploadKind } from '../../../common/pictures/pictureKinds'
import { isServerId } from '../../../common/records/ids'
import type { OutboxEntry } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { queueChange } from '../../storage/outbox/queueChange'
import { groupOf, hasEmbeddedImages, kindOf, pictureFieldsOf, SAYS_WHICH } from './batches'
import { setOutboxPhase } from './progress'
import { uploadBeside } from './uploads'

type Data = OutboxEntry['data']

const only = (data: Data, isKept: (field: string) => boolean): Data =>
  Object.fromEntries(Object.entries(data).filter(([field]) => isKept(field)))

/**
 * The changes with addresses in place of their embedded pictures. No record waits for a picture that is slow or fails:
 * it goes now, and its pictures follow as an edit. Only such edits are `waiting`.
 */
export async function sendPictures(
  batch: OutboxEntry[],
): Promise<{ ready: OutboxEntry[]; waiting: OutboxEntry[] }> {
  const isEdited = batch.some(entry => entry.action === 'update' && pictureFieldsOf(entry).length > 0)
  const entries = isEdited ? await dropReplaced(batch) : batch
  if (!entries.some(hasEmbeddedImages)) return { ready: entries, waiting: [] }

  setOutboxPhase('uploading_images')
  const outcomes = await uploadBeside(new Map(entries.flatMap(picturesOf)))
  // An outcome of null is passed on as null. A picture without an outcome comes back as itself, so
  // it stays embedded and its entry does not count as whole.
  const addressOf = (picture: string) =>
    outcomes.get(picture) === null ? null : (outcomes.get(picture) ?? picture)
  setOutboxPhase('preparing')
  return writeTogether(['outbox'], async tx => {
    const ready: OutboxEntry[] = []
    const waiting: OutboxEntry[] = []
    for (const entry of entries) {
      const fields = pictureFieldsOf(entry)
      let data = { ...entry.data }
      for (const field of fields) data[field] = replaceEmbedded(data[field], addressOf)
      const isWhole = !hasEmbeddedImages({ ...entry, data })
      const isPictureEdit = (field: string) => fields.includes(field) || SAYS_WHICH.has(field)
      // An update of pictures alone waits. One that also has a price is split: the price goes now,
      // the pictures follow. Creates and members of a group are split too, never held here.
      const waits =
        !isWhole && entry.action === 'update' && !groupOf(entry) && Object.keys(data).every(isPictureEdit)
      if (!isWhole && !waits) {
        // Must run before `data` is narrowed on the next line, which takes the picture fields out.
        queuePictureEdit(tx, entry, only(data, isPictureEdit))
        data = only(data, field => !fields.includes(field))
      }
      // Asks the entry as it came, since `data` may have no embedded picture left to show that it
      // has changed.
      if (hasEmbeddedImages(entry)) await storeData(tx, entry, data)
      ;(waits ? waiting : ready).push({ ...entry, data })
    }
    return { ready, waiting }
  })
}

function picturesOf(entry: OutboxEntry): [string, UploadKind][] {
  const kind = kindOf(entry)
  const upload = kind && PICTURE_FIELDS[kind]?.kind
  if (!upload) return []
  return pictureFieldsOf(entry)
    .flatMap(field => embeddedIn(entry.data[field]))
    .map(picture => [picture, upload])
}

/** It is as old as the change that it was part of, so that what was edited since stays newer. */
function queuePictureEdit(tx: WriteTransaction, entry: OutboxEntry, data: Data): void {
  // Without a server id the edit names its record by the local one: `p` becomes `temp-p`, with `p`
  // as what it depends on.
  const { entity, entity_id, local_id, timestamp, client_timestamp } = entry
  const record = isServerId(entity_id)
    ? { entity_id }
    : { entity_id: `temp-${local_id}`, _depends_on_local_id: local_id ?? undefined }
  queueChange(
    tx,
    entry.data,
    { entity, action: 'update', local_id, ...record, data, timestamp, client_timestamp, relay: false },
    entry.created_at,
  )
}

/**
 * Reads the entry again, because it may have changed or gone during the upload. Only `data` is
 * replaced, and a deleted entry is not brought back.
 */
async function storeData(tx: WriteTransaction, { id }: OutboxEntry, data: Data): Promise<void> {
  const stored = await tx.get<OutboxEntry>('outbox', id)
  if (stored) tx.put('outbox', { ...stored, data })
}

/** Later edits pass one that waits for its pictures. It must not bring back a photo that they have removed. */
function dropReplaced(batch: OutboxEntry[]): Promise<OutboxEntry[]> {
  return writeTogether(['outbox'], async tx => {
    const unsent = await Promise.all(
      ['pending', 'syncing'].map(status => tx.getAllByIndex<OutboxEntry>('outbox', 'status', status)),
    )
    const edits = unsent
      .flat()
      .filter(entry => entry.action === 'update' && pictureFieldsOf(entry).length > 0)
    const replaced = new Map<number, string[]>()
    // The later edit need not embed anything itself: one that merely empties the field also
    // counts.
    for (const edit of edits.filter(hasEmbeddedImages)) {
      const fields = edits.filter(other => isLaterEdit(other, edit)).flatMap(pictureFieldsOf)
      if (fields.length === 0) continue
      replaced.set(edit.id, fields)
      tx.put('outbox', { ...edit, data: only(edit.data, field => !fields.includes(field)) })
    }
    // The batch was read earlier, so its copies must lose the same fields as the stored entries.
    return batch.map(entry => ({
      ...entry,
      data: only(entry.data, field => !replaced.get(entry.id)?.includes(field)),
    }))
  })
}

function isLaterEdit(other: OutboxEntry, edit: OutboxEntry): boolean {
  const isSameRecord = (['local_id', 'entity_id'] as const).some(
    id => edit[id] && String(edit[id]) === String(other[id]),
  )
  // With equal times the higher id is later: 12 against 9 gives 3. An entry compared with itself
  // gives 0, so it never replaces its own pictures.
  const order = other.created_at.localeCompare(edit.created_at) || other.id - edit.id
  return isSameRecord && kindOf(other) === kindOf(edit) && order > 0
}
