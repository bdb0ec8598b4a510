/*
 * Draws the frame around the page that `useNavigation` names and hands that page a `Workspace`,
 * through which it opens other pages, goes back and sets its heading. A name that `findPage`
 * doesn't know gets the home tiles. The till is drawn apart by `TillHost`, outside the keyed
 * `main`, so that a change of page or branch doesn't take it down. The till and the customer
 * display fill the window, without header, drawer and footer. The heading and the open drawer are
 * kept together with the name of their page and count while that page is shown.
 */
import { EmployeeQrClockListener } from '../backoffice/attendance/EmployeeQrClockListener'
import { PushEnableBanner } from '../settings/notifications/PushEnableBanner'
import './frame.css'
import './drawer/drawer.css'
import { Suspense, useEffect, useState } from 'react'
import { UpdateBanner } from '../agent/update/UpdateBanner'
import { usePermissions } from '../auth/permissions'
import { isPlatformOwner } from '../auth/platformOwner'
import { useAuth } from '../auth/session'
import type { SessionUser } from '../auth/types'
import { WhatsAppInboxFloat } from '../channels/social/WhatsAppInboxFloat'
import { ErrorBoundary } from '../foundation/errors/ErrorBoundary'
import type { PageParams } from '../foundation/pageHistory'
import { ArrivalNotice } from '../sync/status/ArrivalNotice'
import { SyncDots } from '../sync/status/SyncDots'
import { LoadingArea } from '../ui/controls/Spinner'
import { leavePage } from '../ui/layers/unsavedWork'
import { type Heading, PageContext } from '../ui/page/usePage'
import { AppearancePage } from './appearance/AppearancePage'
import { animationSpeedFactor } from './appearance/animationSpeed'
import { beginAppearance } from './appearance/preferences'
import { useAppearance } from './appearance/useAppearance'
import { chooseDisplayPage } from './displayEntry'
import { Drawer } from './drawer/Drawer'
import { FooterNav } from './FooterNav'
import { Header } from './Header'
import { HomePage } from './HomePage'
import { maySeeSales } from './maySeeSales'
import { findPage, isPage } from './pages'
import { TillHost } from './TillHost'
import { fillScreenForTill } from './tillEntry'
import { TodaySalesBanner } from './todaySales/TodaySalesBanner'
import { useTodaySales } from './todaySales/useTodaySales'
import { useHeaderClearance } from './useHeaderClearance'
import { useNavigation } from './useNavigation'
import { usePageTransition } from './usePageTransition'
import { useUnsentWork } from './useUnsentWork'
import { useVisibleViewport } from './useVisibleViewport'
import type { Viewer, Workspace } from './workspace'

/** Where a signed-in person works: one frame around every page. */
export function Dashboard() {
  // `Frame` is drawn with a user or not at all, so its hooks may rely on `user.id` from the first
  // draw.
  const { user } = useAuth()
  return user && <Frame user={user} />
}

