/*
 * Pins which program an address opens, first without and then with the customer display.
 */
import { expect, test } from 'vitest'
import { programFor } from './program'

// The shop needs the slash after "store", and a query name counts even without a value. Consent
// needs an exact path, so a page below the base stays with the cashier.
test.each([
  ['/app/', '', 'cashier'],
  ['/app/store/soap', '?customer_display=1&mcp_approval=3', 'shop'],
  ['/app/store', '', 'cashier'],
  ['/connect/approve', '?mcp_approval', 'consent'],
  ['/connect/approve', '?mcp_product_image=3', 'cashier'],
  ['/app/', '?mcp_approval=3', 'consent'],
  ['/app/', '?mcp_product_image', 'consent'],
  ['/app/bills', '?mcp_approval=3', 'cashier'],
])('%s%s opens the program %s', (pathname, search, program) => {
  expect(programFor({ pathname, search }, '/app/', false)).toBe(program)
})

test('the customer display stands behind shop and consent, and before the cashier', () => {
  expect(programFor({ pathname: '/app/', search: '' }, '/app/', true)).toBe('display')
  expect(programFor({ pathname: '/app/store/', search: '' }, '/app/', true)).toBe('shop')
})
