import { isGoodsCode, isScannedCode } from '../../../common/products/scannedCode'
import {
  LONGEST_SCANNER_PAUSE_MS,
  NO_HAND_GAP_MS,
  SCANNER_GAP_MS,
  SECOND_ENTER_MS,
  SLOW_SCANNER_GAP_MS,
} from '../../foundation/scannerKeys'

// A scanner types into whatever has the focus, like a very quick hand. Its digits would be money, the end of a name or a
// new category, and its Enter would save them. Every form asks here what was scanned, and what stood there before.

export const NOT_SCANNED = 'Not scanned. Finish or close this window first.'

/** Nobody adds to a code: a click marks it, and the next scan takes its place. */
export const CODE_FIELD = '[data-code]'

/** A hand that goes from field to field pauses longer. A full field leads a scanner's digits on to the next. */
const NEXT_FIELD_GAP_MS = 100
/** So many characters at a scanner's pace were scanned. */
const SHORTEST_RUN = 4

export const TYPED_FIELD = 'input:not([type=radio], [type=checkbox]), textarea'

type Field = HTMLInputElement | HTMLTextAreaElement

/** A character on its way into a field. */
interface Press {
  key: string
  /** Since the one before. */
  gapMs: number
  field: Field | null
  /** What stood in the field until then, and what of it was marked. */
  former: string
  marked: readonly [number | null, number | null]
  /** Takes back what it did elsewhere. */
  undo?: () => void
}

export interface Scan {
  code: string
  /** With what came right before it: where nothing but codes is entered, a scanner was held up after its first letter. */
  burst: string
  /** What stood in the field before it. */
  former: string
  /** Takes the code out of every field into which it went, and back what its keys did elsewhere. */
  putBack: () => void
}

/** Since the last pause that no scanner makes. */
let presses: Press[] = []
let ended: { event: KeyboardEvent; presses: Press[]; gapMs: number; isStopped?: boolean } | undefined
let lastAt = Number.NEGATIVE_INFINITY

function follow(event: KeyboardEvent): void {
  const { key, target, timeStamp, repeat, altKey, ctrlKey, metaKey } = event
  // A scanner holds it for capital letters.
  if (key === 'Shift') return
  const field = target instanceof Element && target.matches(TYPED_FIELD) ? (target as Field) : null
  // Each window has a clock of its own.
  const gapMs = timeStamp < lastAt ? Number.POSITIVE_INFINITY : timeStamp - lastAt
  lastAt = timeStamp
  if (key === 'Enter' && ended?.isStopped && gapMs < SECOND_ENTER_MS) {
    event.preventDefault()
    event.stopImmediatePropagation()
    return
  }
  const last = presses.at(-1)
  // Some keyboards type letters with both.
  const isShortcut = altKey !== ctrlKey || metaKey
  const isHand = repeat || isShortcut || (key.length > 1 && key !== 'Enter')
  const isLedOn = !last?.field || (presses.every(isDigit) && /^(\d|Enter)$/.test(key))
  const isElsewhere = last && last.field !== field && (gapMs >= NEXT_FIELD_GAP_MS || !isLedOn)
  if (isHand || isElsewhere || gapMs >= LONGEST_SCANNER_PAUSE_MS) {
    // Some scanners send no Enter.
    if (key.length === 1 && field?.matches(CODE_FIELD) && countScanned(presses, SLOW_SCANNER_GAP_MS))
      field.select()
    presses = []
  }
  if (isHand) return
  if (key === 'Enter') {
    ended = { event, presses, gapMs }
    presses = []
  } else {
    ended = undefined
    const { value: former = '', selectionStart = null, selectionEnd = null } = field ?? {}
    presses.push({ key, gapMs, field, former, marked: [selectionStart, selectionEnd] })
  }
}

// Before anybody who asks.
window.addEventListener('keydown', follow, true)

/**
 * For keys that do something outside of a field, such as choosing from a list: whoever hears one says how to take that back
 * should it turn out to be a scanner's.
 */
export function undoIfScanned(undo: () => void): void {
  const last = presses.at(-1)
  if (last) last.undo = undo
}

