/*
 * Draws the card of one load list row and ties its parts together. Costs are computed afresh from
 * the row and its rates on each render, and go to the clearance chips, Metrics and RowDetails
 * alike, so those agree with one another. Changes to rates run through one useRateEditor, shared
 * by the chips and the fields in Metrics. Whether the card is expanded is for the owner to decide
 * through actions, while the card itself remembers whether the details are open.
 */
import { type ReactNode, useRef, useState } from 'react'
import {
  computeLandedCosts,
  type RatePatch,
  type RowRateSettings,
  shouldUseOriginalCost,
} from '../../../../common/imports/landedCosts'
import type { LoadListRow } from '../../../../common/imports/loadList'
import { Chip } from '../../../ui/controls/Chip'
import { Message } from '../../../ui/form/Message'
import type { SourceFile } from '../viewer/ExcelWorksheetViewer'
import { RowPhotoViewer } from '../viewer/RowPhoto'
import { asNumber, asRupees } from './figures'
import { Cover, Metrics } from './Metrics'
import { RowDetails } from './RowDetails'
import { type RowActions, RowPanel } from './RowPanel'
import { useRateEditor } from './useRateEditor'

/** What a card tells of a row. */
export interface CardFacts {
  /** With the columns mapped. */
  row: LoadListRow
  file: SourceFile
  /**
   * Units still to import. The card takes the imported units to be row.quantity less this.
   */
  remaining: number
  rates: RowRateSettings
  /**
   * When units are imported but this is missing or empty, the card says that the code is pending.
   */
  linkedCode?: string
  /**
   * Not shown as it stands: shouldUseOriginalCost weighs it with the exchange rate and the costs
   * to decide whether the box is ticked.
   */
  useOriginalCost?: boolean
}

interface LoadListCardProps extends CardFacts {
  busy?: boolean
  /** Left out: the card only shows the row that is being imported. */
  actions?: RowActions & {
    expanded: boolean
    onToggle: () => void
    onOriginalCostChange: (isChosen: boolean) => void
    onSaveRowRates: (values: RatePatch) => Promise<unknown>
  }
  children?: ReactNode
}

/**
 * Shown as the tooltip of the original cost box when that cost is null, which is also when the box
 * is disabled.
 */
const LACKS_ORIGINAL_COST =
  'Original cost needs a valid clearance amount or T.CBM, quantity and original exchange rate.'

