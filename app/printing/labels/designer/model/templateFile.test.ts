/*
 * Writes designs out with buildTemplateFile and lays files over an open design with
 * applyTemplateFile. The cases pin down which values the file replaces, which ones stay as the
 * open design has them, and which input throws a refusal instead of giving a design.
 */
import { expect, test } from 'vitest'
import { TEMPLATE_ELEMENT_TYPES } from '../../../../../common/labels/catalogues'
import { createDefaultTemplateV2, createTemplateElement } from '../../../../../common/labels/factories'
import { applyTemplateFile, buildTemplateFile, templateFileName } from './templateFile'

/**
 * With print_cells at [0], the null that the first test writes to its file has a value to replace.
 */
const OPEN = { ...createDefaultTemplateV2(), id: 'open', print_cells: [0] }
const apply = (file: unknown) => applyTemplateFile(OPEN, JSON.stringify(file))
const nested = (levels: number): object =>
  levels ? { type: 'text_box', elements: [nested(levels - 1)] } : { type: 'price' }

test('a design with every kind of element comes back from its file, under the id of the open one', () => {
  const elements = TEMPLATE_ELEMENT_TYPES.map(({ type }) => createTemplateElement(type))
  const design = { ...OPEN, id: 'other', template_name: 'Shelf label 50×25 / A', print_cells: null, elements }
  const file = buildTemplateFile({ ...design, _local_pending: true })
  expect(JSON.stringify(file)).toMatch(/^{"kind":"tavro-barcode-template-v2","template_name":/)
  expect(Object.keys(file)).not.toContain('id')
  expect(templateFileName(design)).toBe('Shelf_label_50_25_A.json')
  // Elements at the top level get new ids even where the file holds one, so each must differ from
  // the id written.
  const renewed = elements.map(one => ({ ...one, id: expect.not.stringMatching(one.id) }))
  expect(apply({ template: file })).toEqual({ ...design, id: 'open', elements: renewed })
})

test.each([
  ['cut off', '{"elements":[{"type":"pri'],
  ['empty', ''],
  ['no object', 'null'],
  ['without elements', '{"template":{"page_width":50}}'],
  ['of another kind', '{"kind":"voucher","elements":[{"type":"image"}]}'],
  ['a list of something else', '{"elements":["hydrogen"]}'],
])('a file that is %s is refused', (_, text) => {
  // toThrow looks for this sentence within the message: for text that JSON.parse rejects, the
  // parser's own words follow it.
  expect(() => applyTemplateFile(OPEN, text)).toThrow('This file is not a barcode template.')
})

test('boxes nested deeper than a printer takes are refused', () => {
  // The outer list is read at depth 0 and each box adds one: eight boxes put the price at depth 8,
  // which still passes, and a ninth puts it at 9.
  expect(apply({ elements: [nested(8)] }).elements).toHaveLength(1)
  expect(() => apply({ elements: [nested(9)] })).toThrow('Text boxes support up to 8 nested levels.')
})

test('a file brings no printer command, and nothing that would break the designer', () => {
  const { elements, ...settings } = apply({
    zpl_font_file: 'E:A.FNT^XZ~JR',
    zpl_font_file_preset: '~JR',
    zpl_font_letter: '^',
    darkness: '1~JR',
    speed: '4',
    cell_width: null,
    cell_height: -5,
    template_name: {},
    elements: [null, { type: 'text_box', elements: 'none', content: 5, x: '2', width: [], height: -1 }],
  })
  expect({ ...settings, elements: OPEN.elements }).toEqual({ ...OPEN, speed: 4 })
  // The null entry is dropped. The text '2' is read as 2, while the missing y and the unusable
  // width and height fall back to 1, 28 and 4.
  expect(elements).toEqual([{ id: expect.any(String), type: 'text_box', x: 2, y: 1, width: 28, height: 4 }])
})
