import { toRupees } from '../../../../common/money'
import type { StoredSaleLine } from '../../../../common/sale/records'
import {
  isLineReturnable,
  quantityLeft,
  type ReturnableLine,
  type ReturnChoice,
  type ReturnLineEntry,
  type ReturnSelection,
  returnedLineValue,
} from '../../../../common/sale/returnValue'

/** Stays when the server's id arrives while the cashier is choosing. */
export const billLineKey = (line: StoredSaleLine, position: number) =>
  String(line.local_id ?? line.server_id ?? line.id ?? `position-${position}`)

export const canChoose = (one: ReturnableLine) => isLineReturnable(one.line) && quantityLeft(one) > 0

export function toChoice(one: ReturnableLine, { quantity, discount }: ReturnLineEntry): ReturnChoice {
  return { ...one, quantity: Math.min(quantity ?? 0, quantityLeft(one)), discount }
}

export function chosenOf(lines: readonly ReturnableLine[], selection: ReturnSelection): ReturnChoice[] {
  return lines.flatMap((one, position) => {
    const entry = selection[billLineKey(one.line, position)]
    return entry?.quantity && canChoose(one) ? toChoice(one, entry) : []
  })
}

/** A typed discount goes with the units: half of them take half of it. */
export function withQuantity(
  one: ReturnableLine,
  entry: ReturnLineEntry,
  quantity: number | null,
): ReturnLineEntry {
  const choice = toChoice(one, entry)
  const next = quantity && Math.min(quantity, quantityLeft(one))
  if (entry.discount == null || !next || !choice.quantity) return { ...entry, quantity: next }
  const cents = Math.round((returnedLineValue(choice).discountCents / choice.quantity) * next)
  return { quantity: next, discount: toRupees(cents) }
}
