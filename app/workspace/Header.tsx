/*
 * Draws the bar at the top from what the frame hands it, keeping no state of its own. Whether
 * `title` is null decides the button on the left: the menu at home, the way back elsewhere. The
 * middle holds either the title or the branch selector, and the empty element beside it is given
 * out through `actionsRef` for the page to fill. Several parts have an error boundary of their
 * own, so that a fault in one leaves the button on the left working. The boundary around the
 * activity bar is keyed by business and branch, so a switch starts that bar afresh.
 */
import type { Ref } from 'react'
import type { SessionUser } from '../auth/types'
import { ErrorBoundary } from '../foundation/errors/ErrorBoundary'
import { SyncDots } from '../sync/status/SyncDots'
import { SyncStatusControl } from '../sync/status/SyncStatusControl'
import { Icon } from '../ui/controls/Icon'
import { menu } from '../ui/controls/icons'
import type { BackButton } from '../ui/page/usePage'
import { ActivityBar, showsActivity } from './activity/ActivityBar'
import { BranchSelector } from './branches/BranchSelector'
import type { Viewer } from './workspace'

interface HeaderProps {
  user: SessionUser
  viewer: Viewer
  /**
   * Read here just to decide whether the activity bar is shown.
   */
  page: string
  /** Null on the home page, which shows the branch instead. */
  title: { text: string; subtitle?: string | null; back: BackButton } | null
  /**
   * Puts the branch selector where the title text would be. The back button stays, since that
   * depends on `title` alone.
   */
  choosesBranch?: boolean
  isMenuOpen: boolean
  onOpenMenu: () => void
  /** Receives the place for the buttons of the page. */
  actionsRef: Ref<HTMLDivElement>
  ref: Ref<HTMLElement>
}

/** Floats over every page but the till and the customer display. */
export function Header(props: HeaderProps) {
  const { user, viewer, page, title, choosesBranch, isMenuOpen, onOpenMenu, actionsRef, ref } = props
  return (
    <header ref={ref} className="workspace-header">
      <div className="workspace-header__row">
        {title ? (
          <button
            type="button"
            className="workspace-header__menu"
            aria-label={title.back.label}
            onClick={title.back.go}
          >
            <BackArrow />
          </button>
        ) : (
          <button
            type="button"
            className="workspace-header__menu"
            aria-label="Open menu"
            aria-expanded={isMenuOpen}
            aria-controls="main-navigation"
            onClick={onOpenMenu}
          >
            <Icon of={menu} size={24} />
          </button>
        )}

        <ErrorBoundary small>
          {title && !choosesBranch ? (
            <div className="workspace-header__title" data-page-heading>
              <h1 title={title.text}>{title.text}</h1>
              {title.subtitle && <p>{title.subtitle}</p>}
            </div>
          ) : (
            <BranchSelector user={user} viewer={viewer} />
          )}
        </ErrorBoundary>

        {showsActivity(viewer, page) && (
          <ErrorBoundary small key={`${user.business_id}:${user.branch_id}`}>
            <ActivityBar viewer={viewer} />
          </ErrorBoundary>
        )}
        <div ref={actionsRef} className="workspace-header__actions" />
        <div className="workspace-header__status">
          <ErrorBoundary small>
            <SyncStatusControl user={user} />
          </ErrorBoundary>
          <span className="workspace-header__person" title={user.full_name || user.username}>
            {initialOf(user)}
          </span>
        </div>
      </div>
      <SyncDots />
    </header>
  )
}

/** In both accent colours, unlike the icons of `Icon`. */
function BackArrow() {
  // The two halves meet at y = 12, the middle of the 24 units: the upper shaft runs from 9.7 to
  // 12, the lower from 12 to 14.3. Moving one path without the other opens a gap or an overlap.
  return (
    <svg viewBox="0 0 24 24" width={24} height={24} aria-hidden="true" focusable="false">
      <path d="M11 4.5 3 12h18v-2.3H11z" fill="var(--ui-accent)" />
      <path d="M11 19.5 3 12h18v2.3H11z" fill="var(--ui-accent2)" />
    </svg>
  )
}

/**
 * `||` and not `??`, so that an empty full name falls through to the username as well, and both
 * empty give 'U'.
 */
export const initialOf = (user: SessionUser) => (user.full_name || user.username || 'U').slice(0, 1)
