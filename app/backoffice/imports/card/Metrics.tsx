/*
 * Shows nine figures of a row in three groups and lets up to three of the rates behind them be
 * edited in place. A tile turns into a RateField when the shared RateEditor says that its kind is
 * open, so only one field is open at a time. Typed text, saving and faults live in that editor,
 * not here; RateField passes typing, blur and keys on to it. Without an editor the same tiles are
 * plain text.
 */
import { type ComponentProps, type ReactNode, useRef } from 'react'
import type { LandedCostBreakdown } from '../../../../common/imports/landedCosts'
import type { LoadListRow } from '../../../../common/imports/loadList'
import { classes } from '../../../ui/classes'
import { Icon } from '../../../ui/controls/Icon'
import { edit as pencil } from '../../../ui/controls/icons'
import { TypedFigureField } from '../../../ui/form/TypedFigureField'
import { asMoney, asNumber, asRupees, clearanceSourceOf, ratesOf } from './figures'
import type { RateEditor, RateKind } from './useRateEditor'

/** Makes a button of the positioned element around it, whose figures stay text for screen readers. */
export function Cover(props: ComponentProps<'button'>) {
  // The class comes after the props, so a caller cannot replace it. The button fills its nearest
  // positioned ancestor, so without relative on the parent it would spread over something larger.
  return (
    <button
      type="button"
      {...props}
      className="absolute inset-0 rounded-control enabled:hover:ring-1 enabled:hover:ring-muted"
    />
  )
}

interface MetricProps {
  title: string
  value: string
  /**
   * Serves as the tooltip and is also read out after the title by screen readers.
   */
  description?: string
  positive?: boolean
  onEdit?: () => void
  disabled?: boolean
  /**
   * Takes the place of the value. A false one, as editable gives for a closed field, leaves the
   * value showing.
   */
  editor?: ReactNode
}

/**
 * The pencil and the cover appear only while the tile can be edited and no field is open in it; a
 * cover left over an open field would catch its clicks.
 */
function LoadListMetric({ title, value, description, positive, onEdit, disabled, editor }: MetricProps) {
  return (
    <div
      title={description}
      className="relative flex min-w-0 flex-col justify-between rounded-control bg-raised px-2 py-1.5"
    >
      <p className="flex items-baseline justify-between gap-1 text-xs text-muted">
        {title}
        {description && <span className="sr-only">: {description}</span>}
        {onEdit && !editor && <Icon of={pencil} size={12} />}
      </p>
      {editor || (
        <p className={classes('text-sm font-semibold tabular-nums wrap-break-word', positive && 'text-good')}>
          {value}
        </p>
      )}
      {onEdit && !editor && <Cover aria-label={`Edit ${title}`} disabled={disabled} onClick={onEdit} />}
    </div>
  )
}

interface MetricsProps {
  row: LoadListRow
  costs: LandedCostBreakdown
  exchangeRate: string
  /** Left out: the rates are only shown. */
  editor?: RateEditor
  busy?: boolean
  toggle: ComponentProps<'button'>
}

/** A long figure widens its tile, and is never broken. */
const THREE = 'grid grid-cols-[repeat(3,minmax(min-content,1fr))] gap-1.5'

