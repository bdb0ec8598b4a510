/*
 * Turns what is ticked and typed, kept under a key for each line, into the choices that are
 * valued, refunded or exchanged. Reading and writing the selection must both go through
 * billLineKey, or entries would not be found again.
 */
import type { StoredSaleLine } from '../../../../common/sale/records'
import {
  isLineReturnable,
  quantityLeft,
  type ReturnableLine,
  type ReturnChoice,
  type ReturnLineEntry,
  type ReturnSelection,
} from '../../../../common/sale/returnValue'

/** Stays when the server's id arrives while the cashier is choosing. */
export const billLineKey = (line: StoredSaleLine, position: number) =>
  String(line.local_id ?? line.server_id ?? line.id ?? `position-${position}`)

export const canChoose = (one: ReturnableLine) => isLineReturnable(one.line) && quantityLeft(one) > 0

export function toChoice(one: ReturnableLine, entry: ReturnLineEntry): ReturnChoice {
  const { discount, discountedQuantity } = entry
  const quantity = Math.min(entry.quantity ?? 0, quantityLeft(one))
  // A typed discount follows the units: 50 typed for 2 becomes 50 / 2 × 1 = 25 for 1. One typed at
  // no units has nothing to be divided by and stays whole; null and undefined pass through.
  const share = discount && discountedQuantity ? (discount / discountedQuantity) * quantity : discount
  return { ...one, quantity, discount: share }
}

export function chosenOf(lines: readonly ReturnableLine[], selection: ReturnSelection): ReturnChoice[] {
  return lines.flatMap((one, position) => {
    const entry = selection[billLineKey(one.line, position)]
    // Drops lines that are unticked, emptied or set to 0, and those that can no longer come back.
    return entry?.quantity && canChoose(one) ? toChoice(one, entry) : []
  })
}
