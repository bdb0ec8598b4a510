/*
 * Draws rows that belong together as one card, either as a plain cluster with its stock combined
 * or as a name group with a chip for each option. Rows lead to options, the active option to its
 * records, and the records to the panel below the card. The open state and the chosen row live in
 * the shared group choices under the same `rows`, so both cards must read and write them with that
 * array. The search query takes part as well: it marks exact code matches, helps to find the
 * active option and tells the panel where to begin.
 */
import { useId, useMemo } from 'react'
import { formatQuantity } from '../../../../common/money'
import type { Product } from '../../../data/products/product'
import { getProductImageUrls } from '../../../data/products/productImageUrls'
import { State } from '../../../ui/controls/State'
import { combinedStockTone } from '../cards/CardFigures'
import { CardFrame, CardName, VariantBadge } from '../cards/CardFrame'
import { PHOTO_BOX, Photo, SelectionBox, useIsSelected, useRename } from '../cards/cardControls'
import { keepInPlace } from '../cards/keepInPlace'
import { ProductCard } from '../cards/ProductCard'
import { ProductMetaLine } from '../cards/ProductMetaLine'
import { useCatalogue } from '../catalogueState'
import { useScreen } from '../screenState'
import { Chips, DuplicateRecordsIcon, OptionChip } from './chips'
import { combinedStockOf } from './clusters'
import { chooseRow, setGroupOpen, useGroupChoices } from './groupChoices'
import { ClusterFigures, GroupTotals, OpenHint } from './groupFigures'
import { countOf, RecordsPanel } from './RecordsPanel'
import {
  buildVariantOptions,
  combinedOption,
  findActiveOption,
  inRepresentativeOrder,
  isExactCodeMatch,
  tidyName,
  type VariantOption,
} from './variantOptions'

interface GroupProps {
  rows: readonly Product[]
  /** It holds the code that was searched for. */
  opensItself: boolean
}

/**
 * The first row names the whole group. A name that is missing or empty after tidying gets the
 * substitute.
 */
const nameOf = (rows: readonly Product[]) => tidyName(rows[0]?.product_name) || 'Unnamed product'

/** The rows in the order in which they are listed, and which of them have the searched code. */
function useRecords(rows: readonly Product[]) {
  const query = useCatalogue(state => state.query)
  const stockChanges = useCatalogue(state => state.stockChanges)
  // `stockChanges` is not read inside; it is a dependency so that the records are put in order
  // again when stock changes under the same rows.
  return useMemo(() => {
    const records = inRepresentativeOrder(rows)
    // Without a query nothing is compared, so no row counts as a match.
    const matches = query ? records.filter(row => isExactCodeMatch(row, query)) : []
    // The index refers to the ordered records, not to `rows`. With records A, B, C of which B and
    // C match, the count is 2 and the index 1. Without a match the index is undefined, which
    // differs from 0, the first record.
    return { records, exactCount: matches.length, initialIndex: matches[0] && records.indexOf(matches[0]) }
  }, [rows, query, stockChanges])
}

/** Several rows of one article as one card, with their stock together. */
export function ClusterCard({ rows, opensItself }: GroupProps) {
  const [name, panelId] = [nameOf(rows), useId()]
  const { label } = combinedOption(rows)
  const { isOpen } = useGroupChoices(rows, { opensItself })
  const { records, exactCount, initialIndex } = useRecords(rows)
  const isSelected = useIsSelected(rows)
  const showImages = useScreen(state => state.filters.showImages)
  // The first in listed order lends its photo and meta line to the card. The default covers a
  // cluster without rows.
  const [first = {}] = records
  // Serves both the frame and the name, so pressing either opens or closes the panel.
  const toggle = () => keepInPlace(() => setGroupOpen(rows, !isOpen))
  return (
    <>
      <CardFrame label={`${name} combined details`} {...{ isOpen, isSelected }} onPress={toggle}>
        <div className="flex min-h-14.75 items-start gap-3">
          <SelectionBox rows={rows} name={`Select all records of ${name}`} />
          {showImages && (
            <span className={PHOTO_BOX}>
              <Photo address={getProductImageUrls(first)[0]} name="" />
            </span>
          )}
          <div className="min-w-0 flex-1">
            <CardName
              {...{ name, isOpen }}
              end={<VariantBadge>{label}</VariantBadge>}
              controls={panelId}
              onPress={toggle}
            />
            <OpenHint isOpen={isOpen}>
              {exactCount > 0 && (
                <State tone="good">{countOf(exactCount, 'exact match', 'exact matches')}</State>
              )}
            </OpenHint>
          </div>
          <DuplicateRecordsIcon count={rows.length} />
        </div>
        <ProductMetaLine product={first} />
        <ClusterFigures rows={rows} />
      </CardFrame>
      {isOpen && <RecordsPanel id={panelId} groupName={name} {...{ label, records, initialIndex }} />}
    </>
  )
}

