import { within } from '../../engine/layout/units'
import type { Editor } from '../model/editor'

/** How the canvas is looked at and handled. None of it belongs to the design. */
export interface CanvasView {
  /** Pixels to the millimetre. */
  zoom: number
  showsGrid: boolean
  isSnapping: boolean
  isMultiSelect: boolean
  /** A press on an element hides both side panels. */
  autoHides: boolean
  showsLeft: boolean
  showsRight: boolean
}

export interface CanvasProps {
  editor: Editor
  view: CanvasView
  changeView: (fields: Partial<CanvasView>) => void
}

export const MIN_ZOOM_PX_PER_MM = 4

export const FIRST_VIEW: CanvasView = {
  zoom: 14,
  showsGrid: true,
  isSnapping: true,
  isMultiSelect: false,
  autoHides: true,
  showsLeft: true,
  showsRight: true,
}

export const zoomToFit = (spanMm: number, roomPx: number) =>
  within(MIN_ZOOM_PX_PER_MM, Math.floor((roomPx - 80) / Math.max(spanMm, 1)), 20)
