/*
 * Adds up what the lines of the counted bills sold, by item and by category. computeItems takes
 * the lines from the caller's linesOf, builds one label per item and adds each line to the items;
 * goods with a positive amount go on to their category as well. Categories and the items within
 * them are kept in separate maps and joined by the category's name at the end. billQuantity stands
 * apart and counts the pieces of a single bill.
 */
import { readCents, sumOf, toCents } from '../money'
import { isCharge, isExchangeReturn, isQuickItem, isRefundLine } from '../sale/lineKinds'
import type { StoredSaleLine } from '../sale/records'
import { firstText } from '../text/cleanText'
import { readNumber } from '../text/numbers'
import { maskVoucherCodes } from '../vouchers/codePattern'
import { findName, type Names, type ReportBill } from './bills'
import { addTo, largestFirst, type Sum } from './figures'

export interface ReportItems {
  /** The item that first reached the largest count. */
  top: { name: string; label: string; count: number } | undefined
  /** Most sold first; charges and returns are among them. */
  items: Sum[]
  /** The ten largest, of goods alone. */
  categories: (Sum & { items: Sum[] })[]
}

const TOP_CATEGORIES = 10

const comesBack = (line: StoredSaleLine) => isExchangeReturn(line) || isRefundLine(line)

/** How many pieces a bill sold; where it sold none, how many came back. */
export function billQuantity(lines: readonly StoredSaleLine[]): number {
  const pieces = (some: readonly StoredSaleLine[]) =>
    sumOf(some, line => Math.abs(readNumber(line.quantity) ?? 0))
  // Two sold and one returned give 2; three returned and none sold give 3. When the quantities add
  // up to nothing, the number of lines is taken.
  return pieces(lines.filter(line => !comesBack(line))) || pieces(lines) || lines.length
}

function centsOf(line: StoredSaleLine, count: number): number {
  // A stored total wins over price times count, and the discount is then not taken off again.
  if (line.line_total !== undefined) return readCents(line.line_total)
  const price = readNumber(line.unit_price ?? line.price ?? line.selling_price) ?? 0
  // The discount is taken off once per line, not per piece: 3 at 2.50 less 1.00 give 650 cents. A
  // larger discount ends at 0.
  return Math.max(0, toCents(price * count) - readCents(line.discount_amount))
}

export function computeItems(
  bills: readonly ReportBill[],
  linesOf: (bill: ReportBill) => readonly StoredSaleLine[],
  categoryNames: Names,
): ReportItems {
  const items = new Map<string, Sum>()
  const categories = new Map<string, Sum>()
  const itemsByCategory = new Map<string, Map<string, Sum>>()
  let top: ReportItems['top']

  for (const bill of bills) {
    // Lines are not even asked for when the bill is not counted.
    for (const line of bill.isCounted ? linesOf(bill) : []) {
      const sold = maskVoucherCodes(String(line.product_name || line.name || 'Unknown'))
      const name = `${sold} ${line.variant_name ?? ''}`.trim()
      const code = String(line.item_code || line.barcode || line.product_code || 'N/A')
        .trim()
        .toUpperCase()
      // The label is also the key, so one name with two codes makes two items.
      const label = `${name} (${code})`
      // A quantity that is missing, unreadable or 0 counts as one piece.
      const count = readNumber(line.quantity) || 1
      const cents = centsOf(line, count)
      const item = addTo(items, label, label, cents, count)
      // Compares the running count after each line. Only a larger count takes over, so on a tie
      // the item that got there first stays.
      if (item.count > (top?.count ?? 0)) top = { name, label, count: item.count }
      // Such lines are already among the items above; they are only kept out of the categories.
      if (cents <= 0 || comesBack(line) || isCharge(line) || isQuickItem(line)) continue

      const category =
        firstText(line.category_name || line.category) ||
        findName(categoryNames, line.category_id) ||
        'Uncategorized'
      addTo(categories, category, category, cents, count)
      const own = itemsByCategory.get(category) ?? new Map<string, Sum>()
      itemsByCategory.set(category, own)
      // Added with the same cents and count as the category, so its items add up to it.
      addTo(own, label, label, cents, count)
    }
  }
  return {
    top,
    items: [...items.values()].sort((a, b) => b.count - a.count),
    categories: largestFirst(categories.values())
      .slice(0, TOP_CATEGORIES)
      .map(category => ({
        ...category,
        items: largestFirst(itemsByCategory.get(category.key)?.values() ?? []),
      })),
  }
}
