import { useEffectEvent, useLayoutEffect } from 'react'
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { Refusal } from '../../../../common/refusal'
import type { TextOf } from '../engine/layout/element'
import { type PaintFor, paintCell, prepareCell } from '../engine/paintCell'

/** Loading and the second painting wait for a rest, so that a drag only paints, and once in a frame. */
const REST_MS = 60

interface Cell {
  template: BarcodeTemplateV2
  pxPerMm: number
  textOf: TextOf
  purpose: PaintFor
}

/** Shows a cell at once, and again when its fonts and pictures are there. `onto` gives the canvas, sized here. */
export function usePaintedCell(
  cell: Cell,
  onto: () => HTMLCanvasElement | null,
  onPainted?: () => void,
): void {
  const { template, pxPerMm, textOf, purpose } = cell
  const paint = useEffectEvent(() => {
    const context = onto()?.getContext('2d')
    if (!context) return
    context.canvas.width = Math.ceil(Math.max(1, template.cell_width || 1) * pxPerMm)
    context.canvas.height = Math.ceil(Math.max(1, template.cell_height || 1) * pxPerMm)
    try {
      paintCell(context, template, pxPerMm, textOf, purpose)
    } catch (error) {
      // Boxes that are nested too deep: the cell stays blank, and printing says why.
      if (!(error instanceof Refusal)) throw error
    }
    onPainted?.()
  })
  useLayoutEffect(() => {
    let isShown = true
    paint()
    const timer = setTimeout(async () => {
      await prepareCell(template, textOf, purpose).catch(() => {})
      if (isShown) paint()
    }, REST_MS)
    return () => {
      isShown = false
      clearTimeout(timer)
    }
  }, [template, pxPerMm, textOf, purpose])
}
