/*
 * Gives the detail screens their common shell: the page title with its way back, a heading with
 * the period, room for tools, and the content below. It also moves the focus to the heading when
 * it mounts.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import type { ReportItems } from '../../../../common/reports/items'
import type { Report } from '../../../data/reports/readReport'
import { usePage } from '../../../ui/page/usePage'
import { periodText } from '../formats'
import type { May, Step } from '../steps'

export interface DetailProps {
  report: Report
  items: ReportItems | undefined
  /** The way from the cards to here; `step` is its end. */
  steps: Step[]
  step: Step
  may: May
  dateBar: ReactNode
  isHighestFirst: boolean
  onSort: (isHighestFirst: boolean) => void
  onSteps: (steps: Step[]) => void
  onBack: () => void
}

/**
 * Only the report and the way back are needed from the detail props, yet a screen can spread all
 * of its props into the frame.
 */
interface FrameProps extends Pick<DetailProps, 'report' | 'onBack'> {
  title: string
  /** Beside the period: an order, a filter. */
  tools?: ReactNode
  children: ReactNode
}

export function Frame({ title, report, tools, onBack, children }: FrameProps) {
  usePage({ title: 'Report details', back: { label: 'Back to reports', go: onBack } })
  // The heading can take focus only through its tabIndex of -1, which keeps it out of the tab
  // order. The focus moves once per mount, so a screen that stays mounted between steps does not
  // repeat it.
  const heading = useRef<HTMLHeadingElement>(null)
  // What was pressed is gone, and the page may have been scrolled far down.
  useEffect(() => heading.current?.focus(), [])
  return (
    <section aria-label="Report details" className="grid grid-cols-1 gap-space">
      <div className="grid items-center gap-2 wide:flex wide:justify-between">
        <div className="min-w-0">
          <h2
            ref={heading}
            tabIndex={-1}
            className="scroll-mt-40 text-lg font-semibold outline-none [overflow-wrap:anywhere]"
          >
            {title}
          </h2>
          <p className="text-sm text-muted tabular-nums">{periodText(report.days)}</p>
        </div>
        {tools}
      </div>
      {children}
    </section>
  )
}

export const Rows = ({ children }: { children: ReactNode }) => (
  <div className="overflow-hidden rounded-card bg-surface">{children}</div>
)
