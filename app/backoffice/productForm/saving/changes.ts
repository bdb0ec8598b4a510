/*
 * Turns the open edit into a patch by building the record twice, from the values at opening and
 * from those now, and keeping what differs. Category, photos and sticker status are compared apart
 * from that.
 */
import { buildProductUpdatePayload, readFigure } from '../../../data/products/form/productForm'
import { stickerStatusForEdit } from '../../../data/products/form/stickers'
import type { ProductPatch } from '../../../data/products/product'
import { storedPhotosOf } from '../../../data/products/productImageUrls'
import type { Edit } from '../state/opening'
import type { ProductValues } from '../state/values'

/** The values under the names that the records are built from. */
export const recordValuesOf = (values: ProductValues) => ({
  ...values,
  resolvedSupplierId: values.supplierId,
  resolvedCategoryId: values.categoryId,
  enableWarranty: values.warrantyEnabled,
  cost: readFigure(values.costPrice, 'Cost Price'),
  sale: readFigure(values.sellingPrice, 'Sale Price'),
})

/** Only what the user has changed: the rest may have been changed on another device while the form was open. */
export function changesOfEdit(edit: Edit, newPhotos: readonly string[]): ProductPatch {
  const { opened, product, barcodeStickerPrinted, existingImageUrls } = edit
  // Without opening values each field that has a value counts as changed.
  const before: ProductPatch = opened ? buildProductUpdatePayload(recordValuesOf(opened)) : {}
  const now = buildProductUpdatePayload(recordValuesOf(edit))
  const changes: ProductPatch = Object.fromEntries(
    Object.entries(now).filter(([name, value]) => Reflect.get(before, name) !== value),
  )
  // Both ids are written together, even if only one of them differs, so that they stay a pair.
  if (edit.categoryId !== opened?.categoryId) {
    changes.category_id = now.category_id
    changes.category_local_id = now.category_local_id
  }

  const photos = [...newPhotos, ...existingImageUrls]
  // Order counts: the same photos in another order are a change, and new ones stand first.
  if (photos.join() !== storedPhotosOf(product ?? {}).join()) {
    changes.product_images = photos
    if (product?.image_url && photos.length === 0) changes.image_url = null
  }

  const editMeta = {
    barcode_sticker_count: product?.barcode_sticker_count,
    barcode_sticker_status: product?.barcode_sticker_status,
  }
  // False unless the tick itself was changed since opening, and then no status is written here.
  const status =
    barcodeStickerPrinted !== opened?.barcodeStickerPrinted &&
    stickerStatusForEdit({ barcodeStickerPrinted, editMeta })
  if (status) changes.barcode_sticker_status = status
  if (status === 'pending') changes.barcode_sticker_batch = null
  return changes
}
