/*
 * Renders the select for the receipt a sale gets by default once it is paid; the caller owns the
 * value and hears of a new choice through `onChange`.
 */
import { SALE_RECEIPT_METHODS, type SaleReceiptMethod } from '../../../common/sale/posPageSettings'
import { Select } from '../../ui/controls/Select'

interface SaleReceiptSettingsFieldProps {
  value: SaleReceiptMethod
  onChange: (value: SaleReceiptMethod) => void
}

export function SaleReceiptSettingsField(field: SaleReceiptSettingsFieldProps) {
  return (
    <Select
      label="Default receipt after payment"
      help="Applies to this branch. Other receipt options stay available after payment."
      options={SALE_RECEIPT_METHODS}
      {...field}
    />
  )
}
