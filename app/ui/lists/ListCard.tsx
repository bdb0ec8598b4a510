import { type ReactNode, useId } from 'react'

/** One of several lists on a page, under its name and the number of its rows. The rows reach from edge to edge. */
export function ListCard({ title, count, children }: { title: string; count: number; children: ReactNode }) {
  const id = useId()
  return (
    <section aria-labelledby={id} className="overflow-clip rounded-card bg-surface">
      <h3 className="flex gap-2 border-b border-line/55 px-4 py-3 text-sm text-muted">
        <span id={id} className="font-semibold">
          {title}
        </span>
        <span className="tabular-nums">{count.toLocaleString()}</span>
      </h3>
      {children}
    </section>
  )
}
