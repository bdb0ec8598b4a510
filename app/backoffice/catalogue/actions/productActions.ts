/*
 * Builds the object of handlers behind the controls of the product list. Some open a dialog, a
 * page or the stock window through state kept elsewhere; removing, publishing and marking as
 * favorite write data. Those writes go through `attempt`, which turns a failure into a toast, so
 * their callers need no catch. Where `mayEdit` finds no right, it says so in a dialog and the
 * action stops.
 */
import { formatQuantity } from '../../../../common/money'
import { NO_PHOTO_TO_PUBLISH } from '../../../../common/products/publishing'
import { stockOf } from '../../../../common/products/summary'
import { Refusal } from '../../../../common/refusal'
import type { Channel } from '../../../../common/social/answers'
import { type Product, productIds } from '../../../data/products/product'
import { getProductImageUrls } from '../../../data/products/productImageUrls'
import { removeProduct, setShopfrontPublished } from '../../../data/products/productListWrites'
import { updateLocalProduct } from '../../../data/products/productWrites'
import { keyOf } from '../../../data/records/links'
import { showToast } from '../../../foundation/events'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import type { PageFrame } from '../../../ui/page/usePage'
import { isFavoriteProduct, isPublishedProduct } from '../productMarks'
import { openStockModal } from '../screenState'
import { actionState, openDialog, openStockCheck } from './actionState'

interface ActionHost {
  canEditProducts: boolean
  canDeleteProducts: boolean
  openPage: PageFrame['openPage']
}

const NO_EDIT = "You don't have permission to edit products."

/**
 * There is no choice to wait for, so the promise is dropped and callers go on at once.
 */
const tell = (title: string) => void confirmDialog({ title, cancel: null })

/** As a toast: a line at the top of the list would be out of sight of the card that was pressed. */
async function attempt(work: () => Promise<unknown>, fallback: string): Promise<void> {
  try {
    await work()
  } catch (error) {
    // A `Refusal` carries a message meant for the person at the screen, so only other errors go to
    // the console. The toast shows the message of either, or `fallback` when there is none.
    if (!(error instanceof Refusal)) console.warn(fallback, error)
    showToast((error instanceof Error && error.message) || fallback, { type: 'error' })
  }
}

export type ProductActions = ReturnType<typeof createProductActions>

/** What the buttons and holds of the list do. `host` is asked at each press, so that the object never changes. */
export function createProductActions(host: () => ActionHost) {
  // More than a test: it opens the dialog itself when the right is missing, so it belongs in the
  // answer to a press and not in drawing.
  function mayEdit(refusal = NO_EDIT): boolean {
    if (!host().canEditProducts) tell(refusal)
    return host().canEditProducts
  }

  return {
    add: () => host().openPage('addProduct'),
    edit(product: Product) {
      // The page takes one id, so the first of the product's ids stands for it.
      if (mayEdit()) host().openPage('editProduct', { productId: productIds(product)[0] })
    },
    async remove(product: Product) {
      if (!host().canDeleteProducts) return tell("You don't have permission to delete products.")
      const title = 'Are you sure you want to delete this product?'
      const stock = stockOf(product)
      // False at zero or below; `filter(Boolean)` then drops it, as it does a missing variant
      // name, so no stray dots are left in the text.
      const left = stock > 0 && `${formatQuantity(stock)} in stock will leave the totals`
      const text = [product.product_name, product.variant_name, left].filter(Boolean).join(' · ')
      if (!(await confirmDialog({ title, text, confirm: 'Delete', danger: true }))) return
      await attempt(() => removeProduct(product), 'Failed to delete product')
    },
    toggleFavorite(product: Product) {
      const changes = { is_favorite: !isFavoriteProduct(product) }
      return attempt(() => updateLocalProduct(productIds(product)[0], changes), 'Failed to update favorite')
    },
    /** Meanwhile the product stands in `actionState.publishing`. */
    async toggleShopfront(product: Product) {
      const key = keyOf(product)
      // The key in `publishing` works as a lock: a second press does nothing while the first is
      // still being written.
      if (!mayEdit() || actionState.getState().publishing.includes(key)) return
      const isPublished = isPublishedProduct(product)
      // Only publishing needs a photo; a published product can be taken off without one.
      if (!isPublished && getProductImageUrls(product).length === 0) return tell(NO_PHOTO_TO_PUBLISH)
      actionState.setState(({ publishing }) => ({ publishing: [...publishing, key] }))
      await attempt(() => setShopfrontPublished(product, !isPublished), 'Failed to update shopfront status')
      // Reached after a failure too, since `attempt` catches it; otherwise the product would stay
      // locked. The current list is filtered, not the one from before the write, because other
      // products may have joined or left it meanwhile.
      actionState.setState(({ publishing }) => ({ publishing: publishing.filter(other => other !== key) }))
    },
    openMetaPost(product: Product, channel: Channel) {
      if (mayEdit()) openDialog({ kind: channel, product })
    },

    /** A tap on the stock figure. */
    adjustStock(product: Product) {
      if (mayEdit("You don't have permission to adjust stock.")) openStockModal(product)
    },
    /** A hold on the stock figure. */
    setPurchased: (product: Product) => openDialog({ kind: 'purchased', product }),
    setStickers: (product: Product) => openDialog({ kind: 'stickers', product }),
    /** The viewer, or the camera for a product without photos. */
    showPhotos(product: Product) {
      if (getProductImageUrls(product).length > 0) openDialog({ kind: 'photos', product })
      else if (mayEdit()) openDialog({ kind: 'camera', product })
    },
    editTags(product: Product) {
      if (mayEdit("You don't have permission to edit product tags.")) openDialog({ kind: 'tags', product })
    },
    /** A hold on the name of a group, while the list is grouped by names. */
    renameGroup(name: string, products: readonly Product[]) {
      // A hold without the right to edit, or on an empty group, ends here without a message.
      if (!host().canEditProducts || products.length === 0) return
      openDialog({ kind: 'rename', name, products })
      // Not every browser has `vibrate`, hence the optional call.
      navigator.vibrate?.(50)
    },
    openSupplierReports: () => openDialog({ kind: 'supplierReports' }),
    openStockCheck: () => openStockCheck(),
  }
}
