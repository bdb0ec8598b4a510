/*
 * Runs the screen for adding products one after another or editing a single one. ProductAddEdit
 * checks the permission and picks the path: NewProduct waits for the kept draft, EditedProduct
 * reads the product from local data, and both end in ProductForm. ProductForm creates one store
 * for its lifetime and shares it through context, so the fields, the bill summary, the money pad
 * and the save bar all work on the same state. Later changes from outside, such as new props or
 * live data, reach that store through effects and never by making a new one.
 */
import './productForm.css'
import { use, useCallback, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { Refusal } from '../../../common/refusal'
import { usePermissions } from '../../auth/permissions'
import { useAuth } from '../../auth/session'
import { listLocalCategories } from '../../data/products/categories'
import { claimProductAddFormDraft } from '../../data/products/form/formMemory'
import { isActiveProduct, type Product } from '../../data/products/product'
import { readProductsByIds } from '../../data/products/productLookups'
import { isHandheldDevice } from '../../foundation/isHandheldDevice'
import { useLive } from '../../storage/live/useLive'
import { lock } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { useUnsavedWork } from '../../ui/layers/unsavedWork'
import { Notice } from '../../ui/lists/ListNotice'
import { AiErrorLine } from './ai/AiPhotoAction'
import { HeaderActions } from './fields/HeaderActions'
import { ProductMainFields } from './fields/ProductMainFields'
import { StockMovementHistoryCard } from './history/StockMovementHistoryCard'
import { MoneyPadRoom } from './prices/pad/MoneyPad'
import { Questions } from './saving/Questions'
import { SaveBar } from './saving/SaveBar'
import { encodePhotos, saveProduct } from './saving/saveProduct'
import { focusEntry, hintEnterKey, setFormRoot, walkByKey } from './state/enterOrder'
import { holdNewProductForm, restoreNewProduct } from './state/memory'
import { followProduct, holdsUnsaved, isChanged, openImport, openProduct } from './state/opening'
import { createScanGuard } from './state/scanGuard'
import {
  createProductFormStore,
  type FormHost,
  ProductFormContext,
  type ProductFormState,
} from './state/store'
import { useKeyboardLift } from './state/useKeyboardLift'
import { readKnownProducts } from './suggestions/knownProducts'
import { BillSummary } from './supplier/BillSummary'

interface ProductAddEditProps extends FormHost {
  productId?: string | number | null
  /** It stands inside another screen. */
  embedded?: boolean
}

/** Adds products one after another, or edits the one that is named. */
export function ProductAddEdit(props: ProductAddEditProps) {
  const { user } = useAuth()
  const { loading, may } = usePermissions()
  const isEdit = props.productId != null
  // Waits for the permissions, so that the refusal does not flash up for someone who is allowed
  // in.
  if (loading) return <div aria-busy="true" />
  if (!may('products', isEdit ? 'update' : 'create')) {
    const title = isEdit
      ? "You don't have permission to edit products."
      : "You don't have permission to add products."
    return <Notice icon={lock} title={title} />
  }
  // A change of business, branch or product gives another key, and React then builds the form
  // afresh. Without it the store made for one branch would go on in the next. With business 7,
  // branch 3 and no product the key is "7,3,".
  const key = [user?.business_id, user?.branch_id, props.productId].join()
  return isEdit ? <EditedProduct key={key} {...props} /> : <NewProduct key={key} {...props} />
}

function NewProduct(props: ProductAddEditProps) {
  // Suspends until the draft has been claimed. ProductForm reads its starting state once, on its
  // first render, so the draft has to be there before it.
  use(claimProductAddFormDraft())
  return <ProductForm {...props} />
}

/**
 * Reads product and categories together, so the form opens with both. A product that is absent or
 * no longer active is refused, and EditedProduct shows that as its fault.
 */
async function readEdited(id: unknown) {
  const [[product], categories] = await Promise.all([readProductsByIds([id]), listLocalCategories()])
  if (!product || !isActiveProduct(product)) throw new Refusal('Product not found locally')
  return { product, categories }
}

function EditedProduct(props: ProductAddEditProps) {
  const { data, error } = useLive(['products', 'categories'], () => readEdited(props.productId))
  return (
    <div className="grid grid-cols-1 gap-space" aria-busy={!data && !error}>
      <Message isFault>{error}</Message>
      {data && <ProductForm {...props} edited={data} />}
    </div>
  )
}

interface ProductFormProps extends ProductAddEditProps {
  edited?: { product: Product; categories: ProductFormState['categories'] }
}

function ProductForm({ edited, embedded, onBack, importDraft, importCreateProduct }: ProductFormProps) {
  // Picks the starting state once. An edited product opens from its record; a plain new one takes
  // the held form; an imported one gets a store of its own, where the import's values lie over the
  // restored settings and the kept draft is left out.
  const [form] = useState(() => {
    if (edited) return createProductFormStore(openProduct(edited.product, edited.categories))
    if (!importDraft) return holdNewProductForm()
    const store = createProductFormStore({
      ...restoreNewProduct({ withDraft: false }),
      ...openImport(importDraft),
    })
    // The goods of a load list come with quantity and cost.
    store.setState(({ fieldSettings }) => ({ fieldSettings: { ...fieldSettings, costCalc: true } }))
    return store
  })
  const { data: known } = useLive(['products'], readKnownProducts)
  const { data: categories } = useLive(['categories'], listLocalCategories)
  // The state as the form opened, after the import was filled in. An import therefore counts as
  // unsaved once something differs from this, besides what holdsUnsaved finds.
  const [begun] = useState(form.getState)
  const isUnsaved = useStore(
    form,
    state => holdsUnsaved(state) || (Boolean(importDraft) && isChanged(state, begun)),
  )
  // The form for new products goes on where it was left, but for a reload.
  const letGo = useUnsavedWork(isUnsaved, { outlivesPage: !edited && !importDraft })

  // Keeps the store's host in step with the props. The onBack given there first lets go of the
  // unsaved work and then leaves, so leaving after a save is not held up as if work would be lost.
  useEffect(() => {
    function leaveSaved() {
      letGo()
      onBack()
    }
    form.setState({ host: { onBack: leaveSaved, importDraft, importCreateProduct } })
  }, [form, onBack, importDraft, importCreateProduct])
  // Categories are passed on only once they are read; until then the ones the store already has
  // must not be overwritten with undefined.
  useEffect(() => form.setState({ known, ...(categories && { categories }) }), [form, known, categories])
  useEffect(
    () => edited && form.setState(state => followProduct(state, edited.product, edited.categories)),
    [form, edited],
  )
  // A photo that cannot be read is told of by the save.
  useEffect(
    () =>
      form.subscribe((now, before) => now.newFiles !== before.newFiles && encodePhotos(now).catch(() => {})),
    [form],
  )
  useKeyboardLift(!embedded)
  const [guardFromScans] = useState(() => createScanGuard(form))

  // Stays the same function while the form does. A new one on each render would make React detach
  // and attach the root again, and the focus would jump back to the first field during typing.
  const onRoot = useCallback(
    (root: HTMLElement | null) => {
      // Also called with null when the element goes, so that the form does not keep a root that is
      // no longer on the page.
      setFormRoot(form, root)
      const { isEdit, supplierId, categoryId, fieldSettings } = form.getState()
      // With the supplier row switched on and neither supplier nor category chosen, entry starts
      // at the supplier; otherwise it starts at the product name. Handheld devices and edited
      // products get no focus from here.
      const isNewDelivery = fieldSettings.supplierRow && !supplierId && !categoryId
      if (root && !isEdit && !isHandheldDevice()) focusEntry(form, isNewDelivery ? 'supplier' : 'productName')
    },
    [form],
  )

  // The scan guard listens in the capture phase, so it sees a key before the field and before
  // walkByKey, which handles it while bubbling and can start the save.
  return (
    <ProductFormContext value={form}>
      <HeaderActions />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the fields inside */}
      <div
        ref={onRoot}
        data-takes-scans=""
        className="pae-page @container grid grid-cols-1 gap-space"
        onKeyDownCapture={guardFromScans}
        onKeyDown={event => walkByKey(form, event, () => saveProduct(form))}
        onFocus={event => hintEnterKey(form, event.target)}
      >
        {!edited && <BillSummary />}
        <AiErrorLine />
        <ProductMainFields />
        <StockMovementHistoryCard />
        <MoneyPadRoom />
        <SaveBar />
      </div>
      <Questions />
    </ProductFormContext>
  )
}
