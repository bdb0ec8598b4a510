interface SpinnerProps {
  size?: number
  /** Spoken by screen readers; none where the surrounding text already says it. */
  label?: string
}

export function Spinner({ size = 20, label }: SpinnerProps) {
  const ring = (
    <span className="ui-spinner inline-block" aria-hidden="true" style={{ width: size, height: size }} />
  )
  if (!label) return ring
  return (
    <span role="status" className="inline-flex">
      {ring}
      <span className="sr-only">{label}</span>
    </span>
  )
}

/** Fills the place of a screen or a part of it whose code or data are on their way. */
export function LoadingArea({ label = 'Loading' }: { label?: string }) {
  return (
    <div className="grid min-h-40 flex-1 place-items-center text-muted">
      <Spinner size={28} label={label} />
    </div>
  )
}
