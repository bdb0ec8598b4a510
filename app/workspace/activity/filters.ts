/*
 * Holds the choices that narrow the feed. The entities decide which rows are read; the kind then
 * drops lines after they are built, since one sales row may be a sale, a refund or an exchange.
 */
import type { ActivityItem } from './items'
import { ENTITIES, type Entity } from './kinds'

export interface ActivityFilter {
  label: string
  entities: readonly Entity[]
  /** Left out: every line of these entities. */
  kind?: ActivityItem['kind']
  /**
   * Without it a product gives a line only if its last change lies within eight seconds of its
   * creation.
   */
  includeProductUpdates?: true
}

export const ALL: ActivityFilter = { label: 'All', entities: ENTITIES }

export const ACTIVITY_FILTERS: readonly ActivityFilter[] = [
  ALL,
  { label: 'Sales', entities: ['sales'], kind: 'sale' },
  { label: 'Refund', entities: ['sales', 'stock_movements'], kind: 'refund' },
  { label: 'Exchanges', entities: ['sales', 'stock_movements', 'exchange_tokens'], kind: 'exchange' },
  { label: 'Stock', entities: ['stock_movements'], kind: 'stock' },
  { label: 'Products', entities: ['products'], includeProductUpdates: true },
  { label: 'Expenses', entities: ['expenses'] },
  { label: 'Supplier', entities: ['supplier_bills'] },
  { label: 'Staff', entities: ['timecards', 'employees'] },
  { label: 'Held', entities: ['held_bills'] },
  { label: 'Other', entities: ['customers', 'cash_registers', 'accounts', 'transactions'] },
]

/**
 * ALL is recognised by identity, not by its label.
 */
export const activityEmptyText = (filter: ActivityFilter) =>
  filter === ALL ? 'No local activity yet' : `No ${filter.label.toLowerCase()} activity yet`
