/*
 * Takes the form through a save, one at a time, for a new product or an edit. A new one settles
 * the supplier, then category and figures, then looks for products it would repeat, asks for
 * stickers, and only then writes. A question either ends the save, to be started again by its
 * answer, or holds it until answered, as the sticker count does. Errors thrown on the way reach
 * one place, which shows them and frees the form.
 */
import { Refusal } from '../../../../common/refusal'
import { createLocalProduct } from '../../../data/products/catalogue'
import { findOrCreateCategory } from '../../../data/products/categories'
import { buildLastSelections, saveLastSelections } from '../../../data/products/form/formMemory'
import { buildProductCreatePayload, validateProductForm } from '../../../data/products/form/productForm'
import { computeInitialStickerCount } from '../../../data/products/form/stickers'
import { productIds } from '../../../data/products/product'
import { getCachedProducts } from '../../../data/products/productCache'
import { getLocalProductById } from '../../../data/products/productLookups'
import { updateLocalProduct } from '../../../data/products/productWrites'
import { entityRefId } from '../../../data/records/shopRows'
import { supplierBillRowStableKey } from '../../../data/suppliers/billNumbers'
import { listLocalSupplierBills } from '../../../data/suppliers/bills'
import { showToast } from '../../../foundation/events'
import { logPerfDebug, perfNow } from '../../../foundation/perfDebug'
import { embedPicture } from '../../../foundation/pictures/shrinkPicture'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { costToBook, isWholePrice } from '../prices/priceRules'
import { findUnreadDate, isFormShown, returnToTop } from '../state/enterOrder'
import { rememberFigures } from '../state/memory'
import { beginNextEntry, type ProductFormState, type ProductFormStore } from '../state/store'
import { readKnownProducts } from '../suggestions/knownProducts'
import { findBill, settleSupplier } from '../supplier/choice'
import { changesOfEdit, recordValuesOf } from './changes'
import { findMatchingInventoryByBarcodeAndPrice, findNamesakes } from './duplicates'

interface SaveOptions {
  /** "Add New Item": a product with the same barcode and price, or the same name, is no reason to stop. */
  isForced?: boolean
}

/** The one road from the form to the database. Whatever stops it is shown, and what was typed stays. */
export async function saveProduct(form: ProductFormStore, options: SaveOptions = {}): Promise<void> {
  const { saving, isEdit } = form.getState()
  // No await stands between this check and the flag, so a second press cannot slip in between.
  if (saving) return
  const startedAt = perfNow()
  // Also closes the notice whose button started this save.
  form.setState({ saving: true, question: null })
  try {
    await (isEdit ? saveEdit(form) : saveNew(form, options))
  } catch (error) {
    // Not awaited, so the form is free again while the message still stands.
    void showFault(error, 'Failed to save')
  } finally {
    // Runs as well when a question has ended the save; without it the forced save from that
    // question would be turned away.
    form.setState({ saving: false })
    logPerfDebug('ProductSave.complete', startedAt, { mode: isEdit ? 'edit' : 'add' })
  }
}

export function showFault(error: unknown, fallback: string): Promise<unknown> {
  if (!(error instanceof Refusal)) console.warn(fallback, error)
  const text = (error instanceof Error && error.message) || fallback
  return confirmDialog({ title: 'Validation', text, cancel: null })
}

async function saveEdit(form: ProductFormStore): Promise<void> {
  const { values } = await settleValues(form)
  const changes = changesOfEdit(values, await encodePhotos(values))
  const [id] = productIds(values.product ?? {})
  // Deleted elsewhere while the form was open.
  if (!(await getLocalProductById(id))) throw new Refusal('Product not found locally')
  // With nothing changed no write is made, yet the user is told of the update and taken back as
  // usual.
  if (Object.keys(changes).length > 0) await updateLocalProduct(id, changes)
  showToast('Product updated', { type: 'success', duration: 2000 })
  // Whoever has left meanwhile would be taken from the next page too.
  if (isFormShown(form)) values.host.onBack()
}

