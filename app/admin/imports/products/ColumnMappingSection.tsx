/*
 * Lets the user say which file column fills which product field, and shows what would come of it.
 * Each choice goes to `tool.remap`, which stores it, withdraws the confirmation and builds a new
 * review; that review comes back as a prop with the errors, the products and the count of negative
 * stock. When it has no errors, the user can confirm it, and that confirmation is what the import
 * button waits for. Until a new review is ready, the preview still shows the previous one, while
 * the selects already show the new choice.
 */
import { useStore } from 'zustand'
import { type ImportProduct, PRODUCT_IMPORT_FIELDS } from '../../../../common/console/productImport'
import { cellText } from '../../../../common/console/sheets'
import { formatQuantity } from '../../../../common/money'
import { Button } from '../../../ui/controls/Button'
import { Select } from '../../../ui/controls/Select'
import { Message } from '../../../ui/form/Message'
import { formatWholeNumber } from '../../console/format'
import { Fields, Note, SheetTable, Step } from '../parts'
import type { ProductImport } from './productImport'
import type { ImportReview } from './review'

/**
 * `as const` keeps the values as the literals 'keep' and 'zero', so the select's choice can go to
 * `remap` without a cast.
 */
const NEGATIVE_STOCK = [
  { value: 'keep', label: 'Keep as in file (e.g. -3 stays -3)' },
  { value: 'zero', label: 'Change negative stock to 0 (e.g. -3 becomes 0)' },
] as const

/** Prices and costs are stored with their fractions of a cent, so the preview shows those too. */
const unitPrice = new Intl.NumberFormat(undefined, { minimumFractionDigits: 2, maximumFractionDigits: 4 })

/**
 * Built once from the field list, so the preview has the same fields in the same order as the
 * selects above it.
 */
const PREVIEW_COLUMNS = PRODUCT_IMPORT_FIELDS.map(({ id, label, isNumber }) => ({
  title: label,
  number: isNumber,
  // The computed key takes out of the product just the value of this column's field.
  cell({ [id]: value }: ImportProduct) {
    // Text is shown as it is. A missing value becomes a dash, but an empty string stays empty,
    // since `??` only catches null and undefined.
    if (typeof value !== 'number') return value ?? '—'
    // NaN is of type number and would otherwise be printed as "NaN".
    if (Number.isNaN(value)) return '—'
    // Stock is a quantity, the other numbers are unit prices: 12.5 shows as 12.50 and 1.2345 keeps
    // its four digits, with the separators of the browser's locale.
    return id === 'initial_stock' ? formatQuantity(value) : unitPrice.format(value)
  },
}))

export function ColumnMappingSection({
  tool,
  review,
  disabled,
}: {
  tool: ProductImport
  review: ImportReview
  disabled: boolean
}) {
  // `mapping` and `negativeStock` are the current choices, while `review` may belong to earlier
  // ones as long as `isReviewing` is true.
  const { rows, columns, mapping, negativeStock, isConfirmed, isReviewing } = useStore(tool.store)
  const { errors, products, negativeStockCount } = review
  // Headings alone can be unclear, so each choice also shows the first row's cell, cut to 40
  // characters.
  const choices = columns.map(({ id, label }) => ({
    value: id,
    label: `${label} — ${cellText(rows[0], id).slice(0, 40)}`,
  }))

  // An unmapped field has the value '', which matches the first option. A change passes on a copy
  // of the whole mapping, because the store merges only the top level and would otherwise lose the
  // other fields. The error count covers all errors, though six at most are listed. Confirming
  // uses `tool.set` and not `remap`, which would clear the confirmation again.
  return (
    <Step title="Match file columns to your Products table" name="Match file columns to product fields">
      <Note>
        Each Products field below receives the file column you select. * Required. Choose unit prices/costs,
        not total values. Business and branch come from your selection above. Missing categories are created
        from the sheet in the selected business; existing names are reused. Item codes must be unique;
        existing products are not overwritten.
      </Note>
      <Fields>
        {PRODUCT_IMPORT_FIELDS.map(({ id, label, required, fills = id }) => (
          <Select
            key={id}
            label={
              <>
                <span className="sr-only">File column for </span>
                {label}
                {required && ' *'} <code className="font-normal text-muted text-xs">{fills}</code>
              </>
            }
            disabled={disabled}
            options={[
              { value: '', label: required ? 'Select a column' : 'Do not import this field' },
              ...choices,
            ]}
            value={mapping[id] ?? ''}
            onChange={column => tool.remap({ mapping: { ...mapping, [id]: column } })}
          />
        ))}
        <Select
          label="Negative stock quantities"
          disabled={disabled}
          options={NEGATIVE_STOCK}
          value={negativeStock}
          onChange={negativeStock => tool.remap({ negativeStock })}
        />
      </Fields>
      <Note role="status">
        {formatWholeNumber(negativeStockCount)} rows with negative stock —{' '}
        {negativeStock === 'zero'
          ? 'these quantities will be imported as 0.'
          : 'these quantities will be imported as they are.'}{' '}
        Applies only to opening stock; prices and costs must be non-negative. Preview and totals use this
        choice.
      </Note>
      {errors.length > 0 && (
        <Message isFault>
          <strong>Fix {errors.length} mapping/data issue(s) before importing.</strong>
          <span className="block whitespace-pre-line">{errors.slice(0, 6).join('\n')}</span>
        </Message>
      )}
      <h4 className="text-sm font-semibold">
        Database preview — first {Math.min(5, products.length)} products
      </h4>
      {products.length > 0 && (
        <SheetTable label="Database preview" rows={products.slice(0, 5)} columns={PREVIEW_COLUMNS} />
      )}
      <div className="flex flex-wrap items-center gap-3">
        <Button
          variant={isConfirmed ? 'quiet' : 'primary'}
          busy={isReviewing}
          disabled={disabled || isConfirmed || errors.length > 0}
          onClick={() => tool.set({ isConfirmed: true })}
        >
          {isConfirmed ? 'Mapping confirmed' : 'Confirm mapping'}
        </Button>
        <Note role="status">
          {isConfirmed
            ? 'Ready to import the mapped products.'
            : 'Review this preview, then confirm the mapping.'}
        </Note>
      </div>
    </Step>
  )
}
