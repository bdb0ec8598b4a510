/*
 * Shows a state as a tinted text or a bare dot; `tone` picks the class that colours it.
 */
import type { ReactNode } from 'react'
import { classes } from '../classes'

export type Tone = 'good' | 'warn' | 'bad' | 'info'

/** A state in words; the colour only helps. */
export function State({ tone, children }: { tone?: Tone; children: ReactNode }) {
  return <span className={classes('ui-state', tone && `ui-state--${tone}`)}>{children}</span>
}

/**
 * Silent for screen readers, so words must stand beside it.
 */
export function Dot({ tone }: { tone?: Tone }) {
  return <i className={classes('ui-dot', tone && `ui-dot--${tone}`)} aria-hidden="true" />
}
