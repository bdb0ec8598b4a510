/*
 * Stacks the layers of the editing surface: rulers, the painted page, the mark on the last
 * sticker, and on top the first cell with its graspable elements. Positions are kept in
 * millimetres and multiplied by the zoom only when they become styles. Presses on the desk go to
 * useMarquee and presses on an element to its own gesture, and both measure from the same cell
 * box. Changes travel through the editor's store and come back here as a new design.
 */
import { memo, useRef } from 'react'
import { useStore } from 'zustand'
import { applyTemplateLayoutDefaults } from '../../../../../common/labels/layoutDefaults'
import type { BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { classes } from '../../../../ui/classes'
import { cellBox, gridOf, sheetOf } from '../model/sheet'
import { DesignerCanvasElement, placeOf } from './DesignerCanvasElement'
import { useMarquee } from './gestures'
import { PagePicture } from './PagePicture'
import type { CanvasProps } from './view'

/** The page with its rulers. Only the first cell is edited; the others repeat it. */
export function DesignerCanvas(props: CanvasProps) {
  const { editor, view } = props
  const { zoom } = view
  // Read straight from the store, so every new design object redraws the canvas, also in the
  // middle of a drag. A change of the selection alone does not trigger this subscription.
  const design = useStore(editor.store, state => state.design)
  // The common origin of all gestures: the pointer is measured from the top left corner of this
  // box. From here useGesture also looks up the tree for the section with a tabindex, to give it
  // the focus.
  const cell = useRef<HTMLDivElement>(null)
  const { marquee, handlers } = useMarquee({ ...props, cell })
  const sheet = sheetOf(design)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and holds the focus while the keys move elements
    <section aria-label="Label canvas" tabIndex={0} className="label-canvas">
      <div
        {...handlers}
        className="label-canvas__desk"
        style={{ touchAction: view.isMultiSelect ? 'none' : undefined }}
      >
        <div className="relative" style={{ width: sheet.width * zoom, height: sheet.height * zoom }}>
          <Ruler side="top" mm={sheet.width} zoom={zoom} />
          <Ruler side="left" mm={sheet.height} zoom={zoom} />
          <PagePicture design={design} zoom={zoom} />
          <LastStickerMark design={design} zoom={zoom} />
          <div
            ref={cell}
            className={classes('label-cell', view.showsGrid && 'label-cell--grid')}
            style={{ ...placeOf(cellBox(design, 0), zoom), fontSize: zoom }}
          >
            {design.elements.map(element => (
              <DesignerCanvasElement key={element.id} {...props} cell={cell} element={element} />
            ))}
            {marquee && <div className="label-marquee" style={placeOf(marquee, zoom)} />}
          </div>
        </div>
      </div>
    </section>
  )
}

/** A slip of the finger in a size field must not ask for a million numbers. */
const MOST_NUMBERS = 400
/**
 * The least distance, in pixels, between two numbers on a ruler.
 */
const PX_OF_A_NUMBER = 20

/**
 * All three props are plain values, so memo skips the rulers while a drag changes nothing but
 * elements.
 */
const Ruler = memo(({ side, mm, zoom }: { side: 'top' | 'left'; mm: number; zoom: number }) => {
  // The smallest step that leaves enough room. At zoom 14 a step of 1 gives 14 pixels and a step
  // of 2 gives 28, so every second millimetre is numbered. At the lowest zoom, 4, a step of 5 just
  // reaches 20.
  const every = [1, 2, 5].find(step => step * zoom >= PX_OF_A_NUMBER) ?? 5
  // The added one is the zero: 50 mm in steps of 2 takes 26 numbers, from 0 to 50.
  const count = Math.min(MOST_NUMBERS, Math.floor(Math.ceil(mm) / every) + 1)
  return (
    <div
      aria-hidden="true"
      className={`label-ruler label-ruler--${side}`}
      style={{ backgroundSize: side === 'top' ? `${zoom}px 4px` : `4px ${zoom}px` }}
    >
      {Array.from({ length: count }, (_, at) => at * every).map(number => (
        <span key={number} style={{ [side === 'top' ? 'left' : 'top']: number * zoom }}>
          {number}
        </span>
      ))}
    </div>
  )
})

function LastStickerMark({ design, zoom }: { design: BarcodeTemplateV2; zoom: number }) {
  // With no slot selected this is undefined, and no mark is drawn.
  const last = gridOf(design).slots.at(-1)
  const marked = applyTemplateLayoutDefaults(design)
  if (last === undefined || !marked.last_cell_marker_enabled) return null
  const { x, y, width, height } = cellBox(design, last)
  const size = Math.max(0.2, Number(marked.last_cell_marker_size_mm))
  // Measured back from the bottom right corner of the cell. With x 0, a width of 50, a size of 2
  // and a right offset of 1, the mark starts at 47. Negative offsets count as 0.
  const place = {
    x: x + width - size - Math.max(0, Number(marked.last_cell_marker_offset_right_mm)),
    y: y + height - size - Math.max(0, Number(marked.last_cell_marker_offset_bottom_mm)),
    width: size,
    height: size,
  }
  return (
    <div
      className="label-mark"
      title="Last selected sticker marker"
      data-shape={marked.last_cell_marker_shape}
      data-style={marked.last_cell_marker_style}
      style={placeOf(place, zoom)}
    />
  )
}
