import { HEAD_BYTES, NO_PICTURE, pictureTypeOf } from '../../../../common/pictures/pictureType'
import { processProductImageForShop } from '../../../data/ai/aiPhotos'
import type { ProductFormStore } from '../state/store'

export const MOST_PHOTOS = 5
const MOST_BYTES = 5 * 1024 * 1024

/** The chip "Product Image". The photos that the product already has are not its business. */
export function setImagesMode(form: ProductFormStore, isOn: boolean): void {
  form.setState({ imagesMode: isOn, imageCaptureOpen: isOn, ...(!isOn && { newFiles: [] }) })
}

/**
 * Null for what is no photo by its content. It is a copy: a phone takes back what it has
 * lent when another app comes to the front.
 */
export async function readPhoto(file: File): Promise<File | null> {
  try {
    const found = pictureTypeOf(new Uint8Array(await file.slice(0, HEAD_BYTES).arrayBuffer()))
    return found ? new File([await file.arrayBuffer()], file.name, { type: found.type }) : null
  } catch {
    return null
  }
}

/** Adds what fits, and says why the rest does not. */
export async function addNewImages(form: ProductFormStore, files: readonly File[]): Promise<string | null> {
  const { entry } = form.getState()
  const small = files.filter(file => file.size <= MOST_BYTES)
  const photos = (await Promise.all(small.map(readPhoto))).filter(photo => photo !== null)
  const now = form.getState()
  if (now.entry !== entry || !now.imagesMode) return null
  const all = [...now.newFiles, ...photos]
  form.setState({ newFiles: all.slice(0, MOST_PHOTOS) })
  if (small.length < files.length) return 'This picture is larger than 5 MB. Please choose a smaller one.'
  if (photos.length < small.length) return NO_PICTURE
  return all.length > MOST_PHOTOS
    ? `There is room for ${MOST_PHOTOS} new images. The others were left out.`
    : null
}

/** The finished picture takes the place of the one that was sent. False when that has gone meanwhile. */
export async function removeBackgroundFromFirst(form: ProductFormStore): Promise<boolean> {
  const [sent] = form.getState().newFiles
  if (!sent) return false
  const address = await processProductImageForShop(sent)
  const { newFiles, existingImageUrls } = form.getState()
  if (!newFiles.includes(sent)) return false
  form.setState({
    newFiles: newFiles.filter(file => file !== sent),
    existingImageUrls: [...new Set([...existingImageUrls, address])],
  })
  return true
}