/** One item of a load list: what it is, what it costs landed, and how much of it is still to import. */
export function LoadListCard(props: LoadListCardProps) {
  const { row, file, remaining, rates, linkedCode, useOriginalCost, busy, actions, children } = props
  const costs = computeLandedCosts(row, rates.exchangeRate, rates.calculator)
  // Hooks may not be called conditionally, so an editor is made even for a card without actions;
  // Metrics is then not given it. Its fault appears on the card only while no rate field is open,
  // because an open field shows the fault itself.
  const editor = useRateEditor(rates, costs, actions?.onSaveRowRates)
  const card = useRef<HTMLElement>(null)
  const [hasDetails, setDetails] = useState(false)
  // Without actions there is nobody to expand the card, so it counts as expanded.
  const isExpanded = actions?.expanded ?? true
  // Forgets the details when the card is collapsed, so that it opens without them next time.
  // Setting state while rendering is allowed here because the condition is false on the next pass;
  // without the hasDetails test it would loop.
  if (hasDetails && !isExpanded) setDetails(false)

  // With 120 units in the row and 45 remaining, 75 are imported. At 0 or less the line about
  // imported units is left out.
  const imported = row.quantity - remaining
  const toggleDetails = () => setDetails(!hasDetails)
  // Spread onto the covers of the heading and of the packing figures, so both do the same. With
  // actions they expand or collapse the card; without, the card stays open and they show or hide
  // the details.
  const toggle = {
    'aria-expanded': actions ? isExpanded : hasDetails,
    disabled: busy,
    onClick: actions?.onToggle ?? toggleDetails,
  }
  // A measure of null disables its chip, since clearance cannot be reckoned on a missing figure.
  // Without actions the chips get no click handler and merely show the basis in use.
  const bases = [
    ['cbm', 'T.CBM', costs.totalCbm],
    ['kg', 'T.GW', costs.totalGrossWeight],
  ] as const

  // Collapsing removes RowPanel and whatever had the focus in it, so the focus moves to the cover
  // over the packing figures, which stays. It is found by the start of its label in Metrics:
  // reword that label and this has to follow, or the focus is lost.
  function collapse() {
    actions?.onToggle()
    card.current?.querySelector<HTMLElement>('[aria-label^="View details"]')?.focus()
  }

  return (
    <article
      ref={card}
      aria-label={`${row.product_name} ${row.code}`}
      className="ui-card @container grid grid-cols-1 gap-3"
    >
      <div className="flex gap-3">
        <RowPhotoViewer
          imagePath={row.imagePath}
          name={row.product_name}
          load={file.loadPhoto}
          className="size-18"
        />
        <div className="flex min-w-0 flex-1 flex-wrap items-start justify-between gap-2">
          <div className="relative min-w-0 flex-1 basis-52 px-1 [overflow-wrap:anywhere]">
            <p className="text-xs text-muted">
              {file.name} · {row.sheetName}
            </p>
            <h2 className="font-semibold">{row.product_name}</h2>
            <p className="text-sm text-muted">
              Item no <span className="text-ink">{row.code}</span>
              {row.order_number && ` · ${row.order_number}`}
            </p>
            <Cover {...toggle} aria-label={`Expand ${row.product_name} ${row.code}`} />
          </div>
          <fieldset aria-label={`Clearance basis for ${row.code}`} className="flex min-w-0 flex-wrap gap-1.5">
            {bases.map(([basis, name, measure]) => (
              <Chip
                key={basis}
                on={costs.clearanceBasis === basis}
                disabled={busy || editor.isSaving || measure === null}
                onClick={actions && (() => editor.chooseBasis(basis))}
              >
                {name} {asNumber(measure)}
              </Chip>
            ))}
          </fieldset>
        </div>
      </div>
      <Message isFault>{!editor.edit && editor.fault}</Message>
      <Metrics
        {...{ row, costs, busy, toggle }}
        exchangeRate={rates.exchangeRate}
        editor={actions && editor}
      />
      <div className="flex flex-wrap items-center gap-x-4 gap-y-1 text-sm">
        <p className="font-semibold tabular-nums">{asNumber(remaining)} units remaining</p>
        {imported > 0 && (
          <p className="text-muted">
            Imported {asNumber(imported)} units · Product code:{' '}
            {linkedCode || 'Pending sync — local product linked'}
          </p>
        )}
        {actions && (
          <label
            className="ml-auto flex min-h-control items-center gap-2"
            title={
              costs.originalUnitCost === null
                ? LACKS_ORIGINAL_COST
                : `Average cost: ${asRupees(costs.originalUnitCost)}`
            }
          >
            <input
              type="checkbox"
              className="ui-check"
              aria-label={`Import original cost for ${row.code}`}
              checked={shouldUseOriginalCost({ useOriginalCost }, rates.exchangeRate, costs)}
              disabled={busy || actions.importDisabled || costs.originalUnitCost === null}
              onChange={event => actions.onOriginalCostChange(event.target.checked)}
            />
            Import original cost
          </label>
        )}
      </div>
      {isExpanded && (
        <RowPanel
          {...{ row, file, busy, actions }}
          isBegun={Boolean(linkedCode) || imported > 0}
          onToggleDetails={toggleDetails}
          onCollapse={collapse}
          details={
            hasDetails && (
              <RowDetails
                {...{ row, costs, remaining, linkedCode }}
                originalRate={rates.calculator.originalRate}
              />
            )
          }
        />
      )}
      {children}
    </article>
  )
}
