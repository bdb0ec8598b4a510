/** small: footer and addresses. total: the sum to pay. title: the shop's name. */
export type TextSize = 'small' | 'body' | 'account' | 'total' | 'title'

/** What a roll receipt consists of, from top to bottom. Dots, columns and pages each draw it in their own way. */
export type ReceiptElement =
  | { kind: 'rule'; isSolid?: boolean }
  | { kind: 'gap' }
  | { kind: 'text'; text: string; size?: TextSize; isBold?: boolean; isCentred?: boolean; indent?: number }
  /** On one line where both fit, else the right text on a line of its own. */
  | { kind: 'pair'; left: string; right: string; size?: TextSize; isBold?: boolean; indent?: number }
  /** Lines of text with the code of the bill beside them. */
  | { kind: 'code'; link: string; size: number; lines: string[] }

export type TextElement = Extract<ReceiptElement, { kind: 'text' }>
export type PairElement = Extract<ReceiptElement, { kind: 'pair' }>
export type CodeElement = Extract<ReceiptElement, { kind: 'code' }>

/** Words on lines that hold them; a word that is longer than a line is broken. */
export function wrapText(text: string, isFitting: (line: string) => boolean): string[] {
  const lines: string[] = []
  let line = ''
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const longer = line ? `${line} ${word}` : word
    if (isFitting(longer)) {
      line = longer
      continue
    }
    if (line) lines.push(line)
    line = ''
    // Letters and the signs that belong to them stay together, as in Sinhala and Tamil.
    for (const { segment } of letters.segment(word)) {
      if (line && !isFitting(line + segment)) {
        lines.push(line)
        line = ''
      }
      line += segment
    }
  }
  return line ? [...lines, line] : lines
}

const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })
