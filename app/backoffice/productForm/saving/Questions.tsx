/*
 * Shows the dialog for the one question that the form's state holds, and nothing while it holds
 * none. A save or the bar puts the question there; a dialog then answers it, replaces it by the
 * next one or starts the save again. Products go from a duplicate or namesake notice to the picker
 * if there are several, and from there to the stock dialog, each step by writing a new question
 * into the store.
 */
import { type ReactNode, useState } from 'react'
import { formatRupeesCompact } from '../../../../common/money'
import { isLikeACode, LIKE_A_CODE } from '../../../../common/products/scannedCode'
import { readNumber } from '../../../../common/text/numbers'
import { readTypedFigure } from '../../../../common/text/typedAmount'
import type { Product } from '../../../data/products/product'
import { keyOf } from '../../../data/records/links'
import { createLocalSupplier } from '../../../data/suppliers/suppliers'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { NumberField } from '../../../ui/form/NumberField'
import { useTask } from '../../../ui/form/useTask'
import { Dialog } from '../../../ui/layers/Dialog'
import { useProductRights } from '../../catalogue/useProductRights'
import { type ProductFormStore, type Question, useProductForm, useProductFormStore } from '../state/store'
import { chooseSupplier } from '../supplier/choice'
import { AddStock } from './AddStock'
import { changesByDelivery, codeOf, costOf, findMatchingInventoryByBarcodeAndPrice } from './duplicates'
import { saveProduct, showFault } from './saveProduct'

/**
 * The question of one kind with its own data, so that each dialog gets just the fields that its
 * `about` carries.
 */
type Asked<About extends Question['about']> = Extract<Question, { about: About }> & { onClose: () => void }

/** What a save must know before it can go on. */
export function Questions() {
  const form = useProductFormStore()
  const { question } = useProductForm('question')
  const onClose = () => form.setState({ question: null })
  switch (question?.about) {
    case 'supplier':
      return <NewSupplierQuestion {...question} onClose={onClose} />
    case 'stickers':
      // The save stands waiting for this answer. Clearing the question alone would leave it
      // waiting, with the form marked as saving, so closing answers null, which calls the save
      // off.
      return <StickerCountPrompt {...question} onClose={() => question.answer(null)} />
    case 'duplicate':
      return <DuplicateNotice {...question} onClose={onClose} />
    case 'namesake':
      return <NamesakeNotice {...question} onClose={onClose} />
    case 'whichProduct':
      return <ProductPicker {...question} onClose={onClose} />
    case 'stock':
      return <AddStock product={question.product} onClose={onClose} />
    default:
      return null
  }
}

export const addStockLabel = (matches: readonly Product[]) =>
  matches.length > 1 ? 'Add Stock…' : 'Add Stock'

/**
 * One product goes straight to the stock dialog; any other number goes to the picker, which calls
 * this again with the chosen one alone. It writes over the question that stands, so a notice needs
 * no closing first.
 */
export function startAddStock(form: ProductFormStore, products: readonly Product[]): void {
  const [product] = products
  form.setState({
    question:
      product && products.length === 1 ? { about: 'stock', product } : { about: 'whichProduct', products },
  })
}

function NewSupplierQuestion({ name, goOn, onClose }: Asked<'supplier'>) {
  const form = useProductFormStore()
  const { isBusy, run } = useTask()
  async function addAndSave() {
    try {
      await chooseSupplier(form, await createLocalSupplier({ supplier_name: name }))
    } catch (error) {
      // Leaves before `goOn`, which must not run without the supplier.
      return void showFault(error, 'Failed to add supplier')
    }
    showToast(`Supplier "${name}" added — saving product…`, { type: 'success', duration: 2000 })
    goOn()
  }
  const footer = (
    <>
      <Button variant="quiet" disabled={isBusy} onClick={onClose}>
        Cancel
      </Button>
      <Button autoFocus busy={isBusy} onClick={() => run(addAndSave)}>
        {isBusy ? 'Adding…' : 'Add New Supplier'}
      </Button>
    </>
  )
  return (
    <Dialog title="Add New Supplier?" size="sm" busy={isBusy} onClose={onClose} footer={footer}>
      <p className="[overflow-wrap:anywhere]">“{name}” is not in your suppliers list.</p>
      <p className="text-muted">Add this supplier and continue saving the product?</p>
    </Dialog>
  )
}

function StickerCountPrompt({ quantity, answer, onClose }: Asked<'stickers'>) {
  // Starts at whole stickers: a quantity of 12.7 offers 12.
  const [count, setCount] = useState<number | null>(Math.floor(quantity))
  // An emptied field counts as 0 and saves without stickers, unlike null, which cancels. A number
  // that looks like a scanned code is not taken, and the dialog stays with its fault shown.
  const confirm = () => !isLikeACode(count) && answer(count ?? 0)
  const footer = (
    <>
      <Button onClick={confirm}>✓ Save Product with Stickers</Button>
      <Button variant="quiet" onClick={onClose}>
        ✗ Cancel (Don’t Save)
      </Button>
    </>
  )
  return (
    <Dialog title="Barcode Sticker Count" onClose={onClose} footer={footer}>
      <p>Stock quantity exceeds the threshold. Do you want to print stickers?</p>
      <p>
        Stock Quantity: <b className="font-semibold">{quantity}</b>
      </p>
      <NumberField
        label="Sticker Count (editable)"
        help="Tip: Edit this value if you need a different sticker count. 0 saves without stickers."
        kind="whole"
        value={count}
        fault={isLikeACode(count) && LIKE_A_CODE}
        onChange={setCount}
        onKeyDown={event => {
          if (event.key !== 'Enter') return
          event.preventDefault()
          // A key held down sends repeats; without this check, an Enter still pressed from the
          // form could confirm a count nobody has read. The default is stopped for repeats too.
          if (!event.repeat) confirm()
        }}
      />
    </Dialog>
  )
}

