import { useEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { type Product, productIds } from '../../../data/products/product'
import { keyOf } from '../../../data/records/links'
import { buildProductStockReferenceMaps, type StockReference } from '../../../data/stock/referenceMaps'
import { isStockInMovement, type StockMovement } from '../../../data/stock/stockMovement'
import { onAppEvent } from '../../../foundation/events'
import { onStored } from '../../../storage/live/onStored'
import { getById } from '../../../storage/reads/queries'

// A product's latest bill and supplier stand in its stock movements, which are too many to read for a catalogue. They
// are read for the cards that are drawn, a few at a time.

const BATCH = 24
const MOST_KEPT = 2_000
/** Typing and scrolling draw cards that are gone again before anybody could read them. */
const FIRST_PAUSE_MS = 100
const NEXT_PAUSE_MS = 16

/** By `keyOf`, oldest first. An outdated entry is shown until the next is there. */
const entries = createStore<ReadonlyMap<string, StockReference | undefined>>(() => new Map())
/** One for each card: two may show the same product. */
const drawn = new Set<{ product: Product }>()
/** The products whose entry holds or is on its way. An edited product is another object. */
let current = new WeakSet<Product>()
let isBusy = false

const drawnProducts = () => [...drawn].map(({ product }) => product)
const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
const nextBatch = () =>
  drawnProducts()
    .filter(product => !current.has(product))
    .slice(0, BATCH)

async function readMissing(): Promise<void> {
  if (isBusy || drawn.size === 0) return
  isBusy = true
  await pause(FIRST_PAUSE_MS)
  for (let batch = nextBatch(); batch.length > 0; batch = nextBatch()) {
    // The cards then keep the names that the product itself gives.
    await readBatch(batch).catch(error => console.warn('Failed to read the bills of products:', error))
    await pause(NEXT_PAUSE_MS)
  }
  isBusy = false
}

async function readBatch(batch: readonly Product[]): Promise<void> {
  for (const product of batch) current.add(product)
  const before = entries.getState()
  const { billMap } = await buildProductStockReferenceMaps({
    productIds: batch.flatMap(productIds),
    latestStockInOnly: true,
    cardProducts: batch,
  })
  // Only a change of the branch replaces them meanwhile.
  if (entries.getState() !== before) return
  const next = new Map(before)
  for (const product of batch) next.set(keyOf(product), billMap[productIds(product)[0] ?? ''])
  if (next.size > MOST_KEPT) {
    const shown = drawnProducts()
    const keys = new Set(shown.map(keyOf))
    for (const key of next.keys()) if (!keys.has(key)) next.delete(key)
    current = new WeakSet(shown.filter(product => current.has(product)))
  }
  entries.setState(next, true)
}

function forgetAll(): void {
  current = new WeakSet()
  void readMissing()
}

/** Sales move stock all day and change no bill. */
async function forgetAfterStockIn(keys: readonly string[] | 'all'): Promise<void> {
  if (keys === 'all' || keys.length > BATCH || drawn.size === 0) return forgetAll()
  const movements = await Promise.all(keys.map(key => getById<StockMovement>('stock_movements', key)))
  if (movements.some(movement => !movement || isStockInMovement(movement))) forgetAll()
}

onStored(['supplier_bills', 'suppliers', 'categories'], forgetAll)
onStored(['stock_movements'], ({ stock_movements = [] }) => {
  forgetAfterStockIn(stock_movements).catch(forgetAll)
})
onAppEvent('scopeChanged', () => {
  entries.setState(new Map(), true)
  forgetAll()
})

/** What the latest stock-in says of a product. Undefined until it has been read. */
export function useCardMetadata(product: Product): StockReference | undefined {
  useEffect(() => {
    const card = { product }
    drawn.add(card)
    void readMissing()
    return () => void drawn.delete(card)
  }, [product])
  return useStore(entries, known => known.get(keyOf(product)))
}
