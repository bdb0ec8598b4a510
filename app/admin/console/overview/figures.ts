/*
 * Holds the arithmetic and the text matching behind the overview's cards, as pure functions over
 * answers already fetched. The cards call these while drawing, so none of them may change its
 * input.
 */
import type { OnlineUserRecord, PlatformPresence } from '../../../../common/console/people'
import { sumOf } from '../../../../common/money'

export interface BranchSales {
  business_id: number
  branch_id: number
  business_name: string
  branch_name: string
  branch_code?: string
  total_sales: number
  bill_count: number
  last_bill_at: string | null
}

export interface SalesToday {
  total_sales: number
  date: string
  branches: BranchSales[]
}

export function sumSales({ total_sales, branches }: SalesToday) {
  // `filter` makes a new array, so the in-place `sort` leaves the answer's own `branches` in their
  // order.
  const selling = branches
    .filter(one => one.total_sales > 0 || one.bill_count > 0)
    .sort((a, b) => b.total_sales - a.total_sales)
  // The total is the server's own figure, while the bills are added up from the selling branches.
  return { total: total_sales, selling, bills: sumOf(selling, one => one.bill_count) }
}

/** One account on several devices. */
export const isDuplicate = (user: OnlineUserRecord) => user.session_count >= 2

export const sumUsers = ({ online_count, users }: PlatformPresence) => ({
  online: online_count,
  sessions: sumOf(users, user => user.session_count),
  duplicates: users.filter(isDuplicate).length,
})

/**
 * The words are joined with spaces, so "acme north" finds business Acme with branch North. A blank
 * search matches everything, and a null word joins as nothing.
 */
export const matches = (search: string, ...words: (string | number | null)[]) =>
  words.join(' ').toLowerCase().includes(search.trim().toLowerCase())
