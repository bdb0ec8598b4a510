/*
 * Draws the overlay in a real browser over a fresh till store and checks what it shows or does in
 * three states: stock being added, storage blocked, products still loading. Each test opens the
 * searchResults layer itself, since nothing here follows the typing.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { shop } from '../../auth/testing'
import { productRow } from '../../data/products/testing'
import { DATABASE_BLOCKED_KEY } from '../../foundation/indexedDb'
import { show } from '../../ui/testing'
import { catalogue } from '../catalogue/catalogue'
import { openLayer } from '../screen/openLayers'
import { createTillStore } from '../screen/tillStore'
import { SearchOverlay } from './SearchOverlay'

// Only loadStockDialog is replaced, by one that does nothing; the rest of the module stays real.
vi.mock('../stock/StockLayer', async load => ({ ...(await load<object>()), loadStockDialog: async () => {} }))

test('while stock is added, no part of a card sells', async () => {
  const till = createTillStore({ id: 7, ...shop })
  till.setState(({ entry }) => ({
    rights: { isOwnerOrAdmin: true, hasPermission: () => true },
    isAddingStock: true,
    entry: { ...entry, searchText: 'prod', results: [productRow(1)] },
  }))
  openLayer(till, 'searchResults')
  show(<SearchOverlay till={till} />)
  await page.getByRole('button', { name: 'Add to cart' }).click()
  // Polled, because takeProduct starts openStockOf without waiting for it.
  await expect.poll(() => till.getState().layers.at(-1)?.name).toBe('stockAdjustment')
  expect(till.getState().bill.lines).toEqual([])
})

test('a search says why it finds nothing on a device whose storage is damaged', async () => {
  localStorage.setItem(DATABASE_BLOCKED_KEY, 'true')
  // Registered before anything can fail: a key left behind would change what later tests see.
  onTestFinished(() => localStorage.removeItem(DATABASE_BLOCKED_KEY))
  const till = createTillStore({ id: 7, ...shop })
  openLayer(till, 'searchResults')
  show(<SearchOverlay till={till} />)
  await expect.element(page.getByText('The storage of this device is blocked or damaged')).toBeVisible()
})

test('nobody is invited to add an item while the products are still being read', async () => {
  vi.spyOn(catalogue, 'isRead').mockReturnValue(false)
  onTestFinished(() => void vi.restoreAllMocks())
  const till = createTillStore({ id: 7, ...shop })
  // With these rights granted, missing rights cannot be the reason why the card for a new item
  // stays away.
  till.setState({ rights: { isOwnerOrAdmin: true, hasPermission: () => true } })
  openLayer(till, 'searchResults')
  show(<SearchOverlay till={till} />)
  await expect.element(page.getByText('Loading products…')).toBeVisible()
  await expect.element(page.getByText('Add New Item')).not.toBeInTheDocument()
})
