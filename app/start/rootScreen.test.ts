/*
 * Checks each root screen against a session state that differs from a complete one.
 */
import { expect, test } from 'vitest'
import { rootScreen } from './rootScreen'

/**
 * All three ids are needed for home; the cast lets this partial person pass the type check.
 */
const owner = { id: 1, business_id: 2, branch_id: 3 } as never
const state = { isLoading: false, isAuthenticated: true, user: owner, isAccessAllowed: true }

test.each([
  ['loading', { ...state, isLoading: true }],
  ['signedOut', { ...state, isAuthenticated: false, user: null }],
  ['loading', { ...state, isAccessAllowed: false }],
  ['loading', { ...state, user: null }],
  ['setup', { ...state, user: { id: 1, business_id: 2, branch_id: null } as never }],
  ['home', state],
] as const)('shows %s', (screen, shown) => {
  expect(rootScreen(shown)).toBe(screen)
})
