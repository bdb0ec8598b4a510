/*
 * Supplies the stateless building blocks of the console: figures in tiles, bars, quiet notes,
 * scrollable text, card headings, paging and pick lists. Whatever can change, such as the offset
 * of a pager or the picked name, is held by the caller and handed in, and a click only reports
 * back through a callback. Colours go through two tone tables, so callers name a tone and not a
 * class.
 */
import type { ReactNode } from 'react'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { IconButton } from '../../ui/controls/IconButton'
import { refresh } from '../../ui/controls/icons'
import type { Tone } from '../../ui/controls/State'

// The small pieces that several sections of the console draw.

const TEXT_TONES = {
  good: 'text-good',
  warn: 'text-warn',
  bad: 'text-bad',
  info: 'text-info',
  accent: 'text-accent-ink',
}
/**
 * Has the same keys as `TEXT_TONES`; a new tone must be added to both. The class names are spelled
 * out whole because Tailwind finds them by scanning the source text and would miss names put
 * together at run time.
 */
const FILL_TONES = { good: 'bg-good', warn: 'bg-warn', bad: 'bg-bad', info: 'bg-info', accent: 'bg-accent' }

interface TileProps {
  label: string
  value: ReactNode
  sub?: string
  tone?: Tone | 'accent'
  flag?: ReactNode
}

/**
 * Gives a `dt` with one or two `dd`, so it has to stand inside the `dl` that `Tiles` draws.
 * Without a tone the value keeps the inherited text colour.
 */
export function Tile({ label, value, sub, tone, flag }: TileProps) {
  return (
    <div className="ui-card min-w-0">
      <dt className="flex min-h-6 flex-wrap items-center gap-x-2 text-sm text-muted">
        {label} {flag}
      </dt>
      <dd
        className={classes(
          'text-base font-semibold tabular-nums sm:text-xl [overflow-wrap:anywhere]',
          tone && TEXT_TONES[tone],
        )}
      >
        {value}
      </dd>
      {sub && <dd className="truncate text-xs text-muted">{sub}</dd>}
    </div>
  )
}

export const Tiles = ({ children }: { children: ReactNode }) => (
  <dl className="grid grid-cols-2 gap-3 wide:grid-cols-4">{children}</dl>
)

/**
 * The width is held between 0 and 100, so a percent of 130 fills the bar and one of -5 leaves it
 * empty. Callers need not clamp their own figures.
 */
export function Bar({ percent, tone, title }: { percent: number; tone: Tone | 'accent'; title?: string }) {
  return (
    <span title={title} className="mt-1 block h-1.5 overflow-hidden rounded-full bg-line">
      <span
        className={classes('block h-full', FILL_TONES[tone])}
        style={{ width: `${Math.min(100, Math.max(0, percent))}%` }}
      />
    </span>
  )
}

/** A quiet line that is left out when there is nothing to say. */
export const Note = ({ children }: { children: ReactNode }) =>
  children ? <p className="text-sm text-muted [overflow-wrap:anywhere]">{children}</p> : null

/**
 * The text keeps its line breaks but wraps long lines, and beyond the maximum height it scrolls
 * inside its own box.
 */
export const Code = ({ children }: { children: string }) => (
  <pre
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
    tabIndex={0}
    className="max-h-80 overflow-auto whitespace-pre-wrap rounded-control bg-bg p-3 font-mono text-xs [overflow-wrap:anywhere]"
  >
    {children}
  </pre>
)

export const RefreshButton = ({ onClick }: { onClick: () => void }) => (
  <IconButton name="Refresh" icon={refresh} size="sm" onClick={onClick} />
)

/** The first line of a card: its title with what stands beside it, and `end` at the right. */
export function Head({
  title,
  lead,
  end,
  children,
}: {
  title: string
  lead?: ReactNode
  end?: ReactNode
  /**
   * Drawn right after the title, such as state badges, whereas `end` is pushed to the far side by
   * its automatic margin.
   */
  children?: ReactNode
}) {
  return (
    <div className="flex flex-wrap items-center gap-2">
      {lead}
      <h3 className="font-semibold">{title}</h3>
      {children}
      <div className="ml-auto flex flex-wrap items-center gap-2">{end}</div>
    </div>
  )
}

interface PagerProps {
  /**
   * Counted in rows, not pages, and starting at 0.
   */
  skip: number
  size: number
  total: number
  onSkip: (skip: number) => void
  /**
   * Adds the page number and the number of pages to the range of rows.
   */
  countsPages?: boolean
}

/**
 * With a skip of 20, a size of 10 and a total of 45 it reads "21–30 of 45", and page 3/5 if pages
 * are counted. Prev then reports 10 and Next 30. At a skip of 40 the range ends at 45 and Next is
 * disabled, since 50 is past the total. Prev stops at 0, so a skip that is no multiple of the size
 * cannot become negative.
 */
export function Pager({ skip, size, total, onSkip, countsPages }: PagerProps) {
  return (
    <div className="flex items-center justify-between gap-2">
      <Button variant="quiet" disabled={skip === 0} onClick={() => onSkip(Math.max(0, skip - size))}>
        ← Prev
      </Button>
      <span className="text-center text-sm text-muted tabular-nums">
        {skip + 1}–{Math.min(skip + size, total)} of {total.toLocaleString()}
        {countsPages && ` · page ${Math.floor(skip / size) + 1}/${Math.ceil(total / size)}`}
      </span>
      <Button variant="quiet" disabled={skip + size >= total} onClick={() => onSkip(skip + size)}>
        Next →
      </Button>
    </div>
  )
}

/** One of a list of names, of which one is chosen. */
export function PickButton({
  isPicked,
  onClick,
  children,
}: {
  isPicked: boolean
  onClick: () => void
  children: ReactNode
}) {
  // `undefined` leaves `aria-current` out altogether, where `false` would be written into the page
  // as the text "false".
  return (
    <button
      type="button"
      aria-current={isPicked || undefined}
      className={classes(
        'block w-full rounded-small px-2 py-1.5 text-left text-sm [overflow-wrap:anywhere] -outline-offset-2 hover:bg-raised',
        isPicked && 'bg-raised font-semibold text-accent-ink',
      )}
      onClick={onClick}
    >
      {children}
    </button>
  )
}
