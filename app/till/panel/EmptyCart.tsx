import './panel.css'
import { type ComponentType, startTransition, useEffect, useState, useSyncExternalStore } from 'react'
import { useStore } from 'zustand'
import { whenIdle } from '../../foundation/whenIdle'
import { useRecordsComing } from '../../storage/live/useRecordsComing'
import { Icon } from '../../ui/controls/Icon'
import { cart } from '../../ui/controls/icons'
import { CashierLock } from '../access/CashierLock'
import { catalogue } from '../catalogue/catalogue'
import { mayAddItems } from '../entry/newItemStart'
import type { Till } from '../screen/tillStore'
import { AddStockGuide, AddStockKey } from '../stock/AddStockKey'

type Panel = ComponentType<{ till: Till }>

/** In place of the lines while the bill has none. Selling needs nothing of the panel, and never waits for it. */
export function EmptyCart({ till }: { till: Till }) {
  const { Panel, hasFailed } = usePanel()
  const hasSold = useStore(till, ({ feeds }) => feeds.lastBill !== null)
  // A list that is still being read may hold any number.
  const hasProducts = useSyncExternalStore(
    catalogue.subscribe,
    () => !catalogue.isWhole() || catalogue.all().length > 0,
  )
  const canAddItems = useStore(till, mayAddItems)
  const isNewShop = useRecordsComing(!hasProducts) === false && !hasProducts && !hasSold
  return (
    <>
      <div className={hasFailed ? 'till-empty' : 'panel-hint'}>
        <Icon of={cart} size={hasFailed ? 44 : 18} />
        <strong>Cart is empty</strong>
        <span>Search and add items to get started</span>
        {canAddItems && isNewShop && (
          <span className="basis-full">Nothing in stock yet? Type a name and choose “Add New Item”.</span>
        )}
        {hasFailed && (
          <>
            <div className="till-acts mt-2">
              <AddStockKey till={till} />
              <CashierLock till={till} />
            </div>
            <AddStockGuide till={till} />
          </>
        )}
      </div>
      {Panel && <Panel till={till} />}
    </>
  )
}

/** Kept, so that the panel of an empty cart stands in the next free moment. */
let loaded: Panel | undefined

export async function loadPanel(): Promise<Panel> {
  loaded ??= (await import('./EmptyCartDashboard')).EmptyCartDashboard
  return loaded
}

/** Drawn when the device has nothing else to do: the change of the last sale, and a quick next scan, come first. */
function usePanel() {
  const [state, setState] = useState<{ Panel?: Panel; hasFailed?: boolean }>({})
  useEffect(() => {
    if (state.Panel) return
    const load = () =>
      void loadPanel().then(
        Panel => startTransition(() => setState({ Panel })),
        error => {
          console.warn('[POS] Extra panel unavailable; billing remains open:', error)
          setState({ hasFailed: true })
        },
      )
    if (!state.hasFailed) return whenIdle(load, { atLatestMs: 300, otherwiseMs: 50 })
    const retry = () => navigator.onLine && !document.hidden && load()
    window.addEventListener('online', retry)
    document.addEventListener('visibilitychange', retry)
    return () => {
      window.removeEventListener('online', retry)
      document.removeEventListener('visibilitychange', retry)
    }
  }, [state.Panel, state.hasFailed])
  return state
}
