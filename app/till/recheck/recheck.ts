import { readCents, toRupees } from '../../../common/money'
import type { CartLine } from '../cart/line'
import { getQuantityParts, roundQuantity } from '../cart/quantityParts'

/** How far a bill has been checked before it is paid. It belongs to its bill, and is kept and ended with it. */
export interface Recheck {
  /** `parked`: the bill is being changed, and the check goes on after that. `done`: also when it was cancelled. */
  stage: 'running' | 'parked' | 'done'
  /** By `cart_item_id`. A line that was checked whole stays so when it grows. */
  checked: Readonly<Record<string, number | 'whole'>>
  /** The goods that were checked, the latest first. */
  order: readonly string[]
}

export const NEW_RECHECK: Recheck = { stage: 'running', checked: {}, order: [] }

/** Charges name no product. */
export const goodsOf = (line: CartLine) => line.product_id ?? line.cart_item_id

const absLineQuantity = (line: CartLine) => Math.abs(line.quantity) || 0

const partsOf = (line: CartLine) => getQuantityParts({ ...line, quantity: absLineQuantity(line) })

/** It came together in steps, such as two weighings, and is checked in steps. */
export const hasSeveralParts = (line: CartLine) => partsOf(line).length > 1

export function checkedOf({ checked }: Recheck, line: CartLine): number {
  const quantity = checked[line.cart_item_id] ?? 0
  return quantity === 'whole' ? absLineQuantity(line) : Math.min(quantity, absLineQuantity(line))
}

const remainingOf = (recheck: Recheck, line: CartLine) =>
  roundQuantity(absLineQuantity(line) - checkedOf(recheck, line))

export const uncheckedLines = (recheck: Recheck, lines: readonly CartLine[]) =>
  lines.filter(line => remainingOf(recheck, line) > 0)

/** The piece of a line that covers `wanted` units after the first `offset`, with its share of the sums. */
export function splitLineQuantity(line: CartLine, offset: number, wanted: number): CartLine {
  const whole = absLineQuantity(line)
  const amount = Math.max(0, Math.min(wanted, roundQuantity(whole - offset)))
  if (amount === whole) return line
  const end = offset + amount
  let from = 0
  const takes = partsOf(line).map(part => {
    const take = roundQuantity(Math.min(from + part, end) - Math.max(from, offset))
    from += part
    return take
  })
  // By the difference of two roundings, so that the pieces of a line add up to it.
  const share = (sum: number) => {
    const upTo = (units: number) => Math.round((readCents(sum) * units) / whole)
    return toRupees(upTo(end) - upTo(offset))
  }
  return {
    ...line,
    quantity: line.quantity < 0 ? -amount : amount,
    quantity_parts: takes.filter(take => take > 0),
    line_total: share(line.line_total),
    discount_amount: share(line.discount_amount),
  }
}

export const uncheckedPart = (recheck: Recheck, line: CartLine) =>
  splitLineQuantity(line, checkedOf(recheck, line), remainingOf(recheck, line))

/**
 * Checks so much of a line. Without a quantity it checks the whole line, and with it all others of one part that have
 * the same item code. `units` says how many more are checked now.
 */
export function checkLine(recheck: Recheck, lines: readonly CartLine[], line: CartLine, quantity?: number) {
  const code = line.item_code.trim()
  const isTwin = (other: CartLine) =>
    quantity === undefined && code !== '' && other.item_code.trim() === code && !hasSeveralParts(other)
  const grown = uncheckedLines(recheck, lines).filter(other => other === line || isTwin(other))
  const checked = { ...recheck.checked }
  let units = 0
  for (const one of grown) {
    const remaining = remainingOf(recheck, one)
    const more = quantity ?? remaining
    if (!(more > 0 && more <= remaining)) return { recheck, units: 0 }
    checked[one.cart_item_id] = more === remaining ? 'whole' : roundQuantity(checkedOf(recheck, one) + more)
    units = roundQuantity(units + more)
  }
  const order = [...new Set([...grown.map(goodsOf), ...recheck.order])]
  return { recheck: { ...recheck, checked, order }, units }
}

/** The check as it stands for these lines: done once all are checked, and over when its goods have left the bill. */
export function settleRecheck(recheck: Recheck, lines: readonly CartLine[]): Recheck | null {
  if (lines.length === 0) return null
  if (recheck.stage === 'done')
    return lines.some(line => recheck.order.includes(goodsOf(line))) ? recheck : null
  const isComplete = recheck.stage === 'running' && lines.every(line => remainingOf(recheck, line) <= 0)
  return isComplete ? { ...recheck, stage: 'done' } : recheck
}

/**
 * What the cart shows during a check, the latest first: the checked pieces. While the bill is being changed it shows all
 * lines whole, those to be checked on top: what is missing from the goods has to come off, and is not checked.
 */
export function checkedLinesForRecheck(recheck: Recheck, lines: readonly CartLine[]): CartLine[] {
  const placeOf = (line: CartLine) => recheck.order.indexOf(goodsOf(line))
  const shown =
    recheck.stage === 'parked'
      ? [...lines]
      : lines
          .filter(line => checkedOf(recheck, line) > 0)
          .map(line => splitLineQuantity(line, 0, checkedOf(recheck, line)))
  return shown.sort((a, b) => placeOf(a) - placeOf(b))
}

export const shownLines = (recheck: Recheck | null, lines: readonly CartLine[]) =>
  recheck && recheck.stage !== 'done' ? checkedLinesForRecheck(recheck, lines) : lines
