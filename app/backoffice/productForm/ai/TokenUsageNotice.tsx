/*
 * Shows the time, tokens and estimated cost of a finished extraction in a small fixed box,
 * rendered into `document.body` through a portal. It keeps no state: the timer and the close
 * button both call `onClose`, and the parent has to take the notice away.
 */
import { Fragment, useEffect, useEffectEvent } from 'react'
import { createPortal } from 'react-dom'
import type { ExtractionUsage } from '../../../data/ai/aiPhotos'
import { IconButton } from '../../../ui/controls/IconButton'
import { close } from '../../../ui/controls/icons'

const SHOWN_MS = 5000
/**
 * One rate for prompt and completion tokens alike: 2500 tokens give 2.5 × 0.0014, shown as
 * "$0.0035".
 */
const USD_PER_THOUSAND_TOKENS = 0.0014

/** What a reading took. It goes by itself, never takes the focus, and stands clear of the fields where there is room. */
export function TokenUsageNotice({ tokens, onClose }: { tokens: ExtractionUsage; onClose: () => void }) {
  // Lets the timer call the newest `onClose` without the effect depending on it. As a dependency,
  // a function made anew at each render would start the five seconds over each time.
  const leave = useEffectEvent(onClose)
  useEffect(() => {
    const timer = setTimeout(leave, SHOWN_MS)
    // Without this, the timer of a notice closed by hand would still fire and could close the one
    // that follows.
    return () => clearTimeout(timer)
  }, [])
  // The keys serve as labels and as React keys, and the rows appear in the order written here.
  const rows = {
    'Processing Time:': `${tokens.processing_time}s`,
    'Prompt Tokens:': tokens.prompt_tokens.toLocaleString(),
    'Completion Tokens:': tokens.completion_tokens.toLocaleString(),
    'Total Tokens:': tokens.total_tokens.toLocaleString(),
    'Est. Cost:': `$${((tokens.total_tokens / 1000) * USD_PER_THOUSAND_TOKENS).toFixed(4)}`,
  }
  return createPortal(
    <div
      role="status"
      className="fixed z-40 w-64 max-wide:top-18 max-wide:right-4 wide:bottom-4 wide:left-20 rounded-card border border-line bg-raised px-3.5 pt-2 pb-3 text-sm"
    >
      <div className="-mr-2 flex items-center justify-between font-semibold">
        AI Extraction Complete
        <IconButton name="Close" icon={close} size="sm" onClick={onClose} />
      </div>
      <dl className="grid grid-cols-[1fr_auto] gap-y-0.5">
        {Object.entries(rows).map(([name, value]) => (
          <Fragment key={name}>
            <dt className="text-muted">{name}</dt>
            <dd className="text-right tabular-nums">{value}</dd>
          </Fragment>
        ))}
      </dl>
    </div>,
    document.body,
  )
}
