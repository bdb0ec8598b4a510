/*
 * Gives the studio's panels their common look: a titled card with a hint, a grid of tiles, and the
 * tile itself. They hold no state, so what is picked is decided by the caller.
 */
import type { ReactNode } from 'react'
import { classes } from '../../../../ui/classes'
import { Card } from '../../../../ui/controls/Card'

export function Section({ title, hint, children }: { title: string; hint: string; children: ReactNode }) {
  return (
    <Card title={title}>
      <p className="-mt-2 mb-3 text-xs text-muted">{hint}</p>
      <div className="grid grid-cols-1 gap-3">{children}</div>
    </Card>
  )
}

/**
 * As many columns as fit at 92 pixels or more. `min-w-0` is needed because a fieldset otherwise
 * refuses to become narrower than its content.
 */
export function Tiles({ label, children }: { label: string; children: ReactNode }) {
  return (
    <fieldset
      aria-label={label}
      className="grid min-w-0 grid-cols-[repeat(auto-fill,minmax(92px,1fr))] gap-1"
    >
      {children}
    </fieldset>
  )
}

interface TileProps {
  picture: ReactNode
  /**
   * Also told to screen readers, as a pressed button.
   */
  on: boolean
  onClick: () => void
  children: ReactNode
}

/** A small picture of a card with its name, to be picked. */
export function Tile({ picture, on, onClick, children }: TileProps) {
  return (
    <button
      type="button"
      aria-pressed={on}
      className={classes(
        'relative grid grid-cols-1 content-start gap-1 rounded-control p-1 text-xs leading-tight',
        on ? 'bg-accent-light font-semibold ring-2 ring-accent' : 'text-muted hover:bg-raised',
      )}
      onClick={onClick}
    >
      {picture}
      <span>{children}</span>
    </button>
  )
}
