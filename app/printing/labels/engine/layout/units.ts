export const LABEL_DOTS_PER_MM = 8
export const DOTS_PER_POINT = 203 / 72

/** Templates also come from files and older devices, so a length may be missing or a text. */
export function numberOf(value: unknown, fallback = 0): number {
  const number = Number.parseFloat(String(value))
  return Number.isFinite(number) ? number : fallback
}

/** The fraction is dropped; the addend keeps a sum such as 164.99999999 from losing a whole dot. */
export const mmToDots = (mm: unknown) => Math.trunc(numberOf(mm) * LABEL_DOTS_PER_MM * (1 + 1e-12))

export const pointsToDots = (points = 14) => Math.max(8, Math.round(numberOf(points, 14) * DOTS_PER_POINT))

export const within = (least: number, value: number, most: number) => Math.max(least, Math.min(most, value))
