import { useLayoutEffect, useRef, useState } from 'react'
import { classes } from '../../../../ui/classes'
import { useMediaQuery } from '../../../../ui/page/useMediaQuery'
import type { NumericSuggestion } from './numericSuggestions'

const ROW_PX = 44
const ROWS_BEFORE = 4
const MOST_DRAWN = 16

interface Props {
  id: string
  label: string
  suggestions: readonly NumericSuggestion[]
  activeIndex: number
  formatValue: (suggestion: NumericSuggestion) => string
  onSelect: (suggestion: NumericSuggestion) => void
}

/**
 * Draws only the rows in sight: a large shop has thousands of prices. It stands above its field, since a press meant
 * for the next field or for "Save" would take a figure from a list below.
 */
export function NumericSuggestionList(props: Props) {
  const { id, label, suggestions, activeIndex, formatValue, onSelect } = props
  // There the list grows upwards, so that the best figure lies next to the field. Its scroll position counts negative.
  const isReversed = useMediaQuery('(max-width: 900px), (pointer: coarse)')
  const box = useRef<HTMLDivElement>(null)
  const [first, setFirst] = useState(0)

  useLayoutEffect(() => {
    if (!box.current) return
    const { scrollTop, clientHeight } = box.current
    const start = activeIndex * ROW_PX
    const inSight = Math.min(Math.max(Math.abs(scrollTop), start + ROW_PX - clientHeight), start)
    const scrolled = suggestions[activeIndex] ? inSight : 0
    box.current.scrollTop = isReversed ? -scrolled : scrolled
    setFirst(firstDrawn(scrolled))
  }, [suggestions, activeIndex, isReversed])

  return (
    <div
      ref={box}
      id={id}
      role="listbox"
      aria-label={label}
      tabIndex={-1}
      className={classes(
        'ui-popup absolute right-0 bottom-field z-14 mb-1 flex max-h-40 w-full min-w-36 p-0',
        isReversed ? 'flex-col-reverse' : 'flex-col',
      )}
      onScroll={event => setFirst(firstDrawn(Math.abs(event.currentTarget.scrollTop)))}
      // The field keeps the focus.
      onMouseDown={event => event.preventDefault()}
    >
      <div className="relative flex-none" style={{ height: suggestions.length * ROW_PX }}>
        {suggestions.slice(first, first + MOST_DRAWN).map((suggestion, row) => {
          const index = first + row
          return (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the keys are heard by the field
            // biome-ignore lint/a11y/useFocusableInteractive: which keeps the focus
            <div
              key={index}
              id={`${id}-${index}`}
              role="option"
              aria-selected={index === activeIndex}
              aria-posinset={index + 1}
              aria-setsize={suggestions.length}
              data-highlighted={index === activeIndex || undefined}
              className="ui-option absolute justify-end px-3 whitespace-nowrap tabular-nums hover:bg-line"
              style={{ height: ROW_PX, [isReversed ? 'bottom' : 'top']: index * ROW_PX }}
              onClick={() => onSelect(suggestion)}
            >
              {formatValue(suggestion)}
            </div>
          )
        })}
      </div>
    </div>
  )
}

const firstDrawn = (scrolledPx: number) => Math.max(0, Math.floor(scrolledPx / ROW_PX) - ROWS_BEFORE)
