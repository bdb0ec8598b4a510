/*
 * Lays out the product form's main card from top to bottom. It holds no values: the fields read
 * and write the shared form store, and this component reads only the switches that decide which of
 * them appear. The shop's field settings decide on supplier, brand, category, variety and barcode.
 * The chips in the middle set the modes that bring in the barcode, foreign currency and packet
 * fields right below them.
 */
import { formatQuantity } from '../../../../common/money'
import { TextField } from '../../../ui/form/TextField'
import { ProductImagesSection } from '../photos/ProductImagesSection'
import { FigureField } from '../prices/FigureField'
import { PriceRows } from '../prices/PriceRows'
import { useProductForm } from '../state/store'
import { useLatestItemCode } from '../suggestions/useLatestItemCode'
import { SupplierRow } from '../supplier/SupplierRow'
import { AdvancedDetails } from './AdvancedDetails'
import { BarcodeField } from './BarcodeField'
import { BrandField, CategoryField, ItemNameField, VarietyField } from './NameFields'
import { OptionChips } from './OptionChips'
import { Pair } from './Pair'

/** All fields of a product, in the order of a line on the supplier's bill. */
export function ProductMainFields() {
  const state = useProductForm('isEdit', 'fieldSettings', 'enableBarcode', 'foreignMode', 'packetMode')
  // Called shown because each setting read from it below decides whether a field is rendered. The
  // barcode field needs both its setting and its tick.
  const { isEdit, fieldSettings: shown } = state
  return (
    <section aria-label="Product" className="ui-card grid grid-cols-1 gap-3.5">
      {isEdit ? <CodeAndStock /> : <LatestItemCode />}
      {!isEdit && shown.supplierRow && <SupplierRow />}
      <Pair>
        {shown.brand && <BrandField />}
        {shown.category && <CategoryField />}
      </Pair>
      <Pair>
        <ItemNameField />
        {shown.variety && <VarietyField />}
      </Pair>
      <OptionChips />
      {shown.barcode && state.enableBarcode && <BarcodeField />}
      {state.foreignMode && (
        <div className="grid grid-cols-2 gap-3.5">
          <FigureField name="foreignCost" label="Foreign Cost (per item)" />
          <FigureField name="currencyRate" label="Rate" />
        </div>
      )}
      {state.packetMode && (
        <div className="grid grid-cols-2 gap-3.5">
          <FigureField name="qtyInBill" label="Bill Qty" inputMode="numeric" />
          <FigureField name="qtyPerPacket" label="Per Packet" inputMode="numeric" />
        </div>
      )}
      <ProductImagesSection />
      <PriceRows />
      <AdvancedDetails />
    </section>
  )
}

/**
 * Stands in place of the latest item code when a product is edited. Both values come from the
 * product in the store and are for reading only.
 */
function CodeAndStock() {
  const { product } = useProductForm('product')
  // Shared by both fields. The empty onChange is there because the fields are given a value from
  // outside, which they must never change.
  const told = { readOnly: true, disabled: true, onChange() {} }
  return (
    <div className="grid grid-cols-2 gap-3.5">
      <TextField {...told} label="Item Code" value={product?.item_code || '—'} />
      <TextField {...told} label="Current Stock" value={formatQuantity(product?.stock)} />
    </div>
  )
}

/**
 * Shown only while adding, as a guide for the next code. Without a code the paragraph stays, empty
 * but with its minimum height.
 */
function LatestItemCode() {
  const code = useLatestItemCode()
  // Its place is kept: the fields must not move under the typing hand when the first code arrives.
  return (
    <p data-top className="-my-1 min-h-5 text-sm text-muted">
      {code && (
        <>
          Latest Item Code: <b className="font-semibold text-ink tabular-nums">{code}</b>
        </>
      )}
    </p>
  )
}
