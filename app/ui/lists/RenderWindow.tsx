import { Fragment, type ReactNode } from 'react'
import { Button } from '../controls/Button'
import { useGrowingWindow } from './useGrowingWindow'

interface RenderWindowProps<Item> {
  items: readonly Item[] | null | undefined
  initialCount?: number
  step?: number
  getKey?: (item: Item, index: number) => string | number
  renderItem: (item: Item, index: number, key: string | number) => ReactNode
  /** Drawn below while items remain, for example "300 of 4,120". */
  renderMore?: (shown: number, total: number) => ReactNode
  /** Another key starts from the top again; without one, any change of the list does. */
  resetKey?: unknown
  rootMargin?: string
}

const NO_ITEMS: never[] = []

/** A long list, drawn as far as it was scrolled to. */
export function RenderWindow<Item>(props: RenderWindowProps<Item>) {
  const { getKey = (_, index) => index, renderItem, renderMore, initialCount = 300, step = 200 } = props
  const items = props.items ?? NO_ITEMS
  const { resetKey, rootMargin } = props
  const list = useGrowingWindow({ items, initialCount, step, resetKey, rootMargin })
  if (items.length === 0) return null

  return (
    <>
      {items.slice(0, list.shown).map((item, index) => {
        const key = getKey(item, index)
        return <Fragment key={key}>{renderItem(item, index, key)}</Fragment>
      })}
      {list.hasMore && (
        <>
          <div ref={list.marker} className="ui-marker" aria-hidden={list.canObserve}>
            {!list.canObserve && (
              <Button variant="quiet" onClick={list.showMore}>
                Load more
              </Button>
            )}
          </div>
          {renderMore?.(list.shown, items.length)}
        </>
      )}
    </>
  )
}
