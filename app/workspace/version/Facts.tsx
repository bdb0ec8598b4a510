/*
 * Draws pairs of name and value as a two-column description list. Empty entries are skipped, so a
 * caller may put conditions inline; names are the keys and must differ.
 */
import { Fragment, type ReactNode } from 'react'

type Fact = readonly [name: string, value: ReactNode]

export function Facts({ facts }: { facts: readonly (Fact | '' | null | undefined)[] }) {
  return (
    <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-4 gap-y-1">
      {facts.map(
        fact =>
          fact && (
            <Fragment key={fact[0]}>
              <dt className="text-muted">{fact[0]}</dt>
              <dd className="break-words">{fact[1]}</dd>
            </Fragment>
          ),
      )}
    </dl>
  )
}
