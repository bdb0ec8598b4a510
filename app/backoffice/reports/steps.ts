import type { BillListId } from '../../../common/reports/billLists'
import type { Action } from '../../../common/staff/permissions'

export type ViewId =
  BillListId | 'expenses' | 'paymentModes' | 'soldBy' | 'topProducts' | 'topCategories' | 'categoryItems'

/** One level below the cards. Back leaves the last one. */
export interface Step {
  view: ViewId
  /** The payment method, the cashier, or the category of goods or of expenses. */
  of?: string
  /** What staff call it. */
  name?: string
  /** The month or the day that was chosen among grouped bills. */
  within?: string
  /** Of expenses. */
  note?: string
}

export type Open = (...steps: Step[]) => void

export type May = (right: Action<'reports'>) => boolean

export const RIGHT_TO: Record<ViewId, Action<'reports'>> = {
  sales: 'view_sales',
  refunds: 'view_sales',
  grossProfit: 'view_gross_profit',
  discounts: 'view_discount',
  exchanges: 'view_exchange',
  expenses: 'view_profit',
  paymentModes: 'view_payment_modes',
  paymentMethodBills: 'view_payment_modes',
  soldBy: 'view_sold_by',
  cashierBills: 'view_sold_by',
  topProducts: 'view_stocks',
  topCategories: 'view_categories',
  categoryItems: 'view_categories',
}
