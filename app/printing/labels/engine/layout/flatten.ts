/*
 * Turns nested elements into one flat list, placed and turned relative to the cell. A box is laid
 * out, its children are flattened in their turn, and the results then take on the box's position
 * and rotation.
 */
import { Refusal } from '../../../../../common/refusal'
import type { LabelElement, TextOf } from './element'
import { getRotationDegrees, toFullCircle, turnedCentre } from './rotation'
import { isTextBoxWithChildren } from './textBox'
import { layoutTextBoxChildren } from './textBoxLayout'

export const MOST_BOX_LEVELS = 8
export const TOO_MANY_LEVELS = `Text boxes support up to ${MOST_BOX_LEVELS} nested levels.`

/** What a cell shows, in drawing order: every text box is replaced by its background and its children. */
export function flattenTemplateElements(
  elements: readonly LabelElement[] | undefined,
  textOf: TextOf = element => element.content ?? '',
  depth = 0,
): LabelElement[] {
  return (elements ?? []).flatMap(element => {
    // A disabled box takes its children with it.
    if (!element || element.enabled === false) return []
    if (!isTextBoxWithChildren(element)) return [element]
    // Boxes at depths 0 to 7 are opened; the limit also ends a nesting that would never stop.
    if (depth >= MOST_BOX_LEVELS) throw new Refusal(TOO_MANY_LEVELS)

    const degrees = getRotationDegrees(element)
    const children = flattenTemplateElements(layoutTextBoxChildren(element, textOf), textOf, depth + 1)
    const placed = children.map(child => {
      // Elements turn about their centres, so the centre is moved first and the corner derived
      // from it.
      const centre = turnedCentre(element, child, degrees)
      return {
        ...child,
        x: centre.x - child.width / 2,
        y: centre.y - child.height / 2,
        rotation_deg: toFullCircle(degrees + getRotationDegrees(child)),
      }
    })
    // The background goes first, so that the children are drawn over it.
    return element.show_background ? [backgroundOf(element), ...placed] : placed
  })
}

function backgroundOf({ elements: _, preview_content: __, ...box }: LabelElement): LabelElement {
  return { ...box, type: 'custom_text', content: ' ' }
}