const isDigit = ({ key }: Press) => /\d/.test(key)

/** A hand types one after the other. A scanner may be held up after its very first digit, too. */
const isOfScanner = (run: readonly Press[], isFirst: boolean) =>
  run.every(isDigit) ? run.length > 1 || isFirst : run.length >= SHORTEST_RUN

/** How many of the last characters a scanner has sent. It may have been held up on the way, a hand before it not. */
function countScanned(all: readonly Press[], digitsGapMs: number): number {
  const goesOn = (at: number) => {
    const [press, before] = [all[at], all[at - 1]]
    const longest = press && before && isDigit(press) && isDigit(before) ? digitsGapMs : SCANNER_GAP_MS
    return press !== undefined && before !== undefined && press.gapMs < longest
  }
  let isScanned = false
  let begin = all.length
  while (begin > 0) {
    let at = begin - 1
    while (goesOn(at)) at--
    const run = all.slice(at, begin)
    if (run.length >= SHORTEST_RUN) isScanned = true
    else if (!isScanned && all.length - at >= SHORTEST_RUN) return 0
    else if (isScanned && !isOfScanner(run, at === 0)) break
    begin = at
  }
  return isScanned ? all.length - begin : 0
}

/**
 * What a scanner has typed up to this key: with Enter all of it, with a digit as much as is there. Asked for a longer
 * `digitsGapMs`, digits count however slowly they came.
 */
export function findScan(event: KeyboardEvent, digitsGapMs = SLOW_SCANNER_GAP_MS): Scan | null {
  const isEnter = event.key === 'Enter'
  if (isEnter && ended?.event !== event) return null
  const all = (isEnter && ended?.presses) || presses
  const scanned = all.slice(all.length - countScanned(all, digitsGapMs))
  const code = textOf(scanned)
  const isAtOnce = scanned.slice(1).every(({ gapMs }) => gapMs < SCANNER_GAP_MS)
  const isCode = isGoodsCode(code) || (isAtOnce && isScannedCode(code))
  // Whoever types a word so fast may press Enter soon after it.
  const isHands = isEnter && Number(ended?.gapMs) >= SCANNER_GAP_MS && !isCode
  return isHands ? null : scanOf(scanned, all)
}

/**
 * All that came at once with its Enter, however short: also a quick figure, for whoever knows which codes the shop has.
 */
export function findShortScan(event: KeyboardEvent): Scan | null {
  if (ended?.event !== event || ended.gapMs >= NO_HAND_GAP_MS) return null
  const { presses: all } = ended
  return all.slice(1).every(({ gapMs }) => gapMs < NO_HAND_GAP_MS) ? scanOf(all, all) : null
}

const textOf = (some: readonly Press[]) => some.map(({ key }) => key).join('')

function scanOf(scanned: readonly Press[], all: readonly Press[]): Scan | null {
  const [first] = scanned
  const burst = textOf(all.filter(({ field }) => field === all.at(-1)?.field))
  return first
    ? { code: textOf(scanned), burst, former: first.former, putBack: () => putBack(scanned) }
    : null
}

/** Nobody else hears of this key, nor of a second Enter that the scanner sends. */
export function stopKey(event: KeyboardEvent): void {
  event.preventDefault()
  event.stopImmediatePropagation()
  if (ended?.event === event) ended.isStopped = true
}

function putBack(scanned: readonly Press[]): void {
  const first = new Map<Field, Press>()
  for (const press of scanned) if (press.field && !first.has(press.field)) first.set(press.field, press)
  // Where the code began: the field that it had led on to may go away again.
  first.keys().next().value?.focus()
  for (const [field, { former, marked }] of [...first].reverse()) {
    writeInto(field, former, 'historyUndo')
    // What the scan had replaced gives way to what is typed next.
    if (marked[0] !== null) field.setSelectionRange(...marked)
  }
  for (const { undo } of [...scanned].reverse()) undo?.()
}

/** As if it had been typed there. */
export function writeInto(field: Field, text: string, inputType = 'insertText'): void {
  // The field's own setter, which all types have, tells React nothing yet.
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, text)
  field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType }))
}
