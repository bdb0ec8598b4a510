/*
 * Tests the editor, the geometry, the page helpers and the text box functions through their
 * results, without rendering anything. Most editor tests start from `open`, which puts two small
 * elements in a default template, and then compare places, history flags or the selection. The
 * geometry tests work on plain objects in a cell of 31 × 17 mm. Expected numbers are written out,
 * so a change in rounding or in the limits shows up here.
 */
import { expect, test } from 'vitest'
import { createDefaultTemplateV2, createTemplateElement } from '../../../../../common/labels/factories'
import type { ElementType } from '../../../../../common/labels/template'
import { appendChild, copyOfChild, removeChild, swapChildren } from './boxChildren'
import { createEditor } from './editor'
import { elementsInRect, getRoom, leavesLabel, resize, rotate, turnedTo, withSize } from './geometry'
import { exceedsPage, gridFields, pageFittedToCells } from './sheet'

const CELL = { cell_width: 31, cell_height: 17 }
/**
 * The spread comes first, so the given id replaces the one from the factory and tests can name
 * elements.
 */
const box = (id: string, x: number, y: number) => ({
  ...createTemplateElement('custom_text', { x, y, width: 10, height: 4 }),
  id,
})
/** Seen from 4, 1 on: 4 mm wide and 10 mm high. */
const UPRIGHT = { ...box('a', 1, 4), ...turnedTo(90) }

/**
 * `places` reads the state on each call, so it shows the design after the latest action.
 */
function open() {
  const editor = createEditor({ ...createDefaultTemplateV2(), elements: [box('a', 1, 1), box('b', 15, 8)] })
  const state = editor.store.getState
  return { editor, state, places: () => state().design.elements.map(({ x, y }) => `${x} ${y}`) }
}

test('a dragged group stops at the edge as a whole, and one undo takes the whole drag back', () => {
  const { editor, state, places } = open()
  editor.selectAll()
  // The group is captured before the drag, and each move is measured from these places and not
  // from the last one. The symbol marks the moves as one gesture.
  const [group, drag] = [editor.selected(), Symbol()]
  // The group spans x 1 to 25, so it has 6 mm to the right edge at 31. The move by 50 therefore
  // ends at 7 and 21, with the distance between the two kept.
  for (const x of [2, 4, 50]) editor.moveElements(group, { x, y: -0.3 }, drag)
  expect(places()).toEqual(['7 0.7', '21 7.7'])
  // During the gesture `settled` still holds the design from before it; `endGesture` brings it up
  // to date.
  expect(state().settled.elements).toEqual(group)
  editor.endGesture()
  expect(state()).toMatchObject({ settled: state().design, canUndo: true })
  // The group already touches the right edge, so this changes nothing and adds no step. The single
  // undo that follows takes back the drag.
  editor.moveElements(editor.selected(), { x: 0.1, y: 0 })
  editor.undo()
  expect([places(), state().canUndo]).toEqual([['1 1', '15 8'], false])
  editor.redo()
  expect(places()).toEqual(['7 0.7', '21 7.7'])
  editor.duplicateSelected()
  expect(places().slice(2)).toEqual(['7 1.7', '21 8.7'])
  editor.undo()
  expect(state().selection).toEqual([])
})

test('sixty steps can be undone, what changes nothing is none, and a change ends the redo', () => {
  const { editor, state } = open()
  // `b` is already last of the two, and the next two calls name an element that does not exist.
  // None of them may leave a step behind.
  editor.reorder('b', 1)
  editor.reorder('gone', 1)
  editor.duplicate('gone')
  expect(state().canUndo).toBe(false)
  // 61 changes with room for 60 steps: the oldest is dropped, so undoing ends at the name "1" and
  // not at the original one.
  for (let step = 1; step <= 61; step++) editor.updateTemplate({ template_name: `${step}` })
  while (state().canUndo) editor.undo()
  expect(state().design.template_name).toBe('1')
  editor.remove(['a'])
  expect(state().canRedo).toBe(false)
})

test('typing on the canvas prints where the text is the label’s own, and nothing changes once cancelled', () => {
  const { editor } = open()
  editor.startEdit('a')
  editor.commitEdit('a', 'No returns')
  editor.startEdit('a')
  editor.cancelEdit()
  // Nothing is being edited after the cancel, so this commit must be ignored.
  editor.commitEdit('a', 'Tea')
  expect(editor.selected()).toMatchObject([{ content: 'No returns', preview_content: '' }])
  // Adding selects the new element, which is how its id is found. The typed text has spaces at
  // both ends to show which types trim it: the barcode does, the others here do not.
  const typedInto = (type: ElementType, content?: string) => {
    editor.add(type)
    const id = editor.selected()[0]?.id ?? ''
    if (content) editor.updateElement(id, { content })
    editor.startEdit(id)
    editor.commitEdit(id, ' A-1 ')
    return editor.selected()[0]
  }
  expect(typedInto('barcode')).toMatchObject({ content: 'A-1', preview_content: '' })
  expect(typedInto('expiry_date')).toMatchObject({ content: ' A-1 ', preview_content: '' })
  expect(typedInto('company_name')).toMatchObject({ content: ' A-1 ', preview_content: '' })
  expect(typedInto('product_name')).toMatchObject({ content: '', preview_content: ' A-1 ' })
  // With a text of its own the product name prints what is typed; in the case before, without one,
  // the text went to the preview.
  expect(typedInto('product_name', 'Gift')).toMatchObject({ content: ' A-1 ', preview_content: '' })
})

