import { createContext, useContext, useEffect, useRef } from 'react'
import type { PageParams } from '../../foundation/pageHistory'

/** What the header says while a page shows something inside itself, such as the account of one customer. */
export interface Heading {
  title: string
  subtitle?: string | null
  /** Where the back button leads then. Without it the page is left as usual. */
  back?: BackButton
}

export interface BackButton {
  label: string
  go: () => void
}

/** What the workspace offers to the page in it. */
export interface PageFrame {
  /** What this page was opened with. */
  params: PageParams
  openPage: (page: string, params?: PageParams) => void
  /** To the page before, or home from the first one. */
  goBack: () => void
  goHome: () => void
  /** The place in the header that `PageHeaderActions` fills. */
  actionsTarget: Element | null
  setHeading: (heading: Heading | null) => void
}

const nothing = () => {}

/** Outside the workspace a page stands alone and leads nowhere. */
export const PageContext = createContext<PageFrame>({
  params: {},
  openPage: nothing,
  goBack: nothing,
  goHome: nothing,
  actionsTarget: null,
  setHeading: nothing,
})

/**
 * The way to other pages, and what this one was opened with. A `heading` stands in the header in place of the page's
 * title for as long as it is given. Buttons get there inside `<PageHeaderActions>`.
 *
 *     const { openPage } = usePage(chosen && { title: chosen.name, back: { label: 'All suppliers', go: close } })
 */
export function usePage(heading?: Heading | null): Omit<PageFrame, 'actionsTarget' | 'setHeading'> {
  const frame = useContext(PageContext)
  const { title, subtitle, back } = heading ?? {}
  const label = back?.label
  // Both are new functions at every drawing, and setting a heading draws the page again.
  const latest = useRef({ frame, back })
  useEffect(() => {
    latest.current = { frame, back }
  })
  useEffect(() => {
    if (title === undefined) return
    const { setHeading } = latest.current.frame
    setHeading({ title, subtitle, back: label ? { label, go: () => latest.current.back?.go() } : undefined })
    return () => setHeading(null)
  }, [title, subtitle, label])
  return frame
}
