interface Quantity {
  quantity: number
  quantity_parts?: readonly number[]
}

/** Quantities are added up and taken apart; this keeps 0.1 + 0.2 at 0.3. */
export const roundQuantity = (quantity: number) => Math.round(quantity * 1e10) / 1e10

const isQuantity = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0

/** The amounts by which a quantity grew. Parts that don't add up to it count as one. */
export function getQuantityParts({ quantity, quantity_parts: parts }: Quantity): readonly number[] {
  if (!isQuantity(quantity)) return []
  const isWhole =
    Array.isArray(parts) &&
    parts.length > 0 &&
    parts.every(isQuantity) &&
    Math.abs(parts.reduce((sum, part) => sum + part, 0) - quantity) <= 1e-9
  return isWhole ? parts : [quantity]
}

/** What is added belongs to the last part, or is a new one with `append`. What is taken away goes from the end. */
export function nextQuantityParts(line: Quantity, quantity: number, append = false): readonly number[] {
  if (!isQuantity(quantity)) return []
  const parts = [...getQuantityParts(line)]
  const last = parts.at(-1)
  if (last === undefined) return [quantity]
  const difference = roundQuantity(quantity - line.quantity)
  if (difference >= 0) {
    if (append && difference > 0) return [...parts, difference]
    return [...parts.slice(0, -1), roundQuantity(last + difference)]
  }
  let surplus = -difference
  while (surplus > 0 && parts.length > 0) {
    const part = parts.pop() ?? 0
    if (part > surplus) parts.push(roundQuantity(part - surplus))
    surplus = Math.max(0, roundQuantity(surplus - part))
  }
  return parts.length > 0 ? parts : [quantity]
}