test.each([
  ['qrcode', 'ITM-001'],
  ['barcode', 'ITM-001'],
  ['company_name', 'My Company'],
  ['product_name', 'Hair Clip'],
] as const)('a %s that was opened on the canvas and left again shows no sample on paper', (type, shown) => {
  const { editor, state } = open()
  editor.add(type)
  // Taken before editing starts. Committing the very sample that was shown must leave the design
  // equal to this and close the editor.
  const { design, selection } = state()
  const id = String(selection[0])
  editor.startEdit(id)
  editor.commitEdit(id, shown)
  expect(state()).toMatchObject({ design, editingId: null })
})

// The opposite edge stays fixed. Dragging the left side by 50 stops at a width of 1 against the
// right edge at 11, hence x 10; by -50 it stops at the cell's edge with width 11. For the top, 1 +
// 0.26 lands on 1.3, and the bottom at 5 leaves a height of 3.7.
test.each([
  ['resize-w', 50, 0, { x: 10, width: 1 }],
  ['resize-w', -50, 0, { x: 0, width: 11 }],
  ['resize-n', 0, 0.26, { y: 1.3, height: 3.7 }],
  ['resize-se', 50, -50, { width: 30, height: 1 }],
] as const)('%s by %d, %d mm', (mode, x, y, expected) => {
  const before = { x: 1, y: 1, width: 10, height: 4 }
  expect(resize(box('a', 1, 1), mode, { x, y }, CELL, true)).toEqual({ ...before, ...expected })
})

// The length of the upright element runs down the label, so in the first case the 2 mm of y
// lengthen it from 10 to 12 and the 9 mm of x do nothing. In the second the length stops at 16,
// where it reaches the bottom of the cell from y 1.
test.each([
  ['resize-e', 9, 2, { x: 0, y: 5, width: 12, height: 4 }],
  ['resize-se', -2, 50, { x: -3, y: 6, width: 16, height: 6 }],
] as const)('%s of an upright element follows the pointer by %d, %d mm', (mode, x, y, expected) => {
  expect(resize(UPRIGHT, mode, { x, y }, CELL, true)).toEqual(expected)
})

// From its visible corner at 4, 1 there are 17 - 1 = 16 mm for the length and 31 - 4 = 27 for the
// height. Passing through a width of 1 on the way to 12 must not shift that corner.
test('an upright element stays where it is seen while another length is typed', () => {
  expect(getRoom(UPRIGHT, CELL)).toMatchObject({ width: 16, height: 27 })
  const halfTyped = { ...UPRIGHT, ...withSize(UPRIGHT, { width: 1 }) }
  expect(withSize(halfTyped, { width: 12 })).toEqual({ x: 0, y: 5, width: 12, height: 4 })
})

// The pointer goes from above the centre at 6, 3 to its left, which is 270°. The turned box would
// reach from y -2 to 8, so the element moves down by 2. The rectangle touches that turned box but
// not the unturned one, which ends at y 7.
test('a turned element is kept inside the cell, and is selected by its turned box', () => {
  const { editor, state, places } = open()
  editor.updateElement('a', rotate(box('a', 1, 1), { x: 6, y: 0 }, { x: 0, y: 3 }))
  expect(editor.selected()).toMatchObject([{ rotation_deg: 270, rotation: 'B' }])
  expect(places()[0]).toBe('1 3')
  expect(elementsInRect(state().design.elements, { x: 0, y: 9.5, width: 4.5, height: 1 })).toEqual(['a'])
})

// The upright element is seen from x 4 to 8: it fits a cell of 31 mm and sticks out of one of 7.9.
test('a smaller label cuts off what stood at its edge', () => {
  const { elements } = createDefaultTemplateV2()
  const cutAt = (cell_width: number) =>
    [...elements, UPRIGHT].filter(element => leavesLabel(element, { ...CELL, cell_width }))
  expect(cutAt(31)).toEqual([])
  expect(cutAt(7.9)).toContain(UPRIGHT)
})

test('the page is fitted to its cells', () => {
  const design = { ...createDefaultTemplateV2(), ...gridFields(2, 2) }
  const page = pageFittedToCells(design)
  expect(page).toEqual({ columns_per_page: 2, page_width: 66.7, page_height: 37.4 })
  expect([exceedsPage(design), exceedsPage({ ...design, ...page })]).toEqual([true, false])
})

test('the line of a text box follows its children', () => {
  const line = createTemplateElement('text_box', { box_content: '{PRICE}/{item_code} {size}' })
  // The spread of the real child comes after `box`, so `code` carries that child's id, by which
  // `removeChild` finds it.
  const code = { ...box('code', 0, 0), ...line.elements?.[1], box_token: 'item_code' }
  // The placeholders trade places while the slash and the space stay. The rewritten one comes out
  // in lower case, and `{size}`, which names no child, is kept.
  expect(swapChildren(line, 1, 0).box_content).toBe('{item_code}/{price} {size}')
  expect(removeChild(line, code)).toMatchObject({
    box_content: '{PRICE}/ {size}',
    elements: [{ type: 'price' }],
  })
  expect(appendChild(line, copyOfChild(code)).box_content).toBe('{PRICE}/{item_code} {size} {item_code_2}')
})
