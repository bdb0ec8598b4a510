/*
 * Holds the titles and empty texts of the bill lists and decides at which level a list stands:
 * months, days or single bills. A table gives the basic view of each list, and describeBills then
 * overrides its texts and sets the grouping from the step and the length of the period.
 */
import type { BillListId } from '../../../../common/reports/billLists'
import { type Days, type Grouping, getDrillGroupingMode } from '../../../../common/reports/period'
import { groupLabel } from '../formats'
import type { Step } from '../steps'

/** How one list of bills differs from the others. */
export interface BillView {
  title: string
  empty: string
  /** Long periods are listed by month and day first. */
  grouped?: { subject: string; name: string; monthTitle: string; monthEmpty: string; dayEmpty?: string }
  /** Its rows show one figure of each bill and nothing else, the largest first. */
  figure?: 'profit' | 'discount'
}

/**
 * The Record type demands an entry for each list id, so a new id does not compile until it is
 * described here.
 */
const VIEWS: Record<BillListId, (step: Step, isHighestFirst: boolean) => BillView> = {
  sales: (_, isHighestFirst) => ({
    title: isHighestFirst ? 'All Sales (Highest First)' : 'All Sales (Newest First)',
    empty: 'No sales',
    grouped: {
      subject: 'Sales',
      name: 'Sales',
      monthTitle: 'By Day',
      monthEmpty: 'No sales in this month',
      dayEmpty: 'No sales in this period',
    },
  }),
  grossProfit: () => ({
    title: 'Bills with Gross Profit (High to Low)',
    empty: 'No bills found for this period',
    grouped: {
      subject: 'Gross Profit',
      name: 'Gross Profit',
      monthTitle: 'Gross Profit by Day',
      monthEmpty: 'No bills found for this month',
    },
    figure: 'profit',
  }),
  discounts: () => ({
    title: 'Bills with Discounts (High to Low)',
    empty: 'No bills with discounts',
    grouped: {
      subject: 'Discount',
      name: 'Discounts',
      monthTitle: 'Discounts by Day',
      monthEmpty: 'No bills with discounts in this month',
    },
    figure: 'discount',
  }),
  refunds: () => ({ title: 'Refunds', empty: 'No refunds' }),
  exchanges: () => ({ title: 'Exchange bills', empty: 'No exchange bills' }),
  // The default keeps toLowerCase from being called on undefined when a step carries no name.
  paymentMethodBills: ({ name = '' }) => ({
    title: `${name} Payments - Bills`,
    empty: `No bills paid with ${name.toLowerCase()}`,
  }),
  cashierBills: ({ name }) => ({
    title: name ? `${name} bills` : 'Cashier bills',
    empty: 'No bills for this cashier and register',
  }),
}

/** The view at the level that the step has reached. */
export function describeBills(
  list: BillListId,
  step: Step,
  days: Days,
  isHighestFirst: boolean,
): BillView & { grouping: Grouping } {
  const view = VIEWS[list](step, isHighestFirst)
  const { grouped } = view
  const { within } = step
  // A list without group texts shows its bills directly, however long the period is.
  if (!grouped) return { ...view, grouping: 'none' }
  // A day such as '2024-05-10' has 10 characters against the 7 of a month, so it goes straight to
  // its bills. This test has to come before the next one, which accepts any value and would treat
  // a day as a month.
  if (within && within.length > 'YYYY-MM'.length) {
    return {
      ...view,
      grouping: 'none',
      title: `${groupLabel(within)} ${grouped.name}`,
      empty: grouped.dayEmpty ?? view.empty,
    }
  }
  if (within)
    return {
      ...view,
      grouping: 'day',
      title: `${groupLabel(within)} - ${grouped.monthTitle}`,
      empty: grouped.monthEmpty,
    }
  // Nothing has been opened yet, so the period alone decides. Without grouping the basic title
  // stays, the only place where the chosen order of sales can show in it.
  const grouping = getDrillGroupingMode(days)
  if (grouping === 'none') return { ...view, grouping }
  return {
    ...view,
    grouping,
    title: `${grouped.subject} by ${grouping === 'month' ? 'Month' : 'Day'} (Highest First)`,
  }
}
