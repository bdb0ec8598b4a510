/*
 * Reads a text box as one line of text with placeholders, where a placeholder such as {price}
 * stands for a child element by its token. Older boxes that have only a line are given children
 * made from it, so both kinds go through the same steps. Parsing then pairs the line with the
 * children and wraps the text between them as elements of its own. The inputs are not changed; new
 * objects come back.
 */
import { DEFAULT_BOX_CONTENT, DEFAULT_BOX_PRICE_FORMAT } from '../../../../../common/labels/catalogues'
import type { BarcodeTemplateElement } from '../../../../../common/labels/template'
import { hasLetters, type LabelElement } from './element'

type Element = BarcodeTemplateElement
type FontFields = Pick<Element, 'font_family' | 'font_size' | 'font_weight' | 'font_style'>
type BoxChild = Element & { box_token: string }

/**
 * An empty list of children counts too; such a box is not read as an older one.
 */
export const isTextBoxWithChildren = (element: Element): element is Element & { elements: Element[] } =>
  element.type === 'text_box' && Array.isArray(element.elements)

/** Gives each child a name for its box's line. A child keeps its own unless an earlier one has it. */
function assignBoxTokens(children: readonly Element[]): BoxChild[] {
  // Holds the names of later children as well, so that a new name cannot take one that is still to
  // come.
  const taken = new Set(children.map(child => child.box_token))
  const given = new Set<string>()
  return children.map(child => {
    let token = child.box_token
    // Of two children with the same name the first keeps it. Two unnamed prices become price and
    // price_2, or price and price_3 if another child already owns price_2.
    if (!token || given.has(token)) {
      const base = child.type.replace(/\W/g, '_').toLowerCase()
      token = base
      for (let number = 2; taken.has(token); number++) token = `${base}_${number}`
    }
    taken.add(token)
    given.add(token)
    return { ...child, box_token: token }
  })
}

const OLDER_PLACEHOLDERS = new Map<string, Element['type']>([
  ['{price}', 'price'],
  ['{item_code}', 'item_code'],
])

/** An older box has only a line; its pieces become its children. */
export function getTextBoxChildren(box: Element): BoxChild[] {
  if (Array.isArray(box.elements)) return assignBoxTokens(box.elements.filter(Boolean))
  const { elements: _, box_token: __, ...shared } = box
  // The group in the pattern keeps the placeholders among the pieces: "Now {price}" gives the text
  // "Now" and a price. Blank pieces are dropped.
  const pieces = (box.content ?? DEFAULT_BOX_CONTENT)
    .split(/(\{price\}|\{item_code\})/)
    .filter(piece => piece.trim())
  return assignBoxTokens(
    pieces.map((piece, index) => ({
      ...shared,
      id: `${box.id || 'box'}_part_${index}`,
      type: OLDER_PLACEHOLDERS.get(piece) ?? 'custom_text',
      content: OLDER_PLACEHOLDERS.has(piece) ? '' : piece.trim(),
      x: 0,
      y: 0,
      width: 1,
      rotation: 'N',
      rotation_deg: 0,
      enabled: true,
      price_prefix: box.price_prefix ?? '',
      price_suffix: box.price_suffix ?? '',
      price_format: box.price_format || DEFAULT_BOX_PRICE_FORMAT,
      show_background: false,
    })),
  )
}

export function getTextBoxContent(box: Element): string {
  // Tested by type, so that a line emptied on purpose stays empty.
  if (typeof box.box_content === 'string') return box.box_content
  if (!isTextBoxWithChildren(box)) return box.content ?? DEFAULT_BOX_CONTENT
  // Without a line of its own, a box shows its children in stored order, as in "{price}
  // {item_code}".
  return getTextBoxChildren(box)
    .map(child => `{${child.box_token}}`)
    .join(' ')
}

const fontOf = (source: FontFields) => ({
  font_family: source.font_family || 'Arial',
  font_size: source.font_size || 9,
  font_weight: source.font_weight || 'normal',
  font_style: source.font_style || 'normal',
})

/** The line in its order: children, and the text between them. A placeholder that names no child is text. */
export function parseTextBoxContent(box: Element): LabelElement[] {
  // A child that the line does not name is left out, and one named twice appears twice.
  const children = getTextBoxChildren(box)
  const pieces: LabelElement[] = []
  let literal = ''
  // Text is gathered until a child or the end comes, so an unknown placeholder joins the words
  // around it in one piece.
  const endLiteral = () => {
    if (literal) pieces.push(literalOf(box, literal, pieces.length))
    literal = ''
  }
  for (const part of getTextBoxContent(box).split(/(\{[a-z]\w*\})/i)) {
    // Case in the line does not matter: {PRICE} finds the token price.
    const child = children.find(({ box_token }) => `{${box_token}}` === part.toLowerCase())
    if (child) {
      endLiteral()
      pieces.push(child)
    } else literal += part
  }
  endLiteral()
  return pieces
}

/**
 * Spaces are kept because they are the gaps between the children. The index, its place in the
 * line, keeps ids apart within the box.
 */
const literalOf = (box: Element, content: string, index: number): LabelElement => ({
  id: `${box.id || 'box'}_literal_${index}`,
  type: 'custom_text',
  content,
  box_literal: true,
  preserve_spaces: true,
  x: 0,
  y: 0,
  width: 0,
  height: 0,
  ...fontOf(box),
  color: box.color || '#000000',
  text_align: 'left',
})

/** The change that gives a box and every text inside it one font. */
export function applyTextBoxFont(
  box: Element,
  source: FontFields,
): Required<FontFields> & { elements: Element[] } {
  // Defaults are filled in once here, so nested boxes receive the very same font.
  const font = fontOf(source)
  // For an older box this also returns the children made from its line.
  const elements = getTextBoxChildren(box).map(child => {
    if (isTextBoxWithChildren(child)) return { ...child, ...applyTextBoxFont(child, font) }
    // Images, bar codes and QR codes keep their own fields.
    return hasLetters(child) ? { ...child, ...font } : child
  })
  return { ...font, elements }
}
