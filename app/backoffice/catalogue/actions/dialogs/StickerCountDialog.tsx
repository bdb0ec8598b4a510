/*
 * Sets how many barcode stickers a product needs and, where allowed, its barcode. The two fields
 * share one form, which refuses a count that is missing, negative or looks like a scanned code.
 * Saving builds a partial update, so a barcode or print status that should stay as it is gets left
 * out.
 */
import { formatQuantity, formatRupeesCompact } from '../../../../../common/money'
import { isLikeACode, LIKE_A_CODE } from '../../../../../common/products/scannedCode'
import { readNumber } from '../../../../../common/text/numbers'
import type { Product } from '../../../../data/products/product'
import { persistProductStickerFields } from '../../../../data/products/productWrites'
import { FormDialog } from '../../../../ui/form/FormDialog'
import { ScannedField } from '../../../../ui/form/ScannedField'
import { useForm } from '../../../../ui/form/useForm'
import { useProductRights } from '../../useProductRights'
import { Counter } from './Counter'

/**
 * Returns the message to show, or false when the count is fine. Null is tested first, since an
 * emptied field is not the same as 0, which is allowed.
 */
const faultOf = (count: number | null) => {
  if (count === null) return 'Enter the number of stickers'
  if (count < 0) return 'Sticker count cannot be negative'
  return isLikeACode(count) && LIKE_A_CODE
}

/** How many barcode stickers wait to be printed. */
export function StickerCountDialog({ product, onClose }: { product: Product; onClose: () => void }) {
  // Without the right to edit, a barcode can be filled in where the product has none, but an
  // existing one is locked.
  const { canEditProducts } = useProductRights()
  // A count that cannot be read as a number starts at 0 and not as an empty field, which the check
  // would refuse.
  const form = useForm<{ barcode: string; count: number | null }>({
    initial: { barcode: product.barcode ?? '', count: readNumber(product.barcode_sticker_count) ?? 0 },
    check: ({ count }) => ({ count: faultOf(count) }),
    // The barcode may be absent from the second argument, hence the `?.`. A blank one is left out
    // too, so emptying the field does not erase the stored code. A count of 5 also sets the status
    // to 'pending', while 0 is stored as 0 and leaves the status alone, because spreading a falsy
    // value adds nothing.
    save: ({ count }, { barcode }) =>
      persistProductStickerFields(product, {
        barcode_sticker_count: count,
        ...(barcode?.trim() && { barcode: barcode.trim() }),
        ...(count && { barcode_sticker_status: 'pending' }),
      }),
    failure: 'Failed to update sticker count',
  })
  // A product without a variant leaves an empty entry here, which is filtered out before the facts
  // are joined.
  const facts = [
    `Code: ${product.item_code || '—'}`,
    product.variant_name && `Variant: ${product.variant_name}`,
    `Price: ${formatRupeesCompact(product.selling_price)}`,
  ]

  return (
    <FormDialog
      size="sm"
      title={product.product_name || 'Unnamed Product'}
      about={facts.filter(Boolean).join(' • ')}
      saveLabel="Save Sticker Count"
      {...{ form, onClose }}
    >
      <p className="flex justify-between rounded-control bg-raised px-3 py-2.5">
        Current Stock <strong className="tabular-nums">{formatQuantity(product.stock)}</strong>
      </p>
      <ScannedField
        label="Barcode"
        placeholder="Enter or scan barcode"
        disabled={Boolean(product.barcode) && !canEditProducts}
        {...form.field('barcode')}
      />
      {/* Whoever goes on scanning would else give this product the code of the next one. */}
      <Counter
        label="Sticker Count *"
        kind="whole"
        autoFocus={Boolean(product.barcode)}
        {...form.field('count')}
      />
      <p className="text-sm text-muted">
        Setting sticker count will mark the print status as <strong>Pending</strong>
        <br />
        Current status: <strong>{String(product.barcode_sticker_status || 'None')}</strong>
      </p>
    </FormDialog>
  )
}
