/*
 * Compares two states of a cart to find what has been added and what has become cheaper. Lines are
 * grouped by identity, first to compare quantities and then to pair each line with its former self
 * and compare discounts. Both passes write into one map of toasts, whose first entry is the one
 * shown. A discount on the bill counts only when no line has a deal. `kickerOf` then turns the
 * chosen toast into its short label.
 */
import type { DisplayCart, DisplayCartLine } from '../../../common/display/cart'
import { toCents, toRupees } from '../../../common/money'

/** Stands among the lines' identities for a discount on the whole bill. */
export const WHOLE_BILL = '_overall'

export interface DealToast {
  kind: 'add' | 'discount' | 'both' | 'bill'
  /** None for the whole bill. */
  line?: DisplayCartLine
  /** How many of it are on the bill now. */
  count: number
  /**
   * The gain since the previous cart, not the whole discount: from 50 to 80 it is 30.
   */
  saved: number
  another: boolean
}

/**
 * Quantity and discount are left out, so a line stays the same while they change. The separator
 * keeps `ab` + `c` apart from `a` + `bc`.
 */
export const displayLineIdentity = (line: DisplayCartLine) =>
  [line.item_code, line.name, line.variant_name].join('\u0001')

/** A row keeps its key while others come and go, so that it does not flash again. */
export function customerDisplayRowKeys(lines: readonly DisplayCartLine[]): string[] {
  // Equal lines are numbered in order: the first has the bare identity, the second gets a 2 after
  // it. Without that, twins would share a key.
  const seen = new Map<string, number>()
  return lines.map(displayLineIdentity).map(identity => {
    const count = (seen.get(identity) ?? 0) + 1
    seen.set(identity, count)
    return count === 1 ? identity : `${identity}\u0002${count}`
  })
}

function byIdentity(lines: readonly DisplayCartLine[]): Map<string, DisplayCartLine[]> {
  const groups = new Map<string, DisplayCartLine[]>()
  for (const line of lines) {
    const identity = displayLineIdentity(line)
    groups.set(identity, [...(groups.get(identity) ?? []), line])
  }
  return groups
}

const quantityOf = (lines: DisplayCartLine[] = []) => lines.reduce((sum, line) => sum + line.quantity, 0)
const moreThan = (now: number, before: number) => toRupees(toCents(now) - toCents(before))

/** What the customer should notice in an open cart. `hadDeal` are the lines of this bill that were a deal before. */
export function cartNews(previous: DisplayCart | null, cart: DisplayCart, hadDeal: ReadonlySet<string>) {
  // A completed cart belongs to a finished sale, so the next one is compared with nothing and its
  // goods count as new.
  const before = previous && !previous.completed ? previous : null
  const former = byIdentity(before?.items ?? [])
  const present = byIdentity(cart.items)
  const toasts = new Map<string, DealToast>()
  for (const [identity, lines] of present) {
    const count = quantityOf(lines)
    if (count > quantityOf(former.get(identity)))
      toasts.set(identity, { kind: 'add', line: lines[0], count, saved: 0, another: false })
  }
  const added = [...toasts.keys()]

  const deals: string[] = []
  for (const [position, line] of cart.items.entries()) {
    const identity = displayLineIdentity(line)
    const twins = former.get(identity)
    // `shift` uses up the former twins, so each pairs with one line at most. This must come after
    // the quantity pass, which reads the same groups. An identity that was not there before is
    // compared with the former row at its position.
    const pair = twins ? twins.shift() : before?.items[position]
    const [was, is] = [pair?.discount_amount ?? 0, line.discount_amount]
    // Lets a line through whose quantity rose though its discount did not. From 2 pieces with 50
    // off to 3 with 48 off, the toast says 48 / 3 = 16.
    const hasGrown = pair !== undefined && line.quantity > pair.quantity && is > 0 && was > 0
    // Here the group was known but its former lines are used up: a further line of the same goods,
    // with a discount of its own, counts as another deal.
    const isExtra = twins !== undefined && !pair && is > 0
    if (is <= was && !hasGrown && !isExtra) continue
    // The spread keeps the line and count of an earlier toast, and the fields after it override
    // the rest. Setting a known key keeps its place in the map, so added goods stay ahead of lines
    // with only a deal.
    toasts.set(identity, {
      line,
      count: quantityOf(present.get(identity)),
      ...toasts.get(identity),
      kind: added.includes(identity) ? 'both' : 'discount',
      saved: is > was ? moreThan(is, was) : hasGrown ? is / line.quantity : is,
      another: isExtra || was > 0 || hadDeal.has(identity) || deals.includes(identity),
    })
    deals.push(identity)
  }

  const saved = moreThan(cart.totalDiscount, before?.totalDiscount ?? 0)
  if (deals.length === 0 && saved > 0) {
    deals.push(WHOLE_BILL)
    toasts.set(WHOLE_BILL, { kind: 'bill', count: 0, saved, another: (before?.totalDiscount ?? 0) > 0 })
  }
  const [toast] = toasts.values()
  // True also when the previous cart was completed or empty, so each new bill can have its first
  // item.
  return { added, deals, toast, isFirstItem: added.length > 0 && !before?.items.length }
}

function ordinalLabel(count: number): string {
  const whole = Math.max(1, Math.floor(count))
  const isTeen = whole % 100 >= 11 && whole % 100 <= 13
  // 21 gives `21st`, but 11 and 112 give `th` as teens. For 10 the entry is empty and for 4 there
  // is none, so both fall through to `th`.
  return `${whole}${(!isTeen && ['', 'st', 'nd', 'rd'][whole % 10]) || 'th'}`
}

export function kickerOf({ kind, count, another }: DealToast): string {
  if (kind === 'bill') return another ? 'Another deal' : 'Bill deal'
  if (kind === 'discount') return another ? 'Another' : 'Deal'
  // Two and a half kilos are not "the 2nd".
  return count > 1 && Number.isInteger(count) ? ordinalLabel(count) : 'Added'
}
