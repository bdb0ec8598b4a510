import { useMemo, useRef } from 'react'
import type { BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { previewTextsOf } from '../model/previewText'
import { cellBox, gridOf, sheetOf } from '../model/sheet'
import { usePaintedCell } from '../usePaintedCell'
import { placeOf } from './DesignerCanvasElement'

/** A phone refuses a much larger canvas. A large page at a high zoom is shown less sharp instead. */
const LONGEST_SIDE_PX = 3000

/** As designer.css has it. Asking the page for it would cost a pass over its styles in every frame of a drag. */
const SHEET_COLOUR = '#c9c6c0'

/** The first cell is painted once, and copied to the place of every cell. */
export function PagePicture({ design, zoom }: { design: BarcodeTemplateV2; zoom: number }) {
  const page = useRef<HTMLCanvasElement>(null)
  const first = useRef<HTMLCanvasElement>(null)
  const sheet = sheetOf(design)
  const scaleFor = (width: number, height: number) =>
    Math.min(zoom * devicePixelRatio, LONGEST_SIDE_PX / Math.max(1, width, height))
  const textOf = useMemo(() => previewTextsOf(design), [design])

  function copyToOthers() {
    const context = page.current?.getContext('2d')
    if (!context || !first.current) return
    const scale = scaleFor(sheet.width, sheet.height)
    context.canvas.width = Math.ceil(sheet.width * scale)
    context.canvas.height = Math.ceil(sheet.height * scale)
    context.strokeStyle = SHEET_COLOUR
    const { total, slots } = gridOf(design)
    for (let cell = 1; cell < total; cell++) {
      const { left, top, width, height } = placeOf(cellBox(design, cell), scale)
      context.globalAlpha = slots.includes(cell) ? 1 : 0.35
      // On whole pixels it stays sharp. The line tells cells apart that have no gap between them.
      const place = [Math.round(left), Math.round(top), Math.ceil(width), Math.ceil(height)] as const
      context.drawImage(first.current, ...place)
      context.strokeRect(...place)
    }
  }

  const pxPerMm = scaleFor(design.cell_width, design.cell_height)
  usePaintedCell(
    { template: design, pxPerMm, textOf, purpose: 'designer' },
    () => first.current,
    copyToOthers,
  )
  return (
    <>
      <canvas ref={page} className="label-sheet" />
      <canvas ref={first} className="absolute" style={placeOf(cellBox(design, 0), zoom)} />
    </>
  )
}
