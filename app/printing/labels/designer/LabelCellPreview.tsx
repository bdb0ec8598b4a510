/*
 * Paints one label cell on a small canvas, filled with the texts of the given item or, without
 * one, of a sample built from the template.
 */
import { useMemo, useRef } from 'react'
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { valuesOf } from '../engine/elementValue'
import { buildSampleTestLabel, type V2Label } from '../engine/label'
import { usePaintedCell } from './usePaintedCell'

interface LabelCellPreviewProps {
  template: BarcodeTemplateV2
  /** Left out: the template's sample. */
  item?: V2Label
  businessName?: string
}

/** One sticker as it will print, within 112 × 62 pixels. */
export function LabelCellPreview({ template, item, businessName = '' }: LabelCellPreviewProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // A missing or zero size, or one below 1, counts as 1 mm, so the divisions below stay finite.
  const [width, height] = [Math.max(1, template.cell_width || 1), Math.max(1, template.cell_height || 1)]
  // The tighter side decides. A 50 × 25 mm cell gives min(2.24, 2.48) = 2.24 pixels per
  // millimetre, and so a picture of 112 × 56.
  const scale = Math.min(112 / width, 62 / height)
  const textOf = useMemo(
    () => valuesOf(item ?? buildSampleTestLabel(template), businessName),
    [item, template, businessName],
  )
  // Letters this small need more pixels than an ordinary screen has.
  const pxPerMm = scale * Math.max(2, devicePixelRatio)
  // The canvas is passed as a function because the ref is still null during the first render.
  usePaintedCell({ template, pxPerMm, textOf, purpose: 'preview' }, () => canvas.current)
  return (
    <span aria-hidden="true" className="block flex-none">
      <canvas
        ref={canvas}
        className="block ring-1 ring-line"
        style={{ width: width * scale, height: height * scale }}
      />
    </span>
  )
}