/** All rows of one name: a chip for each variant or price, and what lies under the chosen one. */
export function NameGroupCard({ rows, opensItself }: GroupProps) {
  const [name, panelId] = [nameOf(rows), useId()]
  // Also the key of the chip row, so each new query mounts the chips afresh and drops whatever
  // state they held.
  const query = useCatalogue(state => state.query)
  const choices = useGroupChoices(rows, { opensItself, isSearched: query !== '' })
  const options = useMemo(() => buildVariantOptions(rows), [rows])
  // There is always an active option: when none is found, all rows are combined into one. That one
  // is not among `options`, and as chips are compared by identity, none of them is then marked.
  const active = useMemo(
    () => findActiveOption(options, rows, query, choices.chosen) ?? combinedOption(rows),
    [options, rows, query, choices.chosen],
  )
  // Covers the active option only, so the panel and its starting index change with the chosen
  // chip. The selection box and renaming still work on all rows.
  const { records, initialIndex } = useRecords(active.products)
  const isSelected = useIsSelected(rows)
  const rename = useRename(name, rows)
  // An option with a single record needs no panel: its product card is drawn inside the frame
  // instead.
  const only = records.length === 1 ? records[0] : undefined
  // The stored open state may stay true while a single record is shown. Choosing an option with
  // several records then shows the panel again.
  const isOpen = choices.isOpen && !only
  // Left undefined for a single record, so that neither the frame nor the name has anything to
  // open.
  const toggle = only ? undefined : () => keepInPlace(() => setGroupOpen(rows, !isOpen))
  // Describes the whole group whichever chip is active: five rows under three variants count as 3
  // options and 5 records.
  const counts = `${countOf(options.length, 'option')} · ${countOf(rows.length, 'separate record')}`

  // Choosing and opening happen within one `keepInPlace`, so the place is kept across both
  // changes.
  const choose = ({ products }: VariantOption) =>
    keepInPlace(() => {
      // The choice is stored as a row, not as an option. The first row in representative order
      // stands for the option, and `findActiveOption` leads from it back to the chip.
      chooseRow(rows, inRepresentativeOrder(products)[0] ?? {})
      // Picking a chip opens the group, even if it was closed before.
      setGroupOpen(rows, true)
    })

  return (
    <>
      <CardFrame
        label={`${name} combined details`}
        className="row-span-2"
        {...{ isOpen, isSelected }}
        onPress={toggle}
      >
        <div className="flex items-start gap-3">
          <SelectionBox rows={rows} name={`Select all records of ${name}`} />
          <div className="min-w-0" title={`${name} · ${counts}`}>
            <CardName
              name={name}
              isOpen={only ? undefined : isOpen}
              controls={panelId}
              onPress={toggle}
              onRename={rename}
            />
            <p className="text-xs leading-5 text-muted">{counts}</p>
          </div>
        </div>
        <Chips
          key={query}
          label={`Variants and combined display stock for ${name}`}
          items={options}
          active={active}
          renderChip={option => (
            <VariantChip key={option.key} option={option} isOn={option === active} onChoose={choose} />
          )}
        />
        <div className="mt-1 grid grid-cols-1 gap-2 border-t border-line pt-3">
          {only ? (
            <ProductCard product={only} groupName={name} isBare />
          ) : (
            <>
              {active.isDuplicate && <GroupTotals option={active} />}
              <OpenHint isOpen={isOpen} />
            </>
          )}
        </div>
      </CardFrame>
      {isOpen && (
        <RecordsPanel id={panelId} label={active.label} groupName={name} {...{ records, initialIndex }} />
      )}
    </>
  )
}

interface VariantChipProps {
  option: VariantOption
  isOn: boolean
  onChoose: (option: VariantOption) => void
}

/**
 * Gets the whole option back through `onChoose`, so that one handler in the group serves all
 * chips.
 */
function VariantChip({ option, isOn, onChoose }: VariantChipProps) {
  const { label, products, isDuplicate } = option
  // The selector ignores the state it could receive and returns one number for all products of the
  // option. Two duplicate records therefore show a single stock, with an icon giving their count.
  const stock = useCatalogue(() => combinedStockOf(products))
  return (
    <OptionChip {...{ label, isOn }} title={label} onClick={() => onChoose(option)}>
      <span className={combinedStockTone(stock)}>
        <span className="sr-only">Stock </span>
        {formatQuantity(stock)}
        {isDuplicate && <span className="sr-only"> · {products.length} duplicate records</span>}
      </span>
      {isDuplicate && <DuplicateRecordsIcon count={products.length} />}
    </OptionChip>
  )
}
