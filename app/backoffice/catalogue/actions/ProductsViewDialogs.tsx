/*
 * Draws the bulk bar and whichever dialog the shared action state names, reading that state and
 * the user's rights on each render. A dialog that belongs to one product goes through `OfProduct`,
 * which swaps the card's copy for the stored record before choosing what to show. The others are
 * matched on `kind` and take what they need from the state or read it themselves. Each closes by
 * calling back into that state, so no open flag is kept here.
 */
import { SocialPostSheet } from '../../../channels/social/SocialPostSheet'
import type { Product } from '../../../data/products/product'
import { storedPhotosOf } from '../../../data/products/productImageUrls'
import { keyOf } from '../../../data/records/links'
import { StockCheckPdfDialog } from '../reports/stockCheck/StockCheckPdfDialog'
import { SupplierReportsDialog } from '../reports/suppliers/SupplierReportsDialog'
import { useProductRights } from '../useProductRights'
import {
  closeDialog,
  closeStockCheck,
  type DialogOfProduct,
  openStockCheck,
  useActionState,
} from './actionState'
import { BulkBar } from './BulkBar'
import { BulkEditDialog } from './dialogs/BulkEditDialog'
import { ProductGone } from './dialogs/ProductGone'
import { PurchasedQuantitySheet } from './dialogs/PurchasedQuantitySheet'
import { RenameGroupDialog } from './dialogs/RenameGroupDialog'
import { StickerCountDialog } from './dialogs/StickerCountDialog'
import { TagsDialog } from './dialogs/TagsDialog'
import { useStoredProduct } from './dialogs/useStoredProduct'
import { PhotoCamera } from './photos/PhotoCamera'
import { PhotoViewer } from './photos/PhotoViewer'

/** Whatever the actions of the list have opened. */
export function ProductsViewDialogs() {
  const { dialog, stockCheck } = useActionState(state => state)
  const { canViewCost } = useProductRights()
  return (
    <>
      <BulkBar />
      {dialog && 'product' in dialog && <OfProduct key={keyOf(dialog.product)} {...dialog} />}
      {dialog?.kind === 'rename' && <RenameGroupDialog {...dialog} onClose={closeDialog} />}
      {dialog?.kind === 'bulkEdit' && <BulkEditDialog onClose={closeDialog} />}
      {dialog?.kind === 'supplierReports' && canViewCost && (
        <SupplierReportsDialog onDownloadStockPdf={openStockCheck} onClose={closeDialog} />
      )}
      {stockCheck && <StockCheckPdfDialog request={stockCheck.request} onClose={closeStockCheck} />}
    </>
  )
}

/**
 * Mounted under a key made from the product, so opening another product starts with fresh fields
 * and not with what was typed for the last one.
 */
function OfProduct({ kind, product: ofCard }: { kind: DialogOfProduct; product: Product }) {
  const product = useStoredProduct(ofCard)
  const publicOrigin = useActionState(state => state.publicOrigin)
  // The record is read live, so this can replace a dialog that is already open.
  if (!product) return <ProductGone onClose={closeDialog} />
  const props = { product, onClose: closeDialog }
  if (kind === 'stickers') return <StickerCountDialog {...props} />
  if (kind === 'purchased') return <PurchasedQuantitySheet {...props} />
  if (kind === 'tags') return <TagsDialog {...props} />
  if (kind === 'whatsapp' || kind === 'facebook' || kind === 'instagram')
    return <SocialPostSheet {...props} channel={kind} publicOrigin={publicOrigin} />
  // `PhotoViewer` divides by the number of photos and so needs at least one. A product without any
  // gets the camera, as does the kind 'camera', which no branch above catches.
  if (kind === 'photos' && storedPhotosOf(product).length > 0) return <PhotoViewer {...props} />
  return <PhotoCamera title="Take Product Photo" {...props} />
}
