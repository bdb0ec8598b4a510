import './frame.css'
import { Suspense, useState } from 'react'
import { usePermissions } from '../auth/permissions'
import { isPlatformOwner } from '../auth/platformOwner'
import { useAuth } from '../auth/session'
import type { SessionUser } from '../auth/types'
import { ErrorBoundary } from '../foundation/errors/ErrorBoundary'
import { LoadingArea } from '../ui/Spinner'
import { Header } from './Header'
import { HomePage } from './HomePage'
import { findPage } from './pages'
import { useHeaderClearance } from './useHeaderClearance'
import { useNavigation } from './useNavigation'
import type { Heading, Viewer, Workspace } from './workspace'

/** Where a signed-in person works: one frame around every page. */
export function Dashboard() {
  const { user } = useAuth()
  return user && <Frame user={user} />
}

function Frame({ user }: { user: SessionUser }) {
  const { place, openPage, goHome } = useNavigation()
  const [subHeading, setSubHeading] = useState<{ of: string; heading: Heading | null } | null>(null)
  const [headerActionsTarget, setHeaderActionsTarget] = useState<HTMLElement | null>(null)
  const headerRef = useHeaderClearance()
  const viewer: Viewer = { ...usePermissions(), isPlatformOwner: isPlatformOwner(user), hasUnsentWork: false }

  const page = findPage(place.page)
  const workspace: Workspace = {
    ...place,
    user,
    headerActionsTarget,
    openPage,
    goHome,
    setHeading: heading => setSubHeading({ of: place.page, heading }),
  }
  const heading = subHeading?.of === place.page ? subHeading.heading : null
  const back = heading?.back ?? page?.back?.(workspace) ?? { label: 'Back to dashboard', go: goHome }

  return (
    <div className="workspace">
      <Header
        ref={headerRef}
        user={user}
        title={page ? { text: heading?.title ?? page.title, subtitle: heading?.subtitle, back } : null}
        isMenuOpen={false}
        onOpenMenu={() => {}}
        actionsRef={setHeaderActionsTarget}
      />
      <main className="dashboard-main" data-width={page?.width}>
        <ErrorBoundary key={place.page}>
          <Suspense fallback={<LoadingArea />}>
            {page ? page.draw(workspace) : <HomePage viewer={viewer} openPage={openPage} />}
          </Suspense>
        </ErrorBoundary>
      </main>
    </div>
  )
}
