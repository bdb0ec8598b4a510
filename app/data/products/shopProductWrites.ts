import { embedPicture } from '../../foundation/pictures/shrinkPicture'
import { type Product, productIds } from './product'
import { storedPhotosOf } from './productImageUrls'
import { updateLocalProduct } from './productWrites'

// What the shop's owner does to a product. All of it travels by the outbox, also for a product that is still new.

export const setProductShopVisibility = (product: Product, isShown: boolean) =>
  updateLocalProduct(productIds(product)[0], { shopfront_published: isShown })

/** From the photos as they are stored by then, so that one from another device is not lost. */
const changePhotos = (product: Product, change: (stored: string[]) => string[]) =>
  updateLocalProduct(productIds(product)[0], stored => ({
    product_images: [...new Set(change(storedPhotosOf(stored)))],
    // An older product's only photo lies here, and would come back when the list is empty.
    ...(stored.image_url ? { image_url: null } : {}),
  }))

export const appendProductPhotos = (product: Product, photos: string[]) =>
  changePhotos(product, stored => [...stored, ...photos])

export const removeShopProductPhoto = (product: Product, photo: string) =>
  changePhotos(product, stored => stored.filter(one => one !== photo))

/** Files that are no pictures are skipped. Gives how many were added. */
export async function addShopProductPhotos(product: Product, files: readonly Blob[]): Promise<number> {
  const photos: string[] = []
  for (const file of files)
    photos.push(
      ...(await embedPicture(file).then(
        photo => [photo],
        () => [],
      )),
    )
  if (photos.length > 0) await appendProductPhotos(product, photos)
  return photos.length
}
