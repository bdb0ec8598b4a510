const BY_HAND = 'by_hand'
const UNHEARD = '?'

/** The server has not taken this mark yet, and so has not said whose stand beside it. */
export const unheardMark = (batch: string) => batch + UNHEARD
export const isUnheard = (mark: unknown) => String(mark).endsWith(UNHEARD)
export const heardMark = (mark: unknown) => (isUnheard(mark) ? String(mark).slice(0, -1) : mark)

/**
 * Whose marks stand on a printed cheque, the first one first: those of every device that has it at its printer or has
 * printed it. A status that was set by hand is a mark, too, which no device takes back.
 */
export function printMarksOf(cheque: { cheque_print_status?: unknown; cheque_print_batch?: unknown }) {
  if (cheque.cheque_print_status !== 'printed') return []
  return String(heardMark(cheque.cheque_print_batch || BY_HAND)).split(' ')
}
