/*
 * Connects an import draft to the two forms that can finish it: one makes a new product, the other
 * adds stock to an existing one. Each is prefilled from the draft and saves through saveImport,
 * which supplies the ports for the matching row import.
 */
import { useMemo } from 'react'
import { productKey } from '../../../../common/imports/receipts'
import type { Product } from '../../../data/products/product'
import { ProductAddEdit } from '../../productForm/ProductAddEdit'
import { StockAdjustmentModal } from '../../stock/StockAdjustmentModal'
import { importAsProduct, importAsStock } from '../rows/importRow'
import { type RowDraft, sourceNoteOf } from '../rows/rowDraft'
import { saveImport } from './rowActions'
import type { Workspace } from './workspace'

interface FormProps {
  workspace: Workspace
  /**
   * The image is used by the product form only.
   */
  draft: RowDraft & { image?: string }
  onSaved: () => void
  onCancel: () => void
}

/** The product form, filled in from the row. */
export function ImportForm({
  workspace,
  draft,
  destinationLabel,
  onSaved,
  onCancel,
}: FormProps & { destinationLabel: string }) {
  // The form gets the same object until the draft or the destination label changes, not a new one
  // at every render.
  const importDraft = useMemo(
    () => ({
      product_name: draft.row.product_name,
      quantity: draft.quantity,
      average_cost: withoutNoise(draft.unitCost),
      image: draft.image,
      notes: sourceNoteOf(draft),
      destinationLabel,
    }),
    [draft, destinationLabel],
  )
  return (
    <section aria-label="Add product">
      <ProductAddEdit
        embedded
        importDraft={importDraft}
        importCreateProduct={async (product, currency) => {
          // The form is closed only after the save succeeds; a failure passes to the product form
          // and leaves the draft open.
          const made = await saveImport(workspace, ports => importAsProduct(ports, draft, product, currency))
          onSaved()
          return made
        }}
        onBack={onCancel}
      />
    </section>
  )
}

export function ImportStockDialog({
  workspace,
  draft,
  product,
  onSaved,
  onCancel,
}: FormProps & { product: Product }) {
  // Submitting does not call onSaved. That waits until the dialog closes with the reason "save";
  // any other reason counts as cancelling.
  return (
    <StockAdjustmentModal
      productId={productKey(product) ?? ''}
      allowedActions={['add']}
      initialQuantity={withoutNoise(draft.quantity)}
      initialCost={withoutNoise(draft.unitCost)}
      initialNotes={sourceNoteOf(draft)}
      submitAdjustment={(...adjustment) =>
        saveImport(workspace, ports => importAsStock(ports, draft, ...adjustment))
      }
      onClose={reason => (reason === 'save' ? onSaved() : onCancel())}
    />
  )
}

/** 1.1 × 50 is 55, not 55.00000000000001. */
const withoutNoise = (figure: number) => Number(figure.toFixed(8))
