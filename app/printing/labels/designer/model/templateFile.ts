import { newTemplateId } from '../../../../../common/labels/factories'
import type { BarcodeTemplateElement, BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { ELEMENT_FIELDS, readFields, TEMPLATE_FIELDS } from '../../../../../common/labels/templateFields'
import { Refusal } from '../../../../../common/refusal'
import { MOST_BOX_LEVELS, TOO_MANY_LEVELS } from '../../engine/layout/flatten'

type Fields = Record<string, unknown>
const KIND = 'tavro-barcode-template-v2'
const NO_TEMPLATE = 'This file is not a barcode template.'

const isObject = (value: unknown): value is Fields => typeof value === 'object' && value !== null

function readElements(entries: unknown[], depth: number): BarcodeTemplateElement[] {
  if (depth > MOST_BOX_LEVELS) throw new Refusal(TOO_MANY_LEVELS)
  return entries.flatMap(entry => {
    if (!isObject(entry) || typeof entry.type !== 'string') return []
    const fields = readFields(entry, ELEMENT_FIELDS)
    if (depth === 0 || !fields.id) fields.id = newTemplateId()
    if (Array.isArray(entry.elements)) fields.elements = readElements(entry.elements, depth + 1)
    // Every field has passed its reader. A word that this version does not know counts as the default everywhere.
    return { x: 1, y: 1, width: 28, height: 4, ...fields } as BarcodeTemplateElement
  })
}

export function buildTemplateFile(design: BarcodeTemplateV2): Fields {
  const held: Fields = design
  const keys = [...Object.keys(TEMPLATE_FIELDS), 'elements'].filter(key => held[key] !== undefined)
  return { kind: KIND, ...Object.fromEntries(keys.map(key => [key, held[key]])) }
}

export const templateFileName = (design: BarcodeTemplateV2) =>
  `${(design.template_name || 'barcode-template').replace(/[^\w.-]+/g, '_')}.json`

/** The design with what the file holds laid over it. It keeps its id, and what the file lacks or has wrong. */
export function applyTemplateFile(design: BarcodeTemplateV2, fileText: string): BarcodeTemplateV2 {
  const file = parse(fileText)
  const source = isObject(file) && isObject(file.template) ? file.template : file
  const isOfOtherKind = [file, source].some(one => isObject(one) && (one.kind ?? KIND) !== KIND)
  if (!isObject(source) || !Array.isArray(source.elements) || isOfOtherKind) throw new Refusal(NO_TEMPLATE)
  const elements = readElements(source.elements, 0)
  // A list of something else must not pass for an empty label.
  if (elements.length === 0 && source.elements.length > 0) throw new Refusal(NO_TEMPLATE)
  return { ...design, ...readFields(source, TEMPLATE_FIELDS), elements }
}

function parse(fileText: string): unknown {
  try {
    return JSON.parse(fileText)
  } catch (error) {
    throw new Refusal(`${NO_TEMPLATE} ${error instanceof Error ? error.message : ''}`)
  }
}
