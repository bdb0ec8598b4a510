import { readStoredJson } from '../../../common/text/storedJson'
import { pictureAddress } from '../../foundation/pictures/pictureAddress'

const THUMBNAIL_FIELDS = ['thumbnail', 'thumb_url', 'thumbnail_url', 'image_thumbnail'] as const

type Pictured = Readonly<{
  [Name in 'product_images' | 'image_url' | (typeof THUMBNAIL_FIELDS)[number]]?: unknown
}>

const addressesOf = (references: readonly unknown[]) =>
  references.map(reference => pictureAddress('product', reference)).filter(Boolean)

/** The photos of a product as they are stored, the main one first. Older products have only `image_url`. */
export function storedPhotosOf({ product_images, image_url }: Pictured): string[] {
  const stored = readStoredJson(product_images)
  const photos = Array.isArray(stored) && stored.length > 0 ? stored : [image_url]
  return photos.filter(photo => typeof photo === 'string' && photo.trim())
}

export const getProductImageUrls = (product: Pictured): string[] => addressesOf(storedPhotosOf(product))

export function getProductThumbnailUrl(product: Pictured): string | null {
  return (
    addressesOf(THUMBNAIL_FIELDS.map(field => product[field]))[0] ?? getProductImageUrls(product)[0] ?? null
  )
}

const LONGEST_SHORT_URL = 2000

/**
 * For copies such as the lines of a bill. A photo that waits for its upload stands in its product whole: a few of those
 * would fill the storage that keeps the bill.
 */
export function getShortPictureUrl(product: Pictured): string | null {
  const address = getProductThumbnailUrl(product)
  return address && address.length <= LONGEST_SHORT_URL ? address : null
}
