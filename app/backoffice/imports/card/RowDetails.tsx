/*
 * Writes out the sums behind a card's figures, and beneath them the spreadsheet rows they came
 * from. The results are taken ready-made from the costs that the card computed; only the units
 * already imported are worked out here. The clearance share is put into words once and used in two
 * of the sums, so both show the same division. SourceValues is exported and leaves the naming of
 * each cell to its caller.
 */
import type { ReactNode } from 'react'
import type { LandedCostBreakdown } from '../../../../common/imports/landedCosts'
import { isBalanceField, type LoadListRow, type SourceField } from '../../../../common/imports/loadList'
import { Facts } from '../../../ui/lists/Facts'
import { asMoney, asNumber, asRupees, clearanceSourceOf, ratesOf } from './figures'

interface RowDetailsProps {
  row: LoadListRow
  costs: LandedCostBreakdown
  remaining: number
  linkedCode?: string
  /**
   * Only printed in the sum; a missing or empty one shows as a dash.
   */
  originalRate?: string
}

/** How the figures of a card came about, so that they can be checked on paper. */
export function RowDetails({ row, costs, remaining, linkedCode, originalRate }: RowDetailsProps) {
  // A quantity override means that the row is tracked by a total other than the sheet's. Both are
  // then listed, so that the difference can be seen.
  const isTracked = Boolean(row.sourceQuantityOverride)
  // Divides by the sheet's own quantity when there is one, not by the tracked total. With a
  // clearance of 6,000, a sheet quantity of 120 and a tracked total of 80 it shows 6,000 ÷ 120,
  // which is 50 per unit. Only null or undefined falls back to row.quantity; a 0 would be printed.
  const shared = `${asMoney(costs.clearanceTotal)} ÷ ${asNumber(row.originalSheetQuantity ?? row.quantity)}`
  // With that clearance share of 50, a price of 10 and an original rate of 45, the original cost
  // sum reads 50 + (10 × 45), which makes 500. Facts that do not apply are passed as false; the
  // double negation turns an empty code into false as well, instead of handing on an empty text.
  return (
    <section
      aria-label={`Full spreadsheet details for ${row.code}`}
      className="grid gap-5 text-sm @2xl:grid-cols-3"
    >
      <Part title="Quantity & import balance">
        <Facts
          facts={[
            [isTracked ? 'Tracked import total' : 'Total in sheet', asNumber(row.quantity)],
            isTracked && ['Original sheet quantity', asNumber(row.originalSheetQuantity)],
            ['Already imported', asNumber(row.quantity - remaining)],
            ['Remaining', asNumber(remaining)],
            !!linkedCode && ['Product code', linkedCode],
          ]}
        />
      </Part>
      <Part title="Clearance charges">
        <p className="text-muted">
          {clearanceSourceOf(costs)}. Rate / basis: {ratesOf(costs)}. Total clearance charge:{' '}
          {asRupees(costs.clearanceTotal)}.
        </p>
        <p className="tabular-nums">
          {shared} = {asRupees(costs.clearancePerUnit)} per unit
        </p>
      </Part>
      <Part title="Original cost calculation">
        <p className="text-muted">Clearance total ÷ total quantity + original sheet price × original rate</p>
        <p className="tabular-nums">
          {shared} + ({asMoney(costs.price)} × {originalRate || '—'}) = {asRupees(costs.originalUnitCost)}
        </p>
        <p className="text-muted">
          This calculation uses the full sheet quantity, including units already imported.
        </p>
      </Part>
      <div className="col-span-full">
        <Part title="All spreadsheet row details">
          {row.sourceRows.map(source => (
            <SourceValues
              key={source.row}
              title={`Spreadsheet row ${source.row}`}
              fields={source.fields}
              termOf={({ label, column }) => `${label} (${column})`}
            />
          ))}
        </Part>
      </div>
    </section>
  )
}

function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="grid grid-cols-1 content-start gap-2">
      <h3 className="font-semibold">{title}</h3>
      {children}
    </div>
  )
}

interface SourceValuesProps {
  title: string
  fields: readonly SourceField[]
  /**
   * Names a cell. RowDetails adds the column to the label, so that two columns with the same
   * heading can be told apart.
   */
  termOf: (field: SourceField) => string
}

/** The supplier's cells of one row, without the columns that we write ourselves. */
export function SourceValues({ title, fields, termOf }: SourceValuesProps) {
  // Balance columns are dropped before anything is drawn, and an empty cell shows a dash so that
  // its label is not left alone. The column is the key, so it must not occur twice within one list
  // of fields.
  return (
    <div className="rounded-control border border-line p-3 text-sm">
      <h4 className="mb-2 font-semibold">{title}</h4>
      <dl className="grid grid-cols-[repeat(auto-fill,minmax(7.5rem,1fr))] gap-x-4 gap-y-2 [overflow-wrap:anywhere]">
        {fields
          .filter(field => !isBalanceField(field))
          .map(field => (
            <div key={field.column}>
              <dt className="text-xs text-muted">{termOf(field)}</dt>
              <dd>{field.value || '—'}</dd>
            </div>
          ))}
      </dl>
    </div>
  )
}
