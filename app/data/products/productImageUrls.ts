import { pictureAddress } from '../../foundation/pictures/pictureAddress'

type Pictured = Readonly<Record<string, unknown>>

const THUMBNAIL_FIELDS = ['thumbnail', 'thumb_url', 'thumbnail_url', 'image_thumbnail']

const addressesOf = (references: readonly unknown[]) =>
  references.map(reference => pictureAddress('product', reference)).filter(Boolean)

/** The photos of a product, the main one first. Older products have only `image_url`. */
export function getProductImageUrls({ product_images, image_url }: Pictured): string[] {
  return addressesOf(
    Array.isArray(product_images) && product_images.length > 0 ? product_images : [image_url],
  )
}

export function getProductThumbnailUrl(product: Pictured): string | null {
  return (
    addressesOf(THUMBNAIL_FIELDS.map(field => product[field]))[0] ?? getProductImageUrls(product)[0] ?? null
  )
}
