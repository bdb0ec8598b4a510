import { useEffect, useState } from 'react'
import { isDialogOpen } from '../ui/layers/layers'
import { PageIcon } from '../ui/page/icons/PageIcon'
import { findPage, HOME } from './pages'

/** The pages of the tabs. Those that do not exist have no tab. */
const TABS = [
  ['dashboard', 'Home'],
  ['pos', 'POS'],
  ['employees', 'Employees'],
  ['reports', 'Reports'],
] as const

/** Smaller movements are a trembling finger. */
const LEAST_SCROLL_PX = 8

interface FooterNavProps {
  page: string
  onOpenPage: (page: string) => void
}

export function FooterNav({ page, onOpenPage }: FooterNavProps) {
  const isHidden = useHidingOnScroll(page)
  const tabs = TABS.flatMap(([id, label]) => {
    const { icon } = (id === HOME.id ? HOME : findPage(id)) ?? {}
    return icon ? { id, label, icon } : []
  })
  // A single tab leads nowhere.
  if (tabs.length < 2) return null
  return (
    <nav className="footer-nav" aria-label="Main pages" data-hidden={isHidden}>
      {tabs.map(({ id, label, icon }) => (
        <button
          key={id}
          type="button"
          aria-current={id === page ? 'page' : undefined}
          onClick={() => onOpenPage(id)}
        >
          <PageIcon name={icon} size={22} />
          {label}
        </button>
      ))}
    </nav>
  )
}

/**
 * Down hides, up shows, and so does another page. Lists scroll inside the page, so that all of them are heard, but not
 * what lies over it or beside it: the page may be too short to bring the bar back.
 */
function useHidingOnScroll(page: string): boolean {
  const [hiddenOn, setHiddenOn] = useState<string | null>(null)
  useEffect(() => {
    const positions = new WeakMap<object, number>()
    let frame = 0
    const onScroll = ({ target }: Event) => {
      const isOfPage = !isDialogOpen() && (!(target instanceof Element) || target.closest('.dashboard-main'))
      if (frame || !isOfPage) return
      frame = requestAnimationFrame(() => {
        frame = 0
        const element = target instanceof Element ? target : document.documentElement
        const position = element.scrollTop
        const moved = position - (positions.get(element) ?? 0)
        positions.set(element, position)
        if (Math.abs(moved) > LEAST_SCROLL_PX) setHiddenOn(moved > 0 ? page : null)
      })
    }
    addEventListener('scroll', onScroll, { capture: true, passive: true })
    return () => {
      cancelAnimationFrame(frame)
      removeEventListener('scroll', onScroll, { capture: true })
    }
  }, [page])
  return hiddenOn === page
}
