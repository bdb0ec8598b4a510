/*
 * Shows the controls for viewing and handling the canvas, followed by a line of figures about the
 * selection and the sheet. Each control takes its value from view and sends changeView a patch, so
 * nothing here writes to the design. The figures come from the editor through useSettled, and
 * gridOf works out the grid from the design.
 */
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { gridOf } from '../model/sheet'
import { useSettled } from '../useSettled'
import { type CanvasProps, MIN_ZOOM_PX_PER_MM } from './view'

const AUTO_TIP =
  'Hide both sidebars when you click an element, so the canvas uses the full width. Move to the orange edge to open a sidebar.'
const MULTI_TIP =
  'Drag empty canvas to select several elements. Ctrl/⌘ + click adds or removes elements. On touch, enable this to select, then disable it to move the group.'

/**
 * Only the Auto switch depends on isWide. Turning it on or off also sets showsLeft and showsRight,
 * so a sidebar that a press had hidden comes back either way. The zoom slider goes up to 40, while
 * zoomToFit in view.ts stops at 20.
 */
export function CanvasToolbar({ editor, view, changeView, isWide }: CanvasProps & { isWide: boolean }) {
  const { design, selection } = useSettled(editor)
  // These four are derived by gridOf, not read from the design like the sizes below. The margin in
  // the last line is therefore the one the grid works with.
  const { columns, rows, left, top } = gridOf(design)
  const { page_width, page_height, cell_width, cell_height } = design
  return (
    <div className="flex flex-wrap items-center gap-x-4 border-b border-line px-3 py-1 text-sm">
      {isWide && (
        <div title={AUTO_TIP}>
          <ToggleRow
            label="Auto"
            checked={view.autoHides}
            onChange={autoHides => changeView({ autoHides, showsLeft: true, showsRight: true })}
          />
        </div>
      )}
      <label className="flex items-center gap-2 max-sm:w-full">
        Zoom
        <input
          type="range"
          className="h-control min-w-0 flex-1 accent-accent"
          min={MIN_ZOOM_PX_PER_MM}
          max={40}
          value={view.zoom}
          onChange={event => changeView({ zoom: event.target.valueAsNumber })}
        />
        <span className="w-16 text-muted tabular-nums">{view.zoom}px/mm</span>
      </label>
      <ToggleRow label="Grid" checked={view.showsGrid} onChange={showsGrid => changeView({ showsGrid })} />
      <ToggleRow
        label="Snap 0.1mm"
        checked={view.isSnapping}
        onChange={isSnapping => changeView({ isSnapping })}
      />
      <div title={MULTI_TIP}>
        <ToggleRow
          label="Multi-select"
          checked={view.isMultiSelect}
          onChange={isMultiSelect => changeView({ isMultiSelect })}
        />
      </div>
      <span className="text-xs tabular-nums">{selection.length} selected</span>
      <span className="py-1 text-xs text-muted tabular-nums wide:ml-auto">
        {`${columns}×${rows} cells · Page ${page_width}×${page_height}mm · cell ${cell_width}×${cell_height}mm · margin ${left}×${top}mm`}
      </span>
    </div>
  )
}
