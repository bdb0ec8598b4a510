/*
 * Turns the visible groups of the catalogue state into a grid of cards, with notices for faults,
 * loading and empty lists. The state is read through a deferred value, so a render may still show
 * the groups of the previous query or grouping. From these groups it works out which one a
 * searched code should open, and `GroupCard` picks the kind of card by grouping and number of
 * rows. When more groups exist, `LoadMore` calls `showMore` as the end of the list comes near, and
 * the longer list flows back in through the same state.
 */
import { memo, useDeferredValue, useEffect, useMemo, useRef } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { Product } from '../../../data/products/product'
import { useRecordsComing } from '../../../storage/live/useRecordsComing'
import { Button } from '../../../ui/controls/Button'
import { box } from '../../../ui/controls/icons'
import { Spinner } from '../../../ui/controls/Spinner'
import { Message } from '../../../ui/form/Message'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { scrollAreaOf } from '../../../ui/lists/useGrowingWindow'
import { notePress } from '../cards/keepInPlace'
import { ProductCard } from '../cards/ProductCard'
import { type Groups, useCatalogue } from '../catalogueState'
import type { GroupBy } from '../model/filters'
import { refresh } from '../model/followCatalogue'
import { FAVORITE_PIN } from '../model/groupProducts'
import { showMore, useScreen } from '../screenState'
import { AttributeGroupCard } from './AttributeGroupCard'
import { FarCard, useRoomsOfCards } from './FarCard'
import { ClusterCard, NameGroupCard } from './NameGroupCard'
import { CARD_GRID } from './RecordsPanel'
import { buildVariantOptions, findActiveOption, isExactCodeMatch } from './variantOptions'

/**
 * Shown when the catalogue has no products. `NONE_PASSES` is for a catalogue that has some, none
 * of which pass the search or filters.
 */
const EMPTY = { icon: box, title: 'No Products Found', text: 'Start by adding your first product' }
const NONE_PASSES = { ...EMPTY, text: 'Try adjusting search or filters' }
/**
 * Extends the watched area by 560 px above and below, so that loading starts before the button is
 * in sight.
 */
const LOAD_AHEAD = '560px 0px'

/** The list itself: a card for each product or group. */
export const ProductGroupGrid = memo(function ProductGroupGrid() {
  // Deferred: new cards are worked out in slices, and a key that is pressed meanwhile is drawn first.
  const { groups, groupBy, query, error, hasMore, isLoading, hasProducts } = useDeferredValue(
    useCatalogue(
      useShallow(({ visibleGroups, groupBy, query, error, hasMore, listed, products }) => ({
        ...{ groups: visibleGroups, groupBy, query, error, hasMore },
        isLoading: !listed,
        hasProducts: !!products?.length,
      })),
    ),
  )
  const areComing = useRecordsComing(!hasProducts)
  const grid = useRef<HTMLDivElement>(null)
  useRoomsOfCards(grid, [...groups.keys()])
  // The filter changes at once and the deferred `groupBy` follows later. While they differ, the
  // old cards stay and the status line explains the wait.
  const isGrouping = useScreen(state => state.filters.groupBy === 'name') && groupBy !== 'name'
  const searchedKey = useMemo(() => findSearchedGroup(groups, groupBy, query), [groups, groupBy, query])

  return (
    <div className="grid grid-cols-1 gap-space">
      {error && groups.size > 0 && <Message isFault>{error}</Message>}
      {isGrouping && groups.size > 0 && (
        <p role="status" className="flex items-center gap-2 text-sm text-muted">
          <Spinner size={14} /> Loading grouped products…
        </p>
      )}
      {groups.size === 0 && (
        <ListNotice
          status={error ? 'error' : isLoading || areComing ? 'loading' : 'ready'}
          loadingText="Loading products..."
          faultTitle={error ?? undefined}
          onRetry={refresh}
          empty={hasProducts ? NONE_PASSES : EMPTY}
        />
      )}
      {/* Dense, so that the cards after an open group fill its row before its records begin. */}
      <div ref={grid} className={`${CARD_GRID} grid-flow-dense contain-layout`} onClickCapture={notePress}>
        {[...groups].map(([key, rows]) => (
          <FarCard key={key} name={key}>
            <GroupCard name={key} {...{ rows, groupBy }} opensItself={key === searchedKey} />
          </FarCard>
        ))}
      </div>
      {hasMore && <LoadMore groups={groups} />}
    </div>
  )
})

/** The first group in which the row with the searched code would lie hidden among others. */
function findSearchedGroup(groups: Groups, groupBy: GroupBy, query: string): string | undefined {
  // Without a query no group opens by itself.
  if (!query) return
  for (const [key, rows] of groups) {
    // A group of one row hides nothing. By name, only the option picked for the query counts: if
    // it holds a single row, the group stays closed, and with two or more its key is returned.
    if (rows.length === 1 || !rows.some(row => isExactCodeMatch(row, query))) continue
    const shown =
      groupBy === 'name' ? findActiveOption(buildVariantOptions(rows), rows, query)?.products : rows
    if (shown && shown.length > 1) return key
  }
}

interface GroupCardProps {
  name: string
  rows: readonly Product[]
  groupBy: GroupBy
  /**
   * True for one card at most. As a boolean instead of the searched key, it lets `memo` skip the
   * cards for which nothing changed.
   */
  opensItself: boolean
}

const GroupCard = memo(function GroupCard({ name, rows, groupBy, opensItself }: GroupCardProps) {
  const only = rows.length === 1 ? rows[0] : undefined
  if (groupBy === 'name' || groupBy === 'none') {
    if (only) return <ProductCard product={only} />
    const Card = groupBy === 'name' ? NameGroupCard : ClusterCard
    return <Card {...{ rows, opensItself }} />
  }
  // A single pinned favorite is drawn as a plain product. Other groups by attribute keep their
  // group card even with one row, and are not told of `opensItself`.
  if (only && name.includes(FAVORITE_PIN)) return <ProductCard product={only} />
  return <AttributeGroupCard kind={groupBy} {...{ name, rows }} />
})

/** Presses itself when it comes near, once for each list. */
function LoadMore({ groups }: { groups: Groups }) {
  const button = useRef<HTMLButtonElement>(null)
  // An observer reports once as soon as it starts. Each new `groups` therefore gets a fresh one,
  // which loads again if the button is still near after the last batch.
  useEffect(() => {
    if (!button.current) return
    const observer = new IntersectionObserver(
      seen => {
        if (!seen.some(entry => entry.isIntersecting)) return
        // Stops before asking for more, so that further sightings cannot enlarge the same list
        // twice.
        observer.disconnect()
        showMore()
      },
      { root: scrollAreaOf(button.current), rootMargin: LOAD_AHEAD },
    )
    observer.observe(button.current)
    return () => observer.disconnect()
  }, [groups])
  // The button is excluded as a scroll anchor. Otherwise the browser could hold it in place while
  // cards are added above it, and it would stay near and go on loading.
  return (
    <Button
      ref={button}
      variant="quiet"
      className="justify-self-center [overflow-anchor:none]"
      onClick={showMore}
    >
      Load more products
    </Button>
  )
}
