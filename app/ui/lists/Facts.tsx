/*
 * Lays out label and value pairs as a description list and skips entries that are `false`, so a
 * fact can depend on a condition.
 */
import type { ReactNode } from 'react'

/**
 * The label is also the React key of its line, so it must be unique within one list.
 */
export type Fact = readonly [label: string, value: ReactNode]

/** Names at the left, values at the right. */
export function Facts({ facts }: { facts: readonly (Fact | false)[] }) {
  return (
    <dl className="grid grid-cols-1 content-start gap-1.5">
      {facts
        .filter(fact => !!fact)
        .map(([label, value]) => (
          <div key={label} className="flex items-baseline justify-between gap-4">
            <dt className="max-w-2/3 shrink-0 text-sm text-muted [overflow-wrap:anywhere]">{label}</dt>
            <dd className="min-w-0 text-right tabular-nums [overflow-wrap:anywhere]">{value}</dd>
          </div>
        ))}
    </dl>
  )
}
