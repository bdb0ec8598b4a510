/*
 * Draws the main navigation and runs what is chosen in it. Whether it is open belongs to the
 * parent, which is told through onOpen and onClose; hover, unfolded tools and the two dialogs are
 * state of its own. A choice that leaves the drawer goes through choose, which closes it before
 * the action starts, and tools that restart the page pass through leaveWork as well. Below 900
 * pixels it acts as a management dialog, above that as a rail with its own closing rules.
 */
import { lazy, type PointerEvent, type ReactNode, Suspense, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { isNativeWebUiUpdateSupported } from '../../agent/update/nativeWebUi'
import { updateState } from '../../agent/update/updateState'
import type { SessionUser } from '../../auth/types'
import { classes } from '../../ui/classes'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { close, down, forward } from '../../ui/controls/icons'
import { openLayer } from '../../ui/layers/layers'
import { leaveWork } from '../../ui/layers/unsavedWork'
import { useManagementDialog } from '../../ui/layers/useManagementDialog'
import type { PageIconName } from '../../ui/page/icons/glyphs'
import { PageIcon } from '../../ui/page/icons/PageIcon'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { useAppearance } from '../appearance/useAppearance'
import { initialOf } from '../Header'
import { setTheme } from '../useTheme'
import { VersionBadge } from '../version/VersionBadge'
import type { Viewer } from '../workspace'
import { DeviceMode } from './DeviceMode'
import { type DrawerPage, drawerPagesFor } from './drawerPages'
import * as maintenance from './maintenance'

/**
 * The dialog is fetched when it is first drawn. lazy expects a default export, so the named one is
 * wrapped.
 */
const AppearanceDialog = lazy(async () => ({
  default: (await import('../appearance/dialog/AppearanceDialog')).AppearanceDialog,
}))

/**
 * Ties together the nav, its registration as a dialog and the selector by which focusMenuButton
 * finds the menu button.
 */
const ID = 'main-navigation'

interface DrawerProps {
  user: SessionUser
  viewer: Viewer
  page: string
  isOpen: boolean
  onOpen: () => void
  onClose: () => void
  onOpenPage: (page: string) => void
}

/**
 * Slides in over the page on a phone. A wide screen always shows it as a rail of icons that widens under a moving mouse,
 * around the focus of the keyboard (see drawer.css) and with the first tap of a finger.
 */
export function Drawer({ user, viewer, page, isOpen, onOpen, onClose, onOpenPage }: DrawerProps) {
  const isRail = useMediaQuery('(min-width: 900px)')
  const drawer = useRef<HTMLElement>(null)
  // A ref, because it is written at pointerdown and read at the click of the same tap, and nothing
  // drawn depends on it.
  const isFirstTap = useRef(false)
  // Widens the rail without telling the parent, so isOpen may be false while the rail looks open.
  // On a narrow screen it has no effect.
  const [isHovered, setHovered] = useState(false)
  const [isToolsOpen, setToolsOpen] = useState(false)
  const [isLookOpen, setLookOpen] = useState(false)
  // Lives here because both the About entry and the version badge open it, and because the rail
  // must not close meanwhile.
  const [isAboutOpen, setAboutOpen] = useState(false)
  const appearance = useAppearance(user.id)
  const { pendingUpdate, isApplying } = useStore(updateState)
  // Where this holds, Refresh UI runs in place and the drawer stays open, so that its label can
  // show the progress. Elsewhere the tool goes through chooseTool.
  const isShellUpdated = isNativeWebUiUpdateSupported()
  const otherTheme = appearance.theme === 'light' ? 'dark' : 'light'

  // Hover has to be reset too: with isOpen false, a hovered rail would still be drawn as open. The
  // tools are folded so that the drawer opens without them the next time.
  const leave = () => {
    setHovered(false)
    setToolsOpen(false)
    onClose()
  }
  const closeOnBack = () => {
    leave()
    return true
  }
  // Null on a wide screen, where useRailClosing takes over, so at most one of the two is active.
  useManagementDialog(isOpen && !isRail ? ID : null, leave, { onBack: closeOnBack })
  // Paused while a dialog is up. The appearance dialog is drawn outside the nav, so a press in it
  // would count as a press beside the rail and close it.
  useRailClosing(isOpen && isRail && !isLookOpen && !isAboutOpen, drawer, leave)

  // Every press decides anew. A finger or pen on a narrow rail gives true, so its click will only
  // widen the rail; a mouse, or an open rail, gives false and the click goes through.
  function notePress(event: PointerEvent) {
    isFirstTap.current = isRail && !isOpen && event.pointerType !== 'mouse'
  }

  // Closes first and does not wait for the action, so the drawer is gone however long the action
  // takes.
  function choose(action: () => unknown) {
    // The rail stays wide around a focused entry.
    if (isRail && document.activeElement instanceof HTMLElement) document.activeElement.blur()
    leave()
    void action()
  }
  /** These end with a new start of the page. */
  const chooseTool = (tool: () => Promise<void>) => choose(() => leaveWork(tool))

  // Computed on each render, so the entries follow a change in the viewer's rights.
  const { beforeTools, afterTools } = drawerPagesFor(viewer)
  const toEntry = ({ id, label, icon }: DrawerPage) => (
    <Entry
      key={id}
      label={label}
      icon={icon}
      isCurrent={id === page}
      onChoose={() => choose(() => onOpenPage(id))}
    />
  )

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape for it */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the same */}
      <div className="drawer-shade" data-open={isOpen && !isRail} onClick={leave} />
      <nav
        ref={drawer}
        id={ID}
        data-management-dialog={ID}
        aria-label="Main navigation"
        className="drawer"
        data-state={isOpen || (isRail && isHovered) ? 'open' : isRail ? 'rail' : 'closed'}
        inert={!isOpen && !isRail}
        onPointerDownCapture={notePress}
        onKeyDown={event => {
          // Works for a rail that is wide merely through focus, when useRailClosing is not
          // listening because isOpen is false.
          if (isRail && event.key === 'Escape') focusMenuButton()
        }}
        onClickCapture={event => {
          // Runs in the capture phase, before the click handler of the entry under the finger.
          // That is what allows the first tap to be swallowed.
          if (!isFirstTap.current) return
          // Spent by this one click, so the second tap reaches its entry.
          isFirstTap.current = false
          event.stopPropagation()
          event.preventDefault()
          onOpen()
        }}
        onPointerMove={event => {
          // Fingers send pointermove as well, and must widen the rail by a tap instead.
          if (event.pointerType === 'mouse') setHovered(true)
        }}
        onPointerLeave={event => {
          // Also closes a rail that was opened by the menu button or a tap, once a mouse leaves
          // it. A lifted finger sends pointerleave too and would otherwise close what it has just
          // opened.
          if (isRail && event.pointerType === 'mouse') leave()
        }}
      >
        <div className="drawer__person">
          <span className="drawer__initial">{initialOf(user)}</span>
          <span className="drawer__label">
            <b>{user.full_name || user.username || 'User'}</b>
            <small>{user.email || 'No email'}</small>
          </span>
          <IconButton name="Close sidebar" icon={close} className="drawer__close" onClick={leave} />
        </div>
        <div className="drawer__entries">
          {beforeTools.map(toEntry)}
          <Entry
            label={otherTheme === 'dark' ? 'Dark Mode' : 'Light Mode'}
            name={`Switch to ${otherTheme} theme`}
            icon={otherTheme === 'dark' ? 'moon' : 'sun'}
            onChoose={() => {
              // Not wrapped in choose: the drawer stays open after a change of theme.
              appearance.update({ theme: otherTheme })
              void setTheme(otherTheme)
            }}
          />
          <Entry label="Appearance" icon="appearance" opensDialog onChoose={() => setLookOpen(true)} />
          {isShellUpdated && pendingUpdate && (
            <Entry
              label={isApplying ? 'Updating…' : 'Update Now'}
              icon="refresh"
              isDisabled={isApplying}
              onChoose={maintenance.refreshInterface}
            />
          )}
          <Entry
            label="Refresh & Clear"
            icon="refresh"
            isExpanded={isToolsOpen}
            onChoose={() => setToolsOpen(!isToolsOpen)}
          />
          {isToolsOpen && (
            <div className="drawer__tools">
              <Tool
                onChoose={
                  isShellUpdated
                    ? maintenance.refreshInterface
                    : () => chooseTool(maintenance.refreshInterface)
                }
              >
                {isShellUpdated && isApplying ? 'Updating…' : 'Refresh UI'}
              </Tool>
              <Tool onChoose={() => choose(maintenance.clearCachedFiles)}>Clear Cache</Tool>
              {!viewer.hasUnsentWork && (
                <Tool onChoose={() => chooseTool(maintenance.clearOfflineData)}>Clear Offline Data</Tool>
              )}
              <Tool onChoose={() => chooseTool(maintenance.clearSignInData)}>Clear Auth Data</Tool>
              {!viewer.hasUnsentWork && (
                <Tool isDanger onChoose={() => chooseTool(maintenance.clearAllBrowserData)}>
                  Clear ALL Browser Data
                </Tool>
              )}
            </div>
          )}
          {afterTools.map(toEntry)}
          <Entry label="About" icon="about" opensDialog onChoose={() => setAboutOpen(true)} />
        </div>
        <Entry label="Logout" icon="logout" isDanger onChoose={() => choose(maintenance.signOut)} />
        <div className="drawer__foot">
          <DeviceMode />
          <VersionBadge
            isOpen={isAboutOpen}
            onOpen={() => setAboutOpen(true)}
            onClose={() => setAboutOpen(false)}
          />
        </div>
      </nav>
      {isLookOpen && (
        <Suspense>
          <AppearanceDialog userId={user.id} onClose={() => setLookOpen(false)} />
        </Suspense>
      )}
    </>
  )
}

