/*
 * Arranges the sections that the cashier sees while the cart is empty. They share nothing but the
 * till, from which each takes what it needs. Thanks to memo, a redraw of the parent with the same
 * till does not redraw the panel.
 */
import { memo } from 'react'
import { useStore } from 'zustand'
import type { Till } from '../screen/tillStore'
import { AddStockGuide } from '../stock/AddStockKey'
import { DashboardStatusRow } from './DashboardStatusRow'
import { ExpensesSection } from './ExpensesSection'
import { HeldBillsSection } from './HeldBillsSection'
import { LastBillsSection } from './LastBillsSection'
import { StoreTimeBar } from './StoreTimeBar'
import { TimeClockSection } from './TimeClockSection'

/** The cashier's view of his shift, between two customers. */
export const EmptyCartDashboard = memo(function EmptyCartDashboard({ till }: { till: Till }) {
  // Only the number is selected, so other register changes cause no redraw here. A new number
  // remounts the last bills.
  const register = useStore(till, ({ register }) => register.session?.register_number)
  return (
    <section className="panel" aria-label="POS dashboard">
      <StoreTimeBar till={till} />
      <DashboardStatusRow till={till} />
      <AddStockGuide till={till} />
      <HeldBillsSection till={till} />
      {/* Filters and pages are those of one register. */}
      <LastBillsSection key={register} till={till} />
      <div className="panel-row">
        <ExpensesSection till={till} />
        <TimeClockSection till={till} />
      </div>
    </section>
  )
})
