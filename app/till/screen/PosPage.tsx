/*
 * Builds the till page: a store for one user and branch, and the layout of bill and keys around
 * it. PosPage checks the scope and picks the key, MountedTill owns the store from mounting to
 * unmounting, and TillScreen hands it down to the parts. The settings dialog goes round the store,
 * by context.
 */
import './till.css'
import { type MouseEvent, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { usePermissions } from '../../auth/permissions'
import type { SessionUser } from '../../auth/types'
import { posScopeKey } from '../../data/tillScope'
import { whenIdle } from '../../foundation/whenIdle'
import { loadPrinting } from '../../printing/dispatch/printBillReceipt'
import { AddAccountPaymentButton } from '../customer/AddAccountPaymentButton'
import { EmptyCart, loadPanel } from '../panel/EmptyCart'
import { UnsavedSales } from '../payment/UnsavedSales'
import { SearchBar } from '../search/SearchBar'
import { SearchOverlay } from '../search/SearchOverlay'
import { CartHeader } from './CartHeader'
import { CartTable } from './CartTable'
import { DialogHost, loadDialogs } from './DialogHost'
import { followTill } from './followTill'
import { OutOfStockBanner, TillToast } from './Notices'
import { type SettingsDialog, SettingsDialogContext } from './SettingsLayer'
import { createTillStore, type Till, type TillScope } from './tillStore'
import { usePanels } from './usePanels'
import { Workbench } from './Workbench'

interface PosPageProps {
  user: SessionUser
  onBack: () => void
  Settings?: SettingsDialog
}

/** The till of one person in one branch: anybody else, or another branch, finds a till of his own. */
export function PosPage({ user, onBack, Settings }: PosPageProps) {
  const { id, business_id, branch_id } = user
  // Undefined is caught as well, while an id of 0 passes. Without both ids there is no scope to
  // make a till for.
  if (business_id == null || branch_id == null) return null
  return (
    <SettingsDialogContext value={Settings}>
      <MountedTill key={posScopeKey(user)} scope={{ id, business_id, branch_id }} onBack={onBack} />
    </SettingsDialogContext>
  )
}

/**
 * The store is made in an effect, not while drawing, so each one has a cleanup that ends it; until
 * then nothing is shown. The effect reads scope once, so another scope needs another key in
 * PosPage.
 */
function MountedTill({ scope, onBack }: { scope: TillScope; onBack: () => void }) {
  const [till, setTill] = useState<Till | null>(null)
  useEffect(() => {
    const mounted = createTillStore(scope, onBack)
    const stop = followTill(mounted)
    setTill(mounted)
    // One failed fetch neither holds up the others nor rejects the whole.
    const loadRest = () => void Promise.allSettled([loadDialogs(), loadPanel(), loadPrinting()])
    const forgetDialogs = whenIdle(loadRest, { atLatestMs: 5_000, otherwiseMs: 2_000 })
    return () => {
      // The waiting fetch and the followers are stopped first, and the store they were given ends
      // last.
      forgetDialogs()
      stop()
      mounted.end()
    }
    // The page is made anew for another scope.
  }, [])
  return till && <TillScreen till={till} onBack={onBack} />
}

/** A pressed button or line leaves the caret where it was, in the search bar. */
function keepFocus(event: MouseEvent) {
  // Preventing mousedown stops the focus from moving but not the click. Buttons in the notices
  // count too, although they hang on the body, because React events bubble along the component
  // tree.
  if (event.target instanceof Element && event.target.closest('button, .till-row')) event.preventDefault()
}

function TillScreen({ till, onBack }: { till: Till; onBack: () => void }) {
  const rights = usePermissions()
  // Copies the rights into the store, where code without hooks can read them. It runs after
  // drawing, so the first drawing comes before it.
  useEffect(() => till.setState({ rights }), [till, rights])
  const { layoutProps, dividerProps } = usePanels()
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus
    <div className="pos-page-fullscreen" onMouseDown={keepFocus}>
      <div className="till" {...layoutProps}>
        <section className="till-left" aria-label="Bill">
          <SearchBar till={till} onBack={onBack}>
            <AddAccountPaymentButton till={till} />
          </SearchBar>
          <UnsavedSales till={till} />
          <div className="till-cart">
            <CartHeader till={till} />
            {/* What the customer pays stays in sight while something is searched or an amount is typed. */}
            <div className="till-body">
              <Cart till={till} />
              <SearchOverlay till={till} />
            </div>
            <DialogHost till={till} />
          </div>
        </section>
        <div className="till-divider" {...dividerProps} />
        <section className="till-right" aria-label="Payment and keys">
          <Workbench till={till} />
        </section>
      </div>
      <TillToast till={till} />
      <OutOfStockBanner />
    </div>
  )
}

function Cart({ till }: { till: Till }) {
  // The selector gives a boolean, so a second item doesn't draw Cart again; only the step between
  // empty and filled does.
  const isEmpty = useStore(till, state => state.bill.lines.length === 0)
  const isReady = useStore(till, state => state.isReady)
  if (!isEmpty) return <CartTable till={till} />
  // An empty bill shows nothing until the till is ready, while a bill with lines doesn't wait for
  // that.
  return isReady && <EmptyCart till={till} />
}
