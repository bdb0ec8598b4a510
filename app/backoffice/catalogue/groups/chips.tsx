import type { ComponentProps, ReactNode } from 'react'
import { classes } from '../../../ui/classes'
import { FitText } from '../cards/FitText'
import { RecordWindow } from './RecordWindow'

/** More would make the card taller than the two beside it. */
const MOST_IN_SIGHT = 9

interface ChipsProps<Item> {
  label: string
  items: readonly Item[]
  /** The one that must be in sight at first. */
  active?: Item
  renderChip: (item: Item) => ReactNode
}

export function Chips<Item>({ label, items, active, renderChip }: ChipsProps<Item>) {
  if (items.length > MOST_IN_SIGHT) {
    return (
      <RecordWindow
        {...{ label, items }}
        renderItem={renderChip}
        initialIndex={active && items.indexOf(active)}
        leastWidthPx={88}
        usualHeightPx={44}
        gapPx={4}
        className="h-29 rounded-control"
      />
    )
  }
  return (
    <fieldset
      aria-label={label}
      className="grid min-w-0 grid-cols-[repeat(auto-fill,minmax(88px,1fr))] gap-1"
    >
      {items.map(item => renderChip(item))}
    </fieldset>
  )
}

interface ChipProps extends ComponentProps<'button'> {
  label: string
  isOn: boolean
}

/** A label, and below it what is in stock of it. */
export function OptionChip({ label, isOn, children, ...rest }: ChipProps) {
  return (
    <button
      type="button"
      aria-pressed={isOn}
      {...rest}
      className={classes(
        'relative grid min-h-11 min-w-0 grid-cols-1 content-between rounded-control px-2 py-1 text-left text-xs -outline-offset-2 select-none',
        isOn ? 'bg-raised ring-1 ring-accent ring-inset' : 'bg-raised hover:bg-line',
      )}
    >
      <FitText text={label} lines={3} />{' '}
      {children && (
        <span className="flex flex-wrap items-center justify-between gap-x-1 font-semibold tabular-nums">
          {children}
        </span>
      )}
    </button>
  )
}

/** Two sheets, and on the front one how many there are. The words around it say so too. */
export function DuplicateRecordsIcon({ count }: { count: number }) {
  const fontSize = count < 100 ? 9 : count < 1000 ? 7 : 5.5
  return (
    <svg
      viewBox="0 0 24 24"
      width={24}
      height={24}
      aria-hidden="true"
      className="-mt-1.5 -mb-0.5 shrink-0 text-muted"
    >
      <g fill="none" stroke="currentColor" strokeWidth={1.5} strokeLinecap="round">
        <path d="M3 15V6a3 3 0 0 1 3-3h9" />
        <rect x={6.5} y={6.5} width={16} height={16} rx={3} />
      </g>
      <text
        x={14.5}
        y={14.5}
        fontSize={fontSize}
        fontWeight={700}
        textAnchor="middle"
        dominantBaseline="central"
        className="fill-ink"
      >
        {count}
      </text>
    </svg>
  )
}
