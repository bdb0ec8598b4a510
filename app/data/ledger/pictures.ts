import { Refusal } from '../../../common/refusal'
import { nowIsoUtc } from '../../../common/time/time'
import { embedPicture, PAPER_PHOTO } from '../../foundation/pictures/shrinkPicture'
import { parseAttachmentList } from './attachments'
import { findLocalTransaction, type Reference, updateLocalTransaction } from './transactions'

/** The photo lies in its record until the push has uploaded it. */
export async function toAttachment(file: File) {
  if (!file.type.startsWith('image/')) throw new Refusal('Please select an image')
  return { url: await embedPicture(file, PAPER_PHOTO), uploaded_at: nowIsoUtc() }
}

export async function addTransactionPicture(transaction: Reference, file: File): Promise<void> {
  const picture = await toAttachment(file)
  // As they are now: another may have come while this one was chosen.
  const { pictures } = await findLocalTransaction(transaction)
  await updateLocalTransaction(transaction, { pictures: [...parseAttachmentList(pictures), picture] })
}