interface EntryProps {
  label: string
  /** Where the label says too little to somebody who does not see the icon. */
  name?: string
  icon: PageIconName
  isCurrent?: boolean
  /**
   * Undefined means that the entry unfolds nothing, and it gets no arrow. False draws the arrow
   * forward, true draws it down.
   */
  isExpanded?: boolean
  isDanger?: boolean
  isDisabled?: boolean
  opensDialog?: boolean
  onChoose: () => void
}

/**
 * The title carries the label because a narrow rail shows little more than the icon. With name
 * left out, aria-label is absent and the visible label names the button.
 */
function Entry(props: EntryProps) {
  const { label, name, icon, isCurrent, isExpanded, isDanger, isDisabled, opensDialog, onChoose } = props
  return (
    <button
      type="button"
      className={classes('drawer__entry', isDanger && 'drawer__entry--danger')}
      title={label}
      aria-label={name}
      aria-haspopup={opensDialog && 'dialog'}
      aria-current={isCurrent ? 'page' : undefined}
      aria-expanded={isExpanded}
      disabled={isDisabled}
      onClick={onChoose}
    >
      <PageIcon name={icon} size={22} />
      <span className="drawer__label">{label}</span>
      {isExpanded !== undefined && <Icon of={isExpanded ? down : forward} size={14} />}
    </button>
  )
}