/** Packing, prices and clearance of a row, three figures each. */
export function Metrics({ row, costs, exchangeRate, editor, busy, toggle }: MetricsProps) {
  const packing = useRef<HTMLDivElement>(null)
  const open = editor?.edit?.kind
  // The first button among the packing figures is their cover. It is there whether or not a field
  // is open, so it can take the focus when a field closes.
  const leaveField = () => packing.current?.querySelector('button')?.focus()
  // Gives the props that make a tile editable. With no editor the result is undefined, and
  // spreading that adds nothing. If exchange is open, the exchange tile gets a RateField and the
  // others get false, so they keep their values.
  const editable = (kind: RateKind, label: string, unit?: string) =>
    editor && {
      onEdit: () => editor.open(kind),
      disabled: busy || editor.isSaving,
      editor: open === kind && <RateField {...{ editor, label, unit }} onLeave={leaveField} />,
    }
  // Used only when the clearance rate is a default one. A rate that came from the Excel file
  // offers no editing, because the spread below is then false.
  const clearanceLabel =
    costs.clearanceBasis === 'kg' ? 'Clearance rate per kg' : 'Missing clearance rate per CBM'

  // Cartons of 12 and 10 items read as 12 / 10, and an empty list as a dash. While the exchange
  // rate is being edited its tile leaves the old rate out of the title, so that it does not stand
  // beside the one being typed.
  return (
    <div className="grid gap-1.5 @4xl:grid-cols-[6fr_9fr_10fr]">
      <div ref={packing} className={classes('relative', THREE)}>
        <LoadListMetric title="CTN / cartons" value={asNumber(costs.cartons)} />
        <LoadListMetric title="Items per CTN" value={costs.perCarton.map(asNumber).join(' / ') || '—'} />
        <LoadListMetric
          title={row.sourceQuantityOverride ? 'Tracked quantity' : 'Total quantity'}
          value={asNumber(row.quantity)}
        />
        <Cover {...toggle} aria-label={`View details for ${row.product_name} ${row.code}`} />
      </div>
      <div className={THREE}>
        <LoadListMetric title="Price (RMB)" value={asMoney(costs.price)} />
        <LoadListMetric
          title={open === 'original' ? 'Original rate' : 'Original unit cost'}
          value={asRupees(costs.originalUnitCost)}
          {...editable('original', 'Original exchange rate')}
        />
        <LoadListMetric
          title={`Rs. × rate ${open === 'exchange' ? '' : exchangeRate || '—'}`}
          value={asRupees(costs.convertedPrice)}
          positive
          {...editable('exchange', 'Exchange rate after all costs')}
        />
      </div>
      <div className={THREE}>
        <LoadListMetric
          title="Clearance"
          description={`Total clearance charge: ${clearanceSourceOf(costs)}`}
          value={asRupees(costs.clearanceTotal)}
        />
        <LoadListMetric
          title="Rate / basis"
          description={
            costs.clearanceUsesDefault ? `Rate in ${costs.clearanceUnit}` : 'Rate and basis from Excel'
          }
          value={ratesOf(costs)}
          {...(costs.clearanceUsesDefault && editable('clearance', clearanceLabel, costs.clearanceUnit))}
        />
        <LoadListMetric
          title="Per unit"
          description="Clearance divided by original sheet quantity"
          value={asRupees(costs.clearancePerUnit)}
        />
      </div>
    </div>
  )
}

interface RateFieldProps {
  editor: RateEditor
  label: string
  unit?: string
  /** The keyboard has closed the field, and needs a place to go on from. */
  onLeave: () => void
}

/**
 * Leaving the field by any route commits through onBlur; the keys add a way to cancel and a place
 * for the focus to go.
 */
function RateField({ editor, label, unit, onLeave }: RateFieldProps) {
  return (
    <TypedFigureField
      label={label}
      hideLabel
      autoFocus
      kind="rate"
      value={editor.edit?.text ?? ''}
      help={unit}
      fault={editor.fault}
      readOnly={editor.isSaving}
      onChange={editor.type}
      onBlur={editor.commit}
      onKeyDown={async event => {
        // Other keys belong to the typing and pass through untouched.
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        // Both calls have to come before the await below, since by then the browser has finished
        // with the event. Stopping it keeps Escape from also closing something further out.
        event.preventDefault()
        event.stopPropagation()
        // A save under way can be neither cancelled nor sent a second time by key.
        if (editor.isSaving) return
        if (event.key === 'Escape') editor.cancel()
        else if (!(await editor.commit())) return
        // Reached after a cancel, or after a commit that reported success; a refused commit keeps
        // the focus in the field so that the figure can be mended. A mere blur doesn't come here,
        // so a click elsewhere keeps its own focus.
        onLeave()
      }}
    />
  )
}
