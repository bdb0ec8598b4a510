/*
 * Draws the cheque as it will lie on the bank's leaf, from the same layout, texts and crossing
 * lines that are measured in millimetres. ChequePreview sets the size of the leaf from the zoom,
 * and LeafField places each text in shares of the leaf's width, so the texts grow with it. While
 * the layout is edited, the fields become buttons: a drag turns the pointer's place into
 * millimetres and patches the layout, and the new layout moves the field.
 */
import '../../labels/engine/layout/fonts.css'
import './leaf.css'
import { useEffect, useRef } from 'react'
import { type ChequePrintEntry, type ChequeText, chequeTexts } from '../../../../common/cheques/cheque'
import { crossingOf, leafSizeOf } from '../../../../common/cheques/layout'
import { useDrag } from '../../../ui/designers/useDrag'
import { patchLayout } from '../banks/layouts'
import { loadChequeImage } from '../banks/leafImage'
import { useDesk } from '../desk'
import { pointerToChequeMm, withField } from '../editor/moves'
import { fontOf } from '../pdf/chequePdf'

/**
 * A point is 1/72 inch and an inch is 25.4 mm, so letters of 12 points are about 4.23 mm high on
 * the leaf.
 */
const MM_PER_POINT = 25.4 / 72
const PLACEHOLDERS = {
  payee: 'Payee Name',
  amount_words_1: 'Amount in words…',
  amount_figures: '0.00',
  signature_note: 'Authorized',
}
const FONTS: Record<string, string> = {
  // Our own has the widths of the PDF's letters, on every device.
  helvetica: '"Tavro Arial", Helvetica, Arial, sans-serif',
  times: '"Times New Roman", serif',
  courier: '"Courier New", monospace',
}

/** The cheque at scale on the layout of the chosen bank. */
export function ChequePreview({ cheque }: { cheque: ChequePrintEntry }) {
  const { desk, layout, zoom } = useDesk()
  const { width, height } = leafSizeOf(layout)
  const { id, image, cheque_image_url } = layout
  // The picture is fetched when the layout names one but does not hold it yet; once it is there, a
  // further run does nothing.
  useEffect(() => {
    if (cheque_image_url && !image) void loadChequeImage(desk, id)
  }, [desk, id, image, cheque_image_url])

  return (
    <figure
      aria-label={`Cheque of ${layout.name}`}
      className="cheque-leaf"
      data-watermark={image ? undefined : layout.name}
      style={{
        width: width * zoom,
        aspectRatio: width / height,
        backgroundImage: image ? `url(${image})` : undefined,
        fontFamily: `${FONTS[fontOf(layout)]}, "Noto Sans Sinhala", "Noto Sans Tamil"`,
      }}
    >
      {cheque.cross_cheque && (
        <svg
          aria-hidden="true"
          viewBox={`0 0 ${width} ${height}`}
          className="absolute inset-0 size-full"
          stroke="currentColor"
          strokeWidth={layout.cross.line_width_mm}
        >
          <path
            d={crossingOf(layout.cross)
              .map(({ x1, y1, x2, y2 }) => `M${x1} ${y1}L${x2} ${y2}`)
              .join('')}
          />
        </svg>
      )}
      {chequeTexts(cheque, layout, PLACEHOLDERS).map(text => (
        <LeafField key={text.key} text={text} />
      ))}
    </figure>
  )
}

function LeafField({ text: { key, runs } }: { text: ChequeText }) {
  const { desk, layout, isEditingLayout, selectedField } = useDesk()
  // Where the pointer went down and on which leaf. It is a ref because noting it must not cause a
  // render.
  const press = useRef<{ x: number; y: number; leaf: Element | null }>(null)
  const select = () => desk.set({ selectedField: key })
  const drag = useDrag({
    onStart: select,
    // The distances are added to the place of the press, which stays fixed during the drag, so the
    // steps do not add up rounding. The leaf is measured at each move, since its place in the
    // window may change meanwhile.
    onMove({ dx, dy }) {
      if (!press.current?.leaf) return
      const { x, y, leaf } = press.current
      patchLayout(
        desk,
        withField(layout, key, pointerToChequeMm(layout, leaf.getBoundingClientRect(), x + dx, y + dy)),
      )
    },
  })

  const { x, y, size, ls } = layout.fields[key]
  // One cqw is a hundredth of the container's width. On a leaf 180 mm wide, 9 mm become 5cqw at
  // any zoom. Heights use the width as well, which fits because the leaf keeps its aspect ratio.
  const length = (mm: number) => `${(mm / leafSizeOf(layout).width) * 100}cqw`
  const style = {
    left: length(x + layout.print_offset_x_mm),
    top: length(y + layout.print_offset_y_mm),
    fontSize: length(size * MM_PER_POINT),
    letterSpacing: length(Math.max(ls, 0)),
    fontWeight: key === 'amount_figures' ? 700 : 400,
  }
  // The middle run is hidden but still takes its room, so the last run stands where it would if
  // all were visible.
  const words = (
    <>
      {runs[0]}
      <span className="invisible">{runs[1]}</span>
      {runs[2]}
    </>
  )
  if (!isEditingLayout)
    return (
      <span className="cheque-leaf__field" style={style}>
        {words}
      </span>
    )
  return (
    <button
      type="button"
      className="cheque-leaf__field"
      title={`Drag to position — x:${x} y:${y}`}
      aria-pressed={selectedField === key}
      {...drag}
      style={{ ...style, ...drag.style }}
      onClick={select}
      onPointerDownCapture={({ clientX, clientY, currentTarget }) => {
        // The capture phase comes before the button's bubbling handlers, so the press is noted by
        // the time they run. The parent is the figure, against which the position is measured.
        press.current = { x: clientX, y: clientY, leaf: currentTarget.parentElement }
      }}
    >
      {words}
    </button>
  )
}
