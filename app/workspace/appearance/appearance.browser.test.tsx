/*
 * Runs the look of a page and its dialog in a real browser, against the real local storage.
 * Surface stands in for a page of one person or of a guest. The tests change the theme, the
 * storage or the controls and then read the computed style or the saved preferences, polling where
 * the page has to render first.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { lsUnderscore } from '../../foundation/slot'
import { show } from '../../ui/testing'
import { AppearancePage } from './AppearancePage'
import { AppearanceDialog } from './dialog/AppearanceDialog'
import {
  appearanceStorageKey,
  beginAppearance,
  DEFAULT_APPEARANCE,
  loadAppearance,
  saveAppearance,
} from './preferences'
import { useAppearance } from './useAppearance'

// The tests share one storage and one root element, so each begins with the same empty storage,
// performance mode and theme.
beforeEach(() => {
  localStorage.clear()
  localStorage.setItem(lsUnderscore('device_perf_mode'), 'high')
  document.documentElement.dataset.theme = 'dark'
})

function Surface({ userId }: { userId?: number }) {
  const appearance = useAppearance(userId)
  return (
    <AppearancePage appearance={appearance} data-testid={`page-${userId ?? 'guest'}`}>
      <button
        type="button"
        onClick={() => saveAppearance(userId, { ...appearance.preferences, accent: 'blue' })}
      >
        Blue for {userId ?? 'guests'}
      </button>
    </AppearancePage>
  )
}
const surface = (name: string | number) => page.getByTestId(`page-${name}`)
/**
 * Read from the computed style, so it proves that the variable has reached the element and not
 * just the state.
 */
const accentOf7 = () => getComputedStyle(surface(7).element()).getPropertyValue('--ui-accent')

test('a page follows the theme of the application, its own person and other windows', async () => {
  show(<Surface userId={7} />)
  await expect.element(surface(7)).toHaveAttribute('data-theme', 'dark')
  document.documentElement.dataset.theme = 'light'
  await expect.element(surface(7)).toHaveAttribute('data-theme', 'light')
  // Dialogs are drawn into the body.
  await expect.poll(() => document.body.dataset.theme).toBe('light')

  await page.getByRole('button', { name: 'Blue for 7' }).click()
  await expect.poll(accentOf7).toBe('#3b82f6')
  // Without an id the choice of person 7 is found too: saving for somebody also sets what a page
  // without a person shows.
  expect(loadAppearance().accent).toBe('blue')

  const key = appearanceStorageKey(7)
  localStorage.setItem(key, JSON.stringify({ accent: 'green' }))
  // A browser sends no storage event to the window that wrote, so the test plays the other window
  // itself.
  dispatchEvent(new StorageEvent('storage', { key }))
  await expect.poll(accentOf7).toBe('#22c55e')
  localStorage.clear()
  // A null key is what the browser reports when the whole storage was cleared; the accent must
  // then fall back to the default.
  dispatchEvent(new StorageEvent('storage', { key: null }))
  await expect.poll(accentOf7).toBe('#ff6b35')
})

// Person 8 must not inherit the blue that 7 has just saved, and beginning again as 7 must not wipe
// it.
test('a newcomer begins with the defaults, and a choice of his is kept', () => {
  saveAppearance(7, { ...DEFAULT_APPEARANCE, accent: 'blue' })
  beginAppearance(8)
  expect(loadAppearance(8)).toEqual(DEFAULT_APPEARANCE)
  beginAppearance(7)
  expect(loadAppearance(7).accent).toBe('blue')
})

test('the dialog saves each whole choice at once and nothing half typed', async () => {
  show(<AppearanceDialog userId={7} onClose={() => {}} />)
  await expect.element(page.getByRole('button', { name: 'Close appearance' })).toHaveFocus()
  const accent = page.getByRole('textbox', { name: 'Accent hex' })
  // Two digits are no colour yet, so nothing is saved, and leaving the field brings back the
  // accent that is in force.
  await userEvent.fill(accent, '#12')
  expect(loadAppearance(7).primaryColor).toBeNull()
  await userEvent.tab()
  await expect.element(accent).toHaveValue('#ff6b35')
  await userEvent.fill(accent, '#12ab34')
  await expect.poll(() => loadAppearance(7).primaryColor).toBe('#12ab34')

  await page.getByRole('button', { name: 'Ocean accent' }).click()
  await page.getByRole('switch', { name: 'Accent glow' }).click()
  await page.getByRole('tab', { name: 'Icons' }).click()
  await page.getByRole('button', { name: /^Pixel/ }).click()
  // The comparison covers the whole object: picking a ready accent must also drop the #12ab34
  // typed before.
  expect(loadAppearance(7)).toEqual({
    ...DEFAULT_APPEARANCE,
    accent: 'cyan',
    iconStyle: 'pixel',
    effects: { ...DEFAULT_APPEARANCE.effects, glow: false },
  })
})