/**
 * An unfolded line below Refresh & Clear. It has no icon, and borrows the danger class of Entry.
 */
function Tool({
  children,
  isDanger,
  onChoose,
}: {
  children: ReactNode
  isDanger?: boolean
  onChoose: () => void
}) {
  return (
    <button
      type="button"
      className={classes('drawer__tool', isDanger && 'drawer__entry--danger')}
      onClick={onChoose}
    >
      {children}
    </button>
  )
}

/** The rail narrows when the focus leaves it. */
const focusMenuButton = () =>
  document.querySelector<HTMLElement>(`[aria-controls="${ID}"], .workspace-header__menu`)?.focus()

/** An opened rail closes on Escape and on a press beside it. The page stays usable, so that it is no dialog. */
function useRailClosing(isOpen: boolean, drawer: { current: HTMLElement | null }, onClose: () => void) {
  // The caller passes a new function on every render. Reading it through a ref keeps it current
  // without closing and opening the layer each time, which would happen if it were a dependency of
  // the effect.
  const latest = useRef(onClose)
  latest.current = onClose
  useEffect(() => {
    if (!isOpen) return
    const onPress = (event: Event) => {
      // A press inside the nav is left to the entries.
      if (!drawer.current?.contains(event.target as Node)) latest.current()
    }
    const removeLayer = openLayer({
      onEscape: () => {
        latest.current()
        // Closing alone is not enough: the rail stays wide around the focus, so the focus has to
        // move out.
        focusMenuButton()
      },
    })
    // The capture phase hears the press even if something on the page stops it from bubbling.
    // Removal must name the same phase, or the listener would stay.
    document.addEventListener('pointerdown', onPress, true)
    return () => {
      removeLayer()
      document.removeEventListener('pointerdown', onPress, true)
    }
  }, [isOpen, drawer])
}
