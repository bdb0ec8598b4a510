import { type PointerEvent, type RefObject, useRef, useState } from 'react'
import type { BarcodeTemplateElement } from '../../../../../common/labels/template'
import { useDrag } from '../../../../ui/designers/useDrag'
import { within } from '../../engine/layout/units'
import { addsToSelection } from '../keys'
import {
  type Box,
  elementsInRect,
  type Point,
  type ResizeMode,
  rectFromPoints,
  resize,
  rotate,
  snapTo,
} from '../model/geometry'
import type { CanvasProps } from './view'

export type GestureMode = 'move' | 'rotate' | ResizeMode
export type GestureProps = CanvasProps & { cell: RefObject<HTMLElement | null> }

/** Follows a drag, in millimetres from where it began. */
type Follow = (by: Point) => void

/** `begin` hears the press and where in the cell it was, and answers with what follows the drag, if there is one. */
function useGesture(
  { editor, view, cell }: GestureProps,
  begin: (press: PointerEvent, at: Point) => Follow | undefined,
  onEnd: () => void,
) {
  const follow = useRef<Follow>(undefined)
  const drag = useDrag({
    onMove: ({ dx, dy }) => follow.current?.({ x: dx / view.zoom, y: dy / view.zoom }),
    onEnd,
    onEscape: () => editor.select([]),
  })

  function onPointerDown(press: PointerEvent<HTMLElement>) {
    press.stopPropagation()
    if (press.button !== 0 || !press.isPrimary || !cell.current) return
    // A text being typed is kept, and the arrow keys leave the field that had them.
    cell.current.closest<HTMLElement>('[tabindex]')?.focus({ preventScroll: true })
    const { left, top } = cell.current.getBoundingClientRect()
    follow.current = begin(press, {
      x: (press.clientX - left) / view.zoom,
      y: (press.clientY - top) / view.zoom,
    })
    if (follow.current) drag.onPointerDown(press)
  }

  return { onPointerDown, onPointerMove: drag.onPointerMove, onLostPointerCapture: drag.onLostPointerCapture }
}

export function useElementGesture(props: GestureProps, element: BarcodeTemplateElement, mode: GestureMode) {
  const { editor, view, changeView } = props

  function begin(press: PointerEvent, at: Point): Follow | undefined {
    if (mode === 'move' && (view.isMultiSelect || addsToSelection(press)))
      return void editor.toggle(element.id)
    const { design, selection } = editor.store.getState()
    editor.select(mode === 'move' && selection.includes(element.id) ? selection : [element.id])
    if (view.autoHides) changeView({ showsLeft: false, showsRight: false })
    const moving = editor.selected()
    const gesture = Symbol(mode)
    return by => {
      if (mode === 'move') {
        const offset = { x: snapTo(by.x, view.isSnapping), y: snapTo(by.y, view.isSnapping) }
        return editor.moveElements(moving, offset, gesture)
      }
      const fields =
        mode === 'rotate'
          ? rotate(element, at, { x: at.x + by.x, y: at.y + by.y })
          : resize(element, mode, by, design, view.isSnapping)
      // From where it began: what an edge has pushed aside on the way comes back.
      editor.updateElement(element.id, { x: element.x, y: element.y, ...fields }, gesture)
    }
  }

  return useGesture(props, begin, editor.endGesture)
}

/** The rectangle that selects what it touches. A finger draws it only with multi-select on, and otherwise scrolls. */
export function useMarquee(props: GestureProps) {
  const { editor, view } = props
  const [marquee, setMarquee] = useState<Box>()

  function begin(press: PointerEvent, at: Point): Follow | undefined {
    const { design, selection } = editor.store.getState()
    const base = view.isMultiSelect || addsToSelection(press) ? selection : []
    editor.select(base)
    if (press.pointerType === 'touch' && !view.isMultiSelect) return
    const inCell = (x: number, y: number) => ({
      x: within(0, x, design.cell_width),
      y: within(0, y, design.cell_height),
    })
    return by => {
      const rect = rectFromPoints(inCell(at.x, at.y), inCell(at.x + by.x, at.y + by.y))
      setMarquee(rect)
      editor.select([...new Set([...base, ...elementsInRect(design.elements, rect)])])
    }
  }

  return { marquee, handlers: useGesture(props, begin, () => setMarquee(undefined)) }
}