function Frame({ user }: { user: SessionUser }) {
  const { place, openPage, goBack, goHome } = useNavigation()
  // Another page closes it, however that page was opened.
  const [drawerOpenOn, setDrawerOpenOn] = useState<string | null>(null)
  const isDrawerOpen = drawerOpenOn === place.page
  const openDrawer = () => setDrawerOpenOn(place.page)
  const [headingOfPage, setHeadingOfPage] = useState<{ page: string; heading: Heading | null } | null>(null)
  // State and not a ref: when the header's element arrives the frame is drawn again, and the page
  // receives a target that is no longer null.
  const [headerActionsTarget, setHeaderActionsTarget] = useState<HTMLElement | null>(null)
  // Two of these values come from hooks called inside the object, so it has to be built on every
  // draw and before any early return.
  const viewer: Viewer = {
    ...usePermissions(),
    isPlatformOwner: isPlatformOwner(user),
    hasUnsentWork: useUnsentWork(),
  }

  const isHome = place.page === 'dashboard'
  // Begun on reaching the home page, and once more if the user changes there. A session that
  // starts on another page waits until the person comes home.
  useEffect(() => {
    if (isHome) beginAppearance(user.id)
  }, [isHome, user.id])
  const appearance = useAppearance(user.id)
  // A heading left over from the page before is passed over: one stored for 'reports' counts as
  // null while 'employees' is shown, until that page sets its own.
  const heading = headingOfPage?.page === place.page ? headingOfPage.heading : null
  // The heading's title stands for the view within a page, so a page that changes its title is
  // told apart from the same page standing still.
  const frame = usePageTransition(
    { page: place.page, subView: heading?.title ?? null },
    { isStill: appearance.reduced, speed: animationSpeedFactor(appearance.preferences.animationSpeed) },
  )
  const headerRef = useHeaderClearance()
  useVisibleViewport()

  const open = (page: string, params?: PageParams) => {
    if (page === 'pos') fillScreenForTill()
    // The customer display may be answered with another page or with none. With none nothing is
    // opened, and the person stays on the present page.
    const chosen = page === 'customerDisplay' ? chooseDisplayPage() : page
    if (chosen) openPage(chosen, params)
  }
  const workspace: Workspace = {
    user,
    params: place.params,
    actionsTarget: headerActionsTarget,
    openPage: open,
    goBack,
    goHome,
    // Filed under the page that was shown when this workspace was made, not under the one shown
    // when the call arrives, so that a late call can't put its title on the next page.
    setHeading: next => setHeadingOfPage({ page: place.page, heading: next }),
  }

  const seesSales = maySeeSales(viewer)
  // Called for everyone, since a hook can't be left out from one draw to the next. Who may see the
  // sales is told by `isAllowed` instead.
  const todaySales = useTodaySales({
    user,
    page: place.page,
    isAllowed: seesSales,
    isPlatformOwner: viewer.isPlatformOwner,
  })
  // Built once and placed below in one of two spots: inside the home page when `page` is missing,
  // or floating when there is one. The two conditions exclude each other, so it can't appear
  // twice. Without a reports page it has nothing to open on a tap.
  const salesCard = todaySales.banner && (
    <TodaySalesBanner
      banner={todaySales.banner}
      onTap={isPage('reports') ? () => open('reports') : undefined}
      onDismiss={todaySales.dismiss}
    />
  )

  const till = findPage('pos')
  const page = findPage(place.page)
  const isTill = place.page === 'pos'
  // Both pages lose the frame, but not quite alike: the WhatsApp button stays at the till and is
  // left out on the customer display, while the arrival notice is drawn on both.
  const fillsWindow = isTill || place.page === 'customerDisplay'
  // The most particular answer wins: the back button of the heading, then that of the page, then
  // home. The header calls it through `leavePage`, not directly.
  const back = heading?.back ?? page?.back?.(workspace) ?? { label: 'Back to dashboard', go: goHome }

  return (
    <AppearancePage
      appearance={appearance}
      hasBackground={!fillsWindow}
      ref={frame}
      className="workspace"
      data-navigation={fillsWindow ? 'fullscreen' : 'rail'}
    >
      {!fillsWindow && (
        <>
          <Header
            ref={headerRef}
            user={user}
            viewer={viewer}
            page={place.page}
            title={
              page
                ? {
                    text: heading?.title ?? page.title,
                    subtitle: heading?.subtitle,
                    back: { ...back, go: () => leavePage(back.go) },
                  }
                : null
            }
            choosesBranch={page?.choosesBranch && !heading}
            isMenuOpen={isDrawerOpen}
            onOpenMenu={openDrawer}
            actionsRef={setHeaderActionsTarget}
          />
          <ErrorBoundary small>
            <Drawer
              user={user}
              viewer={viewer}
              page={place.page}
              isOpen={isDrawerOpen}
              onOpen={openDrawer}
              onClose={() => setDrawerOpenOn(null)}
              onOpenPage={id => (id === 'dashboard' ? goHome() : open(id))}
            />
          </ErrorBoundary>
        </>
      )}

      {isTill && (
        <section aria-label="Sync activity" className="till-sync">
          <SyncDots />
        </section>
      )}
      <ErrorBoundary small>
        <ArrivalNotice onOpen={() => open('onlinePresence')} />
      </ErrorBoundary>

      {!fillsWindow && <PushEnableBanner />}
      {(isHome || place.page === 'employees') && <EmployeeQrClockListener />}
      {till && <TillHost till={till} isActive={isTill} workspace={workspace} />}
      {!isTill && (
        <main
          className="dashboard-main"
          data-width={page?.width}
          // What was begun in one branch is not stored in another, wherever the person was taken from.
          key={`${page?.sharesWith ?? place.page} ${user.business_id} ${user.branch_id}`}
        >
          {!fillsWindow && <UpdateBanner dashboard={isHome} className="mb-3" />}
          <ErrorBoundary>
            <Suspense fallback={<LoadingArea />}>
              {page ? (
                <PageContext value={workspace}>{page.draw(workspace)}</PageContext>
              ) : (
                <>
                  {seesSales && <div className="today-sales-place">{salesCard}</div>}
                  <HomePage key={user.id} viewer={viewer} businessId={user.business_id} openPage={open} />
                </>
              )}
            </Suspense>
          </ErrorBoundary>
        </main>
      )}
      {!fillsWindow && page && salesCard && (
        <div className="today-sales-place" data-floating="true">
          {salesCard}
        </div>
      )}
      {!fillsWindow && (
        <ErrorBoundary small>
          <FooterNav page={place.page} onOpenPage={open} />
        </ErrorBoundary>
      )}
      {user.business_id && (isTill || !fillsWindow) && (
        <ErrorBoundary small>
          <WhatsAppInboxFloat key={user.business_id} businessId={user.business_id} isAtTill={isTill} />
        </ErrorBoundary>
      )}
    </AppearancePage>
  )
}
