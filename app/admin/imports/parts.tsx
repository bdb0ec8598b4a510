/*
 * Lays out the import screens: cards, notes, a field grid, a fold, a wide table and a place to
 * drop a file. The pieces know nothing of the import itself. What they remember is whether a fold
 * is open and whether something is being dragged over the drop zone; files and presses go out
 * through callbacks, and the caller decides what to do with them.
 */
import { type ReactNode, useState } from 'react'
import { classes } from '../../ui/classes'
import { type Column, Table } from '../../ui/lists/Table'

export function Note({ children, role }: { children: ReactNode; role?: 'status' }) {
  return (
    <p role={role} className="text-sm text-muted [overflow-wrap:anywhere]">
      {children}
    </p>
  )
}

export function Step(props: { title: string; name?: string; role?: 'alert'; children: ReactNode }) {
  return (
    <section role={props.role} aria-label={props.name} className="ui-card grid grid-cols-1 gap-3">
      <h3 className="font-semibold">{props.title}</h3>
      {props.children}
    </section>
  )
}

/**
 * Stands outside the component so that the ref stays the same function between renders. An inline
 * arrow would be a new ref at each render, and React would call it again and scroll the page each
 * time. React passes null on unmount, hence the `?.`.
 */
const bringIntoSight = (element: HTMLElement | null) => void element?.scrollIntoView({ block: 'nearest' })

/** What a button has brought about. It appears below the button, which is often the last thing in sight. */
export function InSight({ children }: { children: ReactNode }) {
  return (
    <div ref={bringIntoSight} className="scroll-my-28">
      {children}
    </div>
  )
}

export function Fields({ children }: { children: ReactNode }) {
  return <div className="grid grid-cols-1 items-end gap-3 sm:grid-cols-2 xl:grid-cols-3">{children}</div>
}

export function Folded({
  summary,
  open,
  children,
}: {
  summary: string
  open?: boolean
  children: ReactNode
}) {
  // `open` is only the starting value; a later change of the prop is ignored. Closed children are
  // not rendered at all, so a long table costs nothing until it is unfolded, and state inside the
  // children is lost on folding.
  const [isOpen, setOpen] = useState(open)
  return (
    <details open={isOpen} onToggle={event => setOpen(event.currentTarget.open)}>
      <summary className="cursor-pointer py-2 text-sm">{summary}</summary>
      {isOpen && children}
    </details>
  )
}

/** A sheet has more columns than a screen: it scrolls sideways, also by keys. */
export function SheetTable<Row>({
  label,
  rows,
  columns,
}: {
  label: string
  rows: Row[]
  /**
   * A column's own className replaces the default width limit, because it is spread last. Row keys
   * come from `indexOf`, so the rows must be distinct objects, and the list should be short: the
   * search starts anew for each row.
   */
  columns: Column<Row>[]
}) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable
    <section aria-label={label} tabIndex={0} className="overflow-x-auto whitespace-nowrap">
      <Table
        label={label}
        rows={rows}
        columns={columns.map(column => ({ className: 'max-w-72 truncate', ...column }))}
        getKey={row => rows.indexOf(row)}
        empty={{ title: 'No matching rows' }}
      />
    </section>
  )
}

interface DropZoneProps {
  title: string
  hint: string
  /**
   * Gets the first dropped file, or undefined when the drop carries none, such as dragged text.
   */
  onFile: (file: File | undefined) => void
  /** A press beside its buttons. */
  onPress?: () => void
  children: ReactNode
}

export function DropZone({ title, hint, onFile, onPress, children }: DropZoneProps) {
  // A press is passed on only when it did not land in a button; otherwise a button that opens the
  // file picker would open it twice.
  const [isOver, setOver] = useState(false)
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: its buttons do the same
    <section
      aria-label="File"
      className={classes(
        'grid justify-items-center gap-2 rounded-card border-2 border-dashed bg-surface p-6 text-center',
        isOver ? 'border-accent' : 'border-line',
      )}
      onClick={({ target }) => target instanceof Element && !target.closest('button') && onPress?.()}
      onDragOver={event => {
        // Browsers refuse a drop unless dragover is cancelled.
        event.preventDefault()
        setOver(true)
      }}
      onDragLeave={() => setOver(false)}
      onDrop={event => {
        // Without this the browser would open the dropped file itself and leave the page.
        event.preventDefault()
        setOver(false)
        onFile(event.dataTransfer.files[0])
      }}
    >
      <p className="font-semibold [overflow-wrap:anywhere]">{title}</p>
      <Note>{hint}</Note>
      {children}
    </section>
  )
}
