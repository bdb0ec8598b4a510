/** Rolls come in two widths, in millimetres. */
export type PaperWidth = 58 | 80

/** At most 58 is the narrow roll; anything else, and nothing readable, the wide one. */
export function toPaperWidth(width: unknown): PaperWidth {
  const millimetres = Number(width)
  return millimetres > 0 && millimetres <= 58 ? 58 : 80
}
