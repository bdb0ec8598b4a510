import type { BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { Refusal } from '../../../../../common/refusal'
import { toByteText } from '../../../dispatch/transports/byteText'
import { CENTRE, FEED_AND_CUT, INITIALISE, LEFT, RIGHT } from '../../../receipts/escpos/commands'
import { isAutoFitElement, type LabelElement, type TextOf } from '../layout/element'
import { flattenTemplateElements } from '../layout/flatten'
import { estimateBarcodeModules } from '../layout/symbols'
import { isInlineTextBox } from '../layout/textBoxLayout'
import { mmToDots, numberOf, within } from '../layout/units'
import type { V2LabelQueueEntry } from '../queue'

const UTF8_TEXT = '\x1c&'
const [SMALL_FONT, BOLD, DOUBLE_HEIGHT, DOUBLE_WIDTH] = [0x01, 0x08, 0x10, 0x20]
const MOST_QR_BYTES = 7089
/** Of the narrowest bar that every printer can draw. */
const BAR_DOTS = 2
/** Of 80 mm. */
const WIDEST_ROLL_DOTS = 576

const bytes = String.fromCharCode
const utf8 = new TextEncoder()
const asUtf8 = (text: string) => toByteText(utf8.encode(text))

/** A receipt printer has no grid: each sticker is a ticket of its own. Pauses after each. */
export function* writeTickets(
  entries: readonly V2LabelQueueEntry[],
  textsOf: (entry: V2LabelQueueEntry) => TextOf,
): Generator<void, string> {
  let tickets = ''
  for (const entry of entries) {
    tickets += renderTicket(entry.template, textsOf(entry))
    yield
  }
  return tickets
}

/** Of the layout only the order and the gaps survive. */
function renderTicket(template: BarcodeTemplateV2, textOf: TextOf): string {
  // Every element is a line here, so running text stays whole.
  const elements = (template.elements ?? [])
    .filter(element => element && element.enabled !== false)
    .flatMap(element => (isInlineTextBox(element) ? [element] : flattenTemplateElements([element], textOf)))
    .sort((a, b) => a.y - b.y || a.x - b.x)
  let ticket = INITIALISE + (template.escpos_utf8 === false ? '' : UTF8_TEXT)
  let bottom = 0
  for (const element of elements) {
    const gap = Number((numberOf(element.y) - bottom).toFixed(6))
    if (gap > 0.4) ticket += '\n'.repeat(within(1, Math.round(gap / 2.2), 6))
    const commands = renderElement(element, textOf(element) ?? '')
    if (commands) ticket += alignmentOf(element) + commands + LEFT
    bottom = numberOf(element.y) + numberOf(element.height)
  }
  return `${ticket}\n\n${FEED_AND_CUT}`
}

function alignmentOf({ text_align }: LabelElement): string {
  if (text_align === 'right') return RIGHT
  return (text_align ?? 'center') === 'center' ? CENTRE : LEFT
}

function renderElement(element: LabelElement, value: string): string {
  if (!value || element.type === 'image') return ''
  // What cannot be drawn as bars stands there in letters, to be typed.
  if (element.type === 'barcode' && fitsInBars(value)) return renderBarcode(element, value)
  if (element.type === 'qrcode') return renderQr(element, asUtf8(value))
  // On the way to the printer a character up to FF becomes one byte, and only those above it UTF-8.
  const text = value.replace(/[\x80-\xff]/g, asUtf8)
  return `\x1b!${bytes(getTextMode(element, value))}${text}\n\x1b!\x00`
}

function getTextMode(element: LabelElement, text: string): number {
  const weight = element.font_weight === 'bold' ? BOLD : 0
  if (isAutoFitElement(element)) {
    const dotsPerLetter = mmToDots(element.width) / [...text].length
    if (dotsPerLetter < 9 && !element.box_literal)
      throw new Refusal('Text exceeds the ESC/POS font limit. Widen its box or shorten the text.')
    return weight | (dotsPerLetter < 12 || mmToDots(element.height) < 24 ? SMALL_FONT : 0)
  }
  const points = numberOf(element.font_size) || 14
  if (points >= 22) return weight | DOUBLE_HEIGHT | DOUBLE_WIDTH
  if (points >= 18) return weight | DOUBLE_WIDTH
  return weight | (points >= 14 ? DOUBLE_HEIGHT : 0)
}

/** A printer prints letters outside of Code 128 as text, and leaves out a code that is wider than its roll. */
const fitsInBars = (code: string) =>
  /^[ -~]+$/.test(code) && estimateBarcodeModules(code, 'CODE128') * BAR_DOTS <= WIDEST_ROLL_DOTS

function renderBarcode(element: LabelElement, code: string): string {
  // Printers take data without a code set for text, and a single { for the beginning of another one.
  const data = `{B${code.replaceAll('{', '{{')}`
  const height = within(24, mmToDots(element.height), 255)
  return `\x1dh${bytes(height)}\x1dw${bytes(BAR_DOTS)}\x1dkI${bytes(data.length)}${data}\x00\n`
}

function renderQr(element: LabelElement, data: string): string {
  if (data.length > MOST_QR_BYTES) return ''
  const side = mmToDots(Math.min(numberOf(element.width) || 8, numberOf(element.height) || 8))
  const order = (body: string) => `\x1d(k${bytes(body.length & 0xff, body.length >> 8)}${body}`
  const [model, size, levelQ, store, print] = [
    '1A2\x00',
    `1C${bytes(within(2, Math.floor(side / 25), 8))}`,
    '1E2',
    `1P0${data}`,
    '1Q0',
  ]
  return `${[model, size, levelQ, store, print].map(order).join('')}\n`
}
