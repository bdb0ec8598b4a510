import { type ComponentType, lazy } from 'react'
import type { Page } from './workspace'

/** The code of a screen is fetched when its page is opened for the first time. */
function screen<Name extends string, Props>(
  load: () => Promise<Record<Name, ComponentType<Props>>>,
  name: Name,
) {
  return lazy(async () => ({ default: (await load())[name] }))
}

const ProfilePage = screen(() => import('./ProfilePage'), 'ProfilePage')

/**
 * Every page of the workspace. A new page is one entry here; the home page, the drawer and the tabs offer it from then
 * on in the place they keep for its id (tiles.ts, drawerEntries.ts).
 */
export const PAGES: Page[] = [
  { id: 'profile', title: 'Profile', draw: ({ user }) => <ProfilePage user={user} /> },
]

export const findPage = (id: string) => PAGES.find(page => page.id === id)

/** The home page is drawn by the workspace itself. */
export const isPage = (id: string) => id === 'dashboard' || findPage(id) !== undefined