/**
 * Null is an unknown amount and gets a dash, while 0 is shown as an amount.
 */
const rupees = (amount: number | null) => (amount === null ? '—' : formatRupeesCompact(amount))

interface KnownProps {
  products: readonly Product[]
  onClose: () => void
}

/**
 * The frame that both notices share. Neither button calls `onClose`: a save clears the question as
 * it begins, and adding stock puts another in its place. The save that raised the notice has
 * already ended, so the forced one is not turned away as a second.
 */
function AlreadyThere({ products, onClose, children }: KnownProps & { children: ReactNode }) {
  const form = useProductFormStore()
  const footer = (
    <>
      <Button variant="quiet" onClick={() => saveProduct(form, { isForced: true })}>
        Add New Item
      </Button>
      <Button autoFocus onClick={() => startAddStock(form, products)}>
        {addStockLabel(products)}
      </Button>
    </>
  )
  return (
    <Dialog title="Already in inventory" onClose={onClose} footer={footer}>
      {children}
    </Dialog>
  )
}

function DuplicateNotice({ products, onClose }: KnownProps) {
  const { barcode, quantity, costPrice, sellingPrice } = useProductFormStore().getState()
  const isSeveral = products.length > 1
  return (
    <AlreadyThere products={products} onClose={onClose}>
      <p>
        Same barcode and sale price already in inventory{isSeveral ? ` (${products.length} items).` : '.'}
      </p>
      <p className="text-sm text-muted [overflow-wrap:anywhere]">
        Barcode: {products[0]?.barcode || barcode} · Sale: {rupees(readTypedFigure(sellingPrice))}
        <br />
        <b>Add New Item</b> creates a new product. <b>Add Stock</b>
        {isSeveral
          ? ' lets you choose which item to update.'
          : ` opens stock entry with qty ${quantity} at cost ${rupees(readTypedFigure(costPrice) ?? 0)}.`}
      </p>
    </AlreadyThere>
  )
}

function NamesakeNotice({ products, onClose }: KnownProps) {
  const { canEditProducts } = useProductRights()
  const form = useProductFormStore()
  // The default keeps the lines below from failing on an empty list; `another` is set as soon as
  // there are two.
  const [product = {}, another] = products
  // The same rule that the stock dialog books by, so the text promises the price that will be
  // written. With 100 stored, a typed price of 120 at cost 90 gives 120; a typed 80 at that cost
  // gives nothing, nor does any price where the user may not edit products.
  const { selling_price: newPrice } = changesByDelivery(product, form.getState(), canEditProducts)
  return (
    <AlreadyThere products={products} onClose={onClose}>
      <p className="[overflow-wrap:anywhere]">
        You have “{product.product_name}” already
        {another ? ` (${products.length} items)` : ` at ${rupees(readNumber(product.selling_price))}`}.
      </p>
      <p className="text-sm text-muted">
        <b>Add New Item</b> creates a second product of this name. <b>Add Stock</b>
        {another
          ? ' lets you choose which item to update.'
          : ` adds these to it${newPrice ? `, and all of them sell at ${formatRupeesCompact(newPrice)} from then on` : ''}.`}
      </p>
    </AlreadyThere>
  )
}

function ProductPicker({ products, onClose }: Asked<'whichProduct'>) {
  const form = useProductFormStore()
  const { barcode, sellingPrice } = form.getState()
  // An unreadable price becomes 0, which matches no product, so the text then speaks of the name.
  const sale = readTypedFigure(sellingPrice) ?? 0
  // The question does not say whether barcode or name led here, so the test is made again on these
  // products; one match is enough.
  const isSameCode = findMatchingInventoryByBarcodeAndPrice(products, barcode, sale).length > 0
  const cancel = (
    <Button variant="quiet" onClick={onClose}>
      Cancel
    </Button>
  )
  return (
    <Dialog title="Select item for stock" onClose={onClose} footer={cancel}>
      <p>
        {isSameCode
          ? 'Several items share this barcode and sale price.'
          : 'You have several items of this name.'}{' '}
        Choose which one to add stock to.
      </p>
      {products.map(product => (
        <button
          key={keyOf(product)}
          type="button"
          className="grid gap-1 rounded-control bg-raised p-3 text-left hover:bg-line"
          onClick={() => startAddStock(form, [product])}
        >
          <span className="text-xs text-muted">Item Code {codeOf(product)}</span>
          <span className="font-semibold [overflow-wrap:anywhere]">
            {[product.product_name || 'Item', product.variant_name].filter(Boolean).join(' · ')}
          </span>
          <span className="flex flex-wrap gap-x-5 text-sm tabular-nums">
            <span>Cost {rupees(costOf(product))}</span>
            <span>Sale {rupees(readNumber(product.selling_price))}</span>
            <span>Stock {readNumber(product.stock) ?? '—'}</span>
          </span>
        </button>
      ))}
    </Dialog>
  )
}
