/*
 * Turns receipt elements into one string of printer commands and letters, with all widths counted
 * in columns. Each element is written by itself and leaves the printer in normal mode and at the
 * left, so the next one can rely on that. The lines of a code element go through the same function
 * as any other text.
 */
import type { PaperWidth } from '../../../../common/receipt/paper'
import { type PairElement, type ReceiptElement, type TextSize, wrapText } from '../layout/elements'
import { CENTRE, LEFT, qrCommand } from './commands'

export const COLUMNS: Record<PaperWidth, number> = { 58: 32, 80: 48 }

export const NORMAL = '\x1b!\x00'
export const BOLD = '\x1b!\x08'
const TALL = '\x1b!\x18'
const LARGE = '\x1b!\x30'

/** Narrow paper has no room for letters of double width. */
function modeOf(size: TextSize | undefined, isBold: boolean | undefined, paper: PaperWidth): string {
  if (size === 'title' || size === 'account') return paper === 58 ? TALL : LARGE
  if (size === 'total') return TALL
  return isBold ? BOLD : NORMAL
}

/** Which other signs a printer has depends on its model. */
export const plain = (text: string) => text.replaceAll('·', '-').replace(/[^ -~]/g, '?')

/** The receipt in the printer's own letters, for where nothing can be drawn. */
export function receiptInColumns(elements: readonly ReceiptElement[], paper: PaperWidth): string {
  const columns = COLUMNS[paper]

  const pair = ({ left, right, indent = 0 }: PairElement) => {
    const start = ' '.repeat(indent) + plain(left)
    // Strictly less, so that at least one space parts the two: on paper 58, 20 and 11 letters
    // share a line, 20 and 12 do not.
    const isOneLine = start.length + right.length < columns
    return isOneLine ? start + right.padStart(columns - start.length) : `${start}\n${right.padStart(columns)}`
  }

  const write = (element: ReceiptElement): string => {
    if (element.kind === 'gap') return '\n'
    if (element.kind === 'rule') return `${(element.isSolid ? '=' : '-').repeat(columns)}\n`
    if (element.kind === 'code') {
      const lines = element.lines.map(text => write({ kind: 'text', text, isBold: true }))
      return `${lines.join('')}${CENTRE}${qrCommand(element.link, element.size)}\n${LEFT}`
    }
    const mode = modeOf(element.size, element.isBold, paper)
    if (element.kind === 'pair') return `${mode}${pair(element)}\n${NORMAL}`
    const indent = ' '.repeat(element.indent ?? 0)
    // Letters of double width take two columns, so a title on paper 80 has 24 of the 48. TALL
    // changes only the height and keeps them all.
    const room = (mode === LARGE ? columns / 2 : columns) - indent.length
    // `plain` comes first: after it each character takes one place, so the length of a line can be
    // held against the room.
    const lines = wrapText(plain(element.text), line => line.length <= room)
    const text = lines.map(line => `${indent}${line}\n`).join('')
    return `${element.isCentred ? CENTRE : LEFT}${mode}${text}${NORMAL}${LEFT}`
  }
  return elements.map(write).join('')
}
