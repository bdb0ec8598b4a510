import type { OutboxEntry } from '../../storage/database/schema'
import { updateOutboxData } from '../../storage/outbox/outbox'
import { setOutboxPhase } from './progress'

/** Stores a picture that a form has embedded as `data:image/…` and gives its address; any other value comes back. */
type UploadImage = (image: unknown) => Promise<{ url: unknown }>

let uploadImage: UploadImage = () => Promise.reject(new Error('Pictures cannot be uploaded yet'))

/** The owner of the product pictures says here how they are uploaded. */
export function setImageUpload(upload: UploadImage): void {
  uploadImage = upload
}

/**
 * The change with the addresses of its pictures; null when one could not be uploaded. Those that were are kept, so
 * that none is sent twice.
 */
export async function uploadImages(entry: OutboxEntry): Promise<OutboxEntry | null> {
  setOutboxPhase('uploading_images')
  const images = entry.data.product_images as unknown[] // only lists hold embedded pictures
  const results = await Promise.allSettled(images.map(image => uploadImage(image)))
  const product_images = results.map((result, index) =>
    result.status === 'fulfilled' ? result.value.url : images[index],
  )
  const data = { ...entry.data, product_images }
  const isAnyNew = results.some(({ status }) => status === 'fulfilled')
  if (isAnyNew) await updateOutboxData([entry.id], data)
  setOutboxPhase('preparing')
  return results.every(({ status }) => status === 'fulfilled') ? { ...entry, data } : null
}
