/*
 * Computes the changes to the children of a text box. The functions leave the box as it is and
 * return a patch, in which the list of children and the line with their placeholders stay in step.
 * `withChildren` rewrites the line for removing and swapping, while `appendChild` extends it at
 * the end.
 */
import { createTemplateElement, newTemplateId } from '../../../../../common/labels/factories'
import type { BarcodeTemplateElement, ElementType } from '../../../../../common/labels/template'
import { getTextBoxChildren } from '../../engine/layout/textBox'

type Element = BarcodeTemplateElement
type Patch = Partial<Element> & { elements: Element[] }

/** A box's children and the line that names them change together. `rename` gives the new text for a placeholder. */
function withChildren(
  box: Element,
  elements: Element[],
  rename: (token: string) => string | undefined,
): Patch {
  // A box without a stored line gets none here; only its children change.
  if (typeof box.box_content !== 'string') return { elements }
  // Tokens are matched in any case and looked up in lower case. `??` lets an empty string through
  // as a replacement, which removes the placeholder, while undefined keeps it as typed.
  const box_content = box.box_content.replace(
    /\{([a-z]\w*)\}/gi,
    (placeholder, token: string) => rename(token.toLowerCase()) ?? placeholder,
  )
  return { elements, box_content }
}

export function appendChild(box: Element, child: Element): Patch {
  // The new child passes through `getTextBoxChildren` with the others, and its token is read from
  // the result: a second `item_code` comes back as `item_code_2`.
  const elements = getTextBoxChildren({ ...box, elements: [...getTextBoxChildren(box), child] })
  if (typeof box.box_content !== 'string') return { elements }
  const placeholder = `{${elements.at(-1)?.box_token}}`
  return { elements, box_content: box.box_content ? `${box.box_content} ${placeholder}` : placeholder }
}

export const newChildOf = (box: Element, type: ElementType) =>
  createTemplateElement(type, {
    font_family: box.font_family,
    font_size: box.font_size,
    font_weight: box.font_weight ?? 'normal',
    font_style: box.font_style ?? 'normal',
  })

/**
 * Drops the token as well as the id, so that the copy gets a token of its own when it is appended.
 */
export const copyOfChild = ({ box_token, ...child }: Element): Element => ({ ...child, id: newTemplateId() })

export function removeChild(box: Element, child: Element): Patch {
  const others = getTextBoxChildren(box).filter(one => one.id !== child.id)
  // Just the placeholder goes; the text around it stays. "{PRICE}/{item_code} {size}" without the
  // code becomes "{PRICE}/ {size}".
  return withChildren(box, others, token => (token === child.box_token ? '' : undefined))
}

export function swapChildren(box: Element, at: number, otherAt: number): Patch {
  const children = getTextBoxChildren(box)
  const [one, other] = [children[at], children[otherAt]]
  // An index outside the list, such as -1 for the first child, gives back the children in their
  // present order.
  if (!one || !other) return { elements: children }
  // Both names are replaced in a single pass. Two replacements in a row would turn the first name
  // into the second and then back again.
  const swapped = new Map([
    [one.box_token, `{${other.box_token}}`],
    [other.box_token, `{${one.box_token}}`],
  ])
  return withChildren(box, children.with(at, other).with(otherAt, one), token => swapped.get(token))
}
