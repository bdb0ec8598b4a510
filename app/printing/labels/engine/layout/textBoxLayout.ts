/*
 * Turns a text box into its child elements with places and sizes in millimetres, measured from the
 * box's own corner. Content that is running text is set as one line, where measured letter widths
 * decide the places. Any other box is cut into slots along a row or a column, and each child is
 * fitted into its slot. Both ways return copies, so the elements passed in keep their own values.
 */
import { sumOf } from '../../../../../common/money'
import { hasLetters, type LabelElement, type TextOf } from './element'
import { LINE_HEIGHT, measureLabelText, TEXT_SHARE } from './fonts'
import { getRotatedSize, getRotationDegrees } from './rotation'
import { alignedOffset } from './symbols'
import { parseTextBoxContent } from './textBox'
import { DOTS_PER_POINT, LABEL_DOTS_PER_MM, numberOf, within } from './units'

const lengthOf = (value: unknown) => Math.max(0, numberOf(value))

/** Its line is running text: nothing but unturned letters, side by side. */
export function isInlineTextBox(box: LabelElement): boolean {
  // If parsing gives no pieces, the test still holds, and layoutInline then returns an empty list.
  return (
    typeof box.box_content === 'string' &&
    box.box_layout !== 'column' &&
    parseTextBoxContent(box).every(
      piece => hasLetters(piece) && piece.type !== 'text_box' && getRotationDegrees(piece) === 0,
    )
  )
}

/** The children with their places and sizes, from the box's own corner. */
export function layoutTextBoxChildren(box: LabelElement, textOf: TextOf): LabelElement[] {
  // A string in box_content wins over the elements list, even when it is empty.
  const pieces = typeof box.box_content === 'string' ? parseTextBoxContent(box) : (box.elements ?? [])
  const children = pieces
    .filter(child => child && child.enabled !== false)
    .map(child => ({ ...child, auto_fit: true }))
  return isInlineTextBox(box) ? layoutInline(box, children, textOf) : layoutInSlots(box, children)
}

/** On one baseline; a line that is too large shrinks as a whole. */
function layoutInline(box: LabelElement, children: LabelElement[], textOf: TextOf): LabelElement[] {
  // Text is measured in ems, so each piece needs its own em in millimetres: 9 points are 25.375
  // dots, or about 3.17 mm.
  const runs = children.map(child => {
    const dots = numberOf(child.font_size || box.font_size || 9) * DOTS_PER_POINT
    const { width, ascent, descent } = measureLabelText(child, textOf(child) ?? '')
    const em = dots / LABEL_DOTS_PER_MM
    return { child, dots, width: width * em, ascent: ascent * em, descent: descent * em }
  })
  const total = sumOf(runs, run => run.width)
  // The highest ascent sets the baseline for all pieces. The 0 keeps an empty line from giving
  // minus infinity.
  const ascent = Math.max(0, ...runs.map(run => run.ascent))
  const lineHeight = ascent + Math.max(0, ...runs.map(run => run.descent))
  const [width, height] = [lengthOf(box.width), lengthOf(box.height)]
  // One dot stays free at either side, but at most half the width, so the available room cannot
  // fall below 0.
  const inset = Math.min(1 / LABEL_DOTS_PER_MM, width / 2)
  const available = width - 2 * inset
  // The tighter direction decides: 40 mm of text in 30 mm of room gives 0.75, even if the height
  // would allow more.
  const scale = Math.min(1, available / (total || 1), height / (lineHeight || 1))
  const top = (height - lineHeight * scale) / 2

  let end = inset + alignedOffset(box, Math.max(0, available - total * scale))
  return runs.map(run => {
    const x = end
    end += run.width * scale
    // Alignment already went into the start of the line, so each piece is left-aligned at the end
    // of the one before it.
    return {
      ...run.child,
      preserve_spaces: true,
      text_align: 'left',
      inline_font_dots: run.dots * scale,
      x,
      y: top + (ascent - run.ascent) * scale,
      width: run.width * scale,
      height: (run.ascent + run.descent) * scale,
    }
  })
}

/**
 * In a column a literal needs the height of one line, in a row its text width. Two ems at 9 points
 * take 2 * 25.375 / 8 + 0.25, about 6.59 mm, if the box is high enough for that font.
 */
function measureBoxLiteral(literal: LabelElement, boxHeight: number, isColumn: boolean): number {
  const wanted = numberOf(literal.font_size, 9) * DOTS_PER_POINT
  const dots = within(0, wanted, boxHeight * LABEL_DOTS_PER_MM * TEXT_SHARE)
  const ems = isColumn ? LINE_HEIGHT : measureLabelText(literal, literal.content ?? '').width
  return (ems * dots) / LABEL_DOTS_PER_MM + 0.25
}

/** Literal text takes what it needs, and the other children share the rest by their weights. */
function layoutInSlots(box: LabelElement, children: LabelElement[]): LabelElement[] {
  const isColumn = box.box_layout === 'column'
  const [width, height] = [lengthOf(box.width), lengthOf(box.height)]
  const length = isColumn ? height : width
  const gaps = children.length - 1
  // All gaps together take at most half the length, so many children in a short box still get
  // room.
  const gap = Math.min(lengthOf(box.box_gap_mm ?? 0.4), length / (2 * Math.max(1, gaps)))
  const space = Math.max(0, length - gap * gaps)

  const needOf = (child: LabelElement) => (child.box_literal ? measureBoxLiteral(child, height, isColumn) : 0)
  // A weight that is missing, unreadable or 0 counts as 1, and a negative one as 0.01.
  const weightOf = (child: LabelElement) =>
    child.box_literal ? 0 : Math.max(0.01, numberOf(child.layout_weight) || 1)
  const needed = sumOf(children, needOf)
  // Literals must leave 1 mm for each other child, or half the space if that is less. With 39.2 mm
  // of space, literals needing 10 and weights 1 and 3, the literals stay unscaled and the others
  // get 7.3 and 21.9 mm.
  const reserve = Math.min(children.filter(child => !child.box_literal).length, space / 2)
  const literalScale = Math.min(1, (space - reserve) / (needed || 1))
  const perWeight = Math.max(0, space - needed * literalScale) / (sumOf(children, weightOf) || 1)

  let next = 0
  return children.map(child => {
    const start = next
    const share = needOf(child) * literalScale + weightOf(child) * perWeight
    next += share + gap
    const [across, down] = isColumn ? [width, share] : [share, height]
    const turned = getRotatedSize(across, down, getRotationDegrees(child))
    // A quarter turn in a slot of 10 by 20 needs 20 by 10, so the child shrinks by half to 5 by 10
    // before turning, and is centred in the slot.
    const shrink = Math.min(1, across / (turned.width || 1), down / (turned.height || 1))
    return {
      ...child,
      x: (isColumn ? 0 : start) + (across * (1 - shrink)) / 2,
      y: (isColumn ? start : 0) + (down * (1 - shrink)) / 2,
      width: across * shrink,
      height: down * shrink,
    }
  })
}
