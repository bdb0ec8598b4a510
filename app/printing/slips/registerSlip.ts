/*
 * Turns lists of lines into slips for a register, as printer text or as a page. The caller gives a
 * function from the shop's settings to lines, which runs when a slip is made. For printer text a
 * line is first offered to be drawn as an image, and is written in columns only when that gives
 * null. The page uses the same written columns, without drawing.
 */
import { formatReceiptAmount } from '../../../common/receipt/amounts'
import type { PaperWidth } from '../../../common/receipt/paper'
import { normalizeReceiptSettings, type ReceiptSettings } from '../../../common/receipt/receiptSettings'
import { countLinesOf } from '../../../common/register/registerReport'
import { escapeHtml } from '../../../common/text/escapeHtml'
import { COLUMNS, NORMAL, plain } from '../receipts/escpos/columns'
import { CENTRE, LEFT } from '../receipts/escpos/commands'
import { type TextSize, wrapText } from '../receipts/layout/elements'
import { drawnLine } from './drawnLine'
import { feed, type Slip, slipPage } from './slip'

// What the slips of a register are made of.

const MODES = { small: '\x01', bold: '\x08', tall: '\x10', total: '\x18', large: '\x30' }
const CUT = '\x1bi'

export interface Line {
  text: string
  /** Ends at the right edge. */
  value?: string
  mode?: keyof typeof MODES
  isCentred?: boolean
  /** Its one sign fills the line. */
  isRule?: boolean
}

export const RULE: Line = { text: '-', isRule: true }

export const amountRow = (text: string, rupees: unknown, mode?: Line['mode']): Line => ({
  text,
  value: `Rs.${formatReceiptAmount(rupees)}`,
  mode,
})

/**
 * Only zero is dropped; a negative amount is printed.
 */
export const amountIfAny = (text: string, rupees: number, mode?: Line['mode']): Line[] =>
  rupees === 0 ? [] : [amountRow(text, rupees, mode)]

export const factIfAny = (text: string, value: string | number): Line[] =>
  value ? [{ text, value: String(value) }] : []

export const countRows = (count: Parameters<typeof countLinesOf>[0]): Line[] =>
  countLinesOf(count).map(({ value, pieces, amount }) =>
    amountRow(`Rs.${value.toLocaleString('en-US')} x ${pieces}`, amount),
  )

/**
 * Gives one or more lines no wider than the paper, with the value flush right.
 */
function write({ text, value, mode, isRule }: Line, paper: PaperWidth): string[] {
  const columns = COLUMNS[paper]
  if (isRule) return [text.repeat(columns)]
  if (value === undefined) {
    // Large letters are twice as wide, so half as many fit.
    const room = mode === 'large' ? columns / 2 : columns
    return text.length <= room && !text.includes('\n') ? [text] : wrapText(text, line => line.length <= room)
  }
  // One column stays blank between the two. With 32 columns, "Rs.1,500.00" leaves 20, so a label
  // of 25 characters is cut to 19 and a full stop. A value of 26 leaves 5, too few for "Register",
  // and goes on lines of its own below.
  const room = columns - value.length - 1
  // Such as the number of a register, which holds the id of its branch.
  if (room < Math.min(8, text.length)) return [text, ...wrapText(value, line => line.length <= columns)]
  const label = text.length > room ? `${text.slice(0, room - 1)}.` : text
  return [`${label} ${value.padStart(columns - label.length - 1)}`]
}

const SIZES: Partial<Record<NonNullable<Line['mode']>, TextSize>> = {
  tall: 'total',
  total: 'total',
  large: 'title',
}

/**
 * Any mode at all makes a drawn line bold, even one without a size of its own.
 */
function draw({ text, value, mode, isCentred }: Line, paper: PaperWidth): string | null {
  const look = { size: mode && SIZES[mode], isBold: mode !== undefined }
  return value === undefined
    ? drawnLine({ kind: 'text', text, isCentred, ...look }, paper)
    : drawnLine({ kind: 'pair', left: text, right: value, ...look }, paper)
}

export function registerSlip(title: string, linesOf: (settings: ReceiptSettings) => Line[]): Slip {
  return {
    text(paper, settings = normalizeReceiptSettings(null)) {
      const lines = linesOf(settings).flatMap(line => {
        const drawn = draw(line, paper)
        if (drawn) return drawn
        // Put before each wrapped piece, since the reset after a piece would leave the next one in
        // normal type.
        const start = (line.isCentred ? CENTRE : LEFT) + (line.mode ? `\x1b!${MODES[line.mode]}` : '')
        return write(line, paper).map(text => `${start}${plain(text)}\n${line.mode ? NORMAL : ''}`)
      })
      // The feed comes first, so that the last lines are past the cutter.
      return lines.join('') + feed(8) + CUT
    },
    page(paper, settings = normalizeReceiptSettings(null)) {
      const lines = linesOf(settings).flatMap(line => write(line, paper))
      return slipPage(title, paper, `<pre>${escapeHtml(lines.join('\n'))}</pre>`)
    },
  }
}