async function saveNew(form: ProductFormStore, { isForced }: SaveOptions): Promise<void> {
  // The callback begins the whole save anew and carries `isForced` along, or a question already
  // answered would be asked again.
  const settled = await settleSupplier(form, () => saveProduct(form, { isForced }))
  if (!settled) return
  const { supplier } = settled

  const { values, qty, cost, sale } = await settleValues(form)
  const { importCreateProduct } = values.host
  if (!isForced && values.enableBarcode && values.barcode.trim()) {
    const products = findMatchingInventoryByBarcodeAndPrice(await getCachedProducts(), values.barcode, sale)
    if (products.length > 0 && importCreateProduct)
      throw new Refusal(
        'This barcode already belongs to a product. Return to the load list and link its remaining stock instead of creating a duplicate.',
      )
    if (products.length > 0) return form.setState({ question: { about: 'duplicate', products } })
  }
  // Import is left out here: a shared name alone does not stop it, while a shared barcode and
  // price did above.
  if (!isForced && !importCreateProduct) {
    const { index } = await readKnownProducts()
    const products = findNamesakes(index.productsNamed(values.productName), values)
    if (products.length > 0) return form.setState({ question: { about: 'namesake', products } })
  }
  // Comes after the searches, so that nobody counts stickers for a product that is then not made.
  const stickerCount = await countStickers(form, qty)
  if (stickerCount === null) return showToast('Product save cancelled')
  // Looked up anew: the bill may have got its number, or have been deleted, since it was chosen.
  const bill = findBill(await listLocalSupplierBills(supplier), values.supplierBillNumericId)
  // Goes to both the record and the remembered selections. The entries after the spread must stay
  // after it, since they replace its cost and supplier; a cost of null becomes 0.
  const chosen = {
    ...recordValuesOf(values),
    cost: costToBook(values) ?? 0,
    resolvedSupplierId: entityRefId(supplier),
    supplierBillNumericId: supplierBillRowStableKey(bill),
    supplierBillStringId: bill?.bill_id,
  }
  const product = buildProductCreatePayload({
    ...chosen,
    qty,
    stickerCount,
    supplierBillLocalId: bill?.local_id,
    uploadedUrls: await encodePhotos(values),
  })

  const startedAt = perfNow()
  const { foreignMode, foreignCost, currencyRate } = values
  // An import creates the product its own way; without one the call gives undefined and the local
  // creation runs.
  const { local_id } = await (importCreateProduct?.(product, { foreignMode, foreignCost, currencyRate }) ??
    createLocalProduct(product))
  logPerfDebug('ProductSave.localCommit', startedAt, { local_id })

  // The form moves on only after the write, so a failure leaves what was typed. What follows uses
  // values taken before.
  beginNextEntry(form)
  returnToTop(form)
  showToast('Product added', { type: 'success', duration: 2000 })
  rememberFigures(form, { lastPrice: sale, lastCost: cost, lastQty: qty })
  saveLastSelections(
    buildLastSelections({
      ...chosen,
      supplierName: supplier?.supplier_name ?? '',
      categoryName: values.categoryQuery,
    }),
  )
}

/** Makes a category of its typed name, and checks the rest. */
async function settleValues(form: ProductFormStore) {
  const { categoryQuery, categoryId, opened } = form.getState()
  // An edit whose category was not touched keeps its id, so saving it makes no category from an
  // old name. Without opening values a typed name is looked up.
  const isUntouched = opened?.categoryQuery === categoryQuery && opened.categoryId === categoryId
  if (categoryQuery.trim() && !isUntouched)
    form.setState({ categoryId: entityRefId(await findOrCreateCategory({ category_name: categoryQuery })) })
  // Read after the category is set, so that the figures are checked with its new id.
  const values = form.getState()
  const { category, requireCategory } = values.fieldSettings
  // Nobody could fill in a field that is hidden.
  const figures = validateProductForm({
    ...values,
    resolvedCategoryId: values.categoryId,
    requireCategory: category && requireCategory,
  })
  const unread = findUnreadDate(form)
  if (unread) throw new Refusal(unread.validationMessage)
  if (values.profitManuallySet && values.lastSaleEdited !== 'selling' && isWholePrice(values))
    throw new Refusal('Profit % is a part of the sale price, and so below 100. Enter the sale price instead.')
  return { values, ...figures }
}

/** Null when the person would rather not save now. */
async function countStickers(form: ProductFormStore, quantity: number): Promise<number | null> {
  const { fieldSettings, barcodeStickerPrinted: needsNone } = form.getState()
  if (needsNone) return 0
  const { stickerThreshold } = fieldSettings
  const { stickerCount, needsPrompt } = computeInitialStickerCount({ qty: quantity, stickerThreshold })
  if (!needsPrompt) return stickerCount
  // Holds the save here, still marked as saving, until the dialog calls `answer`.
  const count = await new Promise<number | null>(answer =>
    form.setState({ question: { about: 'stickers', quantity, answer } }),
  )
  // The dialog only answers and does not take itself away.
  form.setState({ question: null })
  return count
}

/**
 * Keyed by the file itself, so an early call and the save share one encoding, and a dropped file
 * takes its entry with it.
 */
const encodings = new WeakMap<File, Promise<string>>()

/** The new photos as text for the record; the push uploads them. Begun when one is picked, so that no save waits. */
export function encodePhotos({ imagesMode, newFiles }: ProductFormState): Promise<string[]> {
  return Promise.all(
    (imagesMode ? newFiles : []).map(file => {
      // A failed encoding is removed below, so the next save tries again instead of getting the
      // same failure.
      const encoding = encodings.get(file) ?? embedPicture(file)
      encodings.set(file, encoding)
      encoding.catch(() => encodings.delete(file))
      return encoding
    }),
  )
}
