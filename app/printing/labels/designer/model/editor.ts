import { createStore } from 'zustand/vanilla'
import { createTemplateElement, newTemplateId } from '../../../../../common/labels/factories'
import type {
  BarcodeTemplateElement,
  BarcodeTemplateV2,
  ElementType,
} from '../../../../../common/labels/template'
import { createHistory } from '../../../../ui/designers/createHistory'
import { isSymbol } from '../../engine/layout/element'
import { within } from '../../engine/layout/units'
import { clampGroupOffset, keepInside, type Point, tidy } from './geometry'
import { hasOwnText, inlineEditStartText } from './previewText'

type Element = BarcodeTemplateElement

interface Editing {
  /** Replaced on every change and never changed in place: the undo steps share their pictures. */
  design: BarcodeTemplateV2
  /** The design, which stands still during a drag: the panels show this one, and leave each frame to the canvas. */
  settled: BarcodeTemplateV2
  /** Ids of elements that exist, in the order in which they were selected. */
  selection: string[]
  /** The element whose text is being typed on the canvas. */
  editingId: string | null
  canUndo: boolean
  canRedo: boolean
}

export type Editor = ReturnType<typeof createEditor>

const UNDO_STEPS = 60
const GEOMETRY = ['x', 'y', 'width', 'height', 'rotation', 'rotation_deg']

const idsOf = (elements: Element[]) => elements.map(element => element.id)
const movedBy = (element: Element, by: Point) => ({ x: tidy(element.x + by.x), y: tidy(element.y + by.y) })

/** The design being edited, with all that can be done to it. Changes under one `gesture` are one undo step. */
export function createEditor(template: BarcodeTemplateV2) {
  const history = createHistory<BarcodeTemplateV2>(UNDO_STEPS)
  const store = createStore<Editing>(() => ({
    design: template,
    settled: template,
    selection: idsOf(template.elements.slice(0, 1)),
    editingId: null,
    canUndo: false,
    canRedo: false,
  }))
  const now = store.getState
  const elements = () => now().design.elements
  const find = (id: string) => elements().find(element => element.id === id)
  const selected = () => elements().filter(element => now().selection.includes(element.id))
  const select = (selection: string[]) =>
    store.setState({ selection, editingId: null, settled: now().design })

  function show(design: BarcodeTemplateV2) {
    const existing = idsOf(design.elements)
    const selection = now().selection.filter(id => existing.includes(id))
    store.setState({
      design,
      settled: design,
      selection,
      canUndo: history.canUndo(),
      canRedo: history.canRedo(),
    })
  }

  function updateTemplate(fields: Partial<BarcodeTemplateV2>, gesture?: unknown) {
    history.remember(now().design, gesture)
    const design = { ...now().design, ...fields }
    if (gesture === undefined) show(design)
    else store.setState({ design })
  }

  function updateElement(id: string, fields: Partial<Element>, gesture?: unknown) {
    const element = find(id)
    if (!element) return
    const merged = { ...element, ...fields }
    const changed = GEOMETRY.some(field => field in fields) ? keepInside(merged, now().design) : merged
    updateTemplate({ elements: elements().map(one => (one === element ? changed : one)) }, gesture)
  }

  /** The offset counts from where the given elements stand, which during a drag is where it began. */
  function moveElements(starts: Element[], wanted: Point, gesture?: unknown) {
    const offset = clampGroupOffset(starts, wanted, now().design)
    if (gesture === undefined && !offset.x && !offset.y) return
    const places = new Map(starts.map(start => [start.id, movedBy(start, offset)]))
    const moved = elements().map(one => (places.has(one.id) ? { ...one, ...places.get(one.id) } : one))
    updateTemplate({ elements: moved }, gesture)
  }

  function append(added: Element[]) {
    if (added.length === 0) return
    updateTemplate({ elements: [...elements(), ...added] })
    select(idsOf(added))
  }

  const appendCopies = (originals: Element[], offset: Point) =>
    append(originals.map(one => ({ ...one, ...movedBy(one, offset), id: newTemplateId() })))

  return {
    store,
    selected,
    select,
    updateTemplate,
    updateElement,
    moveElements,
    endGesture: () => show(now().design),
    undo: () => show(history.undo(now().design)),
    redo: () => show(history.redo(now().design)),
    selectAll: () => select(idsOf(elements())),
    toggle(id: string) {
      const { selection } = now()
      select(selection.includes(id) ? selection.filter(other => other !== id) : [...selection, id])
    },
    add(type: ElementType) {
      const element = createTemplateElement(type)
      const { cell_width, cell_height } = now().design
      const width = within(1, element.width, tidy(cell_width - 2))
      append([{ ...element, width, height: within(1, element.height, tidy(cell_height - 2)) }])
    },
    duplicate: (id: string) =>
      appendCopies(
        elements().filter(one => one.id === id),
        { x: 1, y: 1 },
      ),
    duplicateSelected: () =>
      appendCopies(selected(), clampGroupOffset(selected(), { x: 1, y: 1 }, now().design)),
    remove(ids: string[]) {
      const kept = elements().filter(element => !ids.includes(element.id))
      if (kept.length < elements().length) updateTemplate({ elements: kept })
    },
    /** 1 is towards the front. */
    reorder(id: string, step: 1 | -1) {
      const at = idsOf(elements()).indexOf(id)
      const [one, other] = [elements()[at], elements()[at + step]]
      if (one && other)
        updateTemplate({
          elements: elements()
            .with(at, other)
            .with(at + step, one),
        })
    },
    startEdit: (id: string) => store.setState({ selection: [id], editingId: id }),
    cancelEdit: () => store.setState({ editingId: null }),
    /** A code and an element's own text print as typed; any other only stands in for the product's on the canvas. */
    commitEdit(id: string, text: string) {
      const element = find(id)
      // A cancelled editor loses the focus too, as it goes.
      if (!element || now().editingId !== id) return
      store.setState({ editingId: null })
      // Only looked at: the sample's code, once kept, would print for every product.
      if (text === inlineEditStartText(element, now().design)) return
      const content = isSymbol(element) ? text.trim() : hasOwnText(element) ? text : undefined
      updateElement(id, content === undefined ? { preview_content: text } : { content, preview_content: '' })
    },
  }
}
