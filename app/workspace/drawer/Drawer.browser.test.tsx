/*
 * Draws the drawer at rail width in a real browser and checks how it answers touch and which
 * entries it holds back. The tests play the parent: isOpen and viewer are props, so each change is
 * drawn again by hand, while the drawer's own state lives on between the draws.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { show } from '../../ui/testing'
import { Drawer } from './Drawer'
import './drawer.css'

const viewer = {
  loading: false,
  userRole: 'cashier',
  isOwnerOrAdmin: false,
  // Denies everything, so that an entry which needs a permission has to be missing.
  hasPermission: () => false,
  isPlatformOwner: false,
  hasUnsentWork: false,
}
const user = { id: 1, username: 'nimali', full_name: null, email: '' } as never // The drawer shows no more of it.
const actions = { onOpen: vi.fn(), onClose: vi.fn(), onOpenPage: vi.fn() }
const entry = (name: string) => page.getByRole('button', { name, exact: true })

beforeEach(() => {
  // The spies in actions are shared, and calls from one test would satisfy or break the next.
  vi.clearAllMocks()
  // 1000 pixels lie above the 900 from which the drawer is a rail. The returned promise makes the
  // runner wait for the resize.
  return page.viewport(1000, 700)
})

test('the first tap of a finger widens the rail, the second one chooses', async () => {
  // Both events are needed: the drawer learns the kind of pointer from pointerdown and decides at
  // the click.
  const tap = () => {
    const profile = entry('Profile').element()
    profile.dispatchEvent(new PointerEvent('pointerdown', { pointerType: 'touch', bubbles: true }))
    profile.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  }
  const drawer = (isOpen: boolean) => (
    <Drawer user={user} viewer={viewer} page="dashboard" isOpen={isOpen} {...actions} />
  )
  const draw = show(drawer(false))
  tap()
  expect(actions.onOpen).toHaveBeenCalled()
  expect(actions.onOpenPage).not.toHaveBeenCalled()
  draw(drawer(true))
  tap()
  expect(actions.onOpenPage).toHaveBeenCalledWith('profile')
  expect(actions.onClose).toHaveBeenCalled()
})

test('offers nothing that is forbidden, or that would delete unsent work', async () => {
  const drawer = (hasUnsentWork: boolean) => (
    <Drawer user={user} viewer={{ ...viewer, hasUnsentWork }} page="dashboard" isOpen {...actions} />
  )
  const draw = show(drawer(true))
  await entry('Refresh & Clear').click()
  await expect.element(entry('Clear Cache')).toBeVisible()
  await expect.element(entry('Clear Offline Data')).not.toBeInTheDocument()
  await expect.element(entry('Clear ALL Browser Data')).not.toBeInTheDocument()
  await expect.element(entry('Business & Branch Settings')).not.toBeInTheDocument()
  // The tools are still unfolded from the click above, so no second click is needed.
  draw(drawer(false))
  await expect.element(entry('Clear Offline Data')).toBeVisible()
})
