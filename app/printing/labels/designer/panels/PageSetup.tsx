/*
 * Draws the form for the label sheet: cell size and grid, cells to fill, page size and margins,
 * border and last-sticker mark. It keeps no state of its own. What it shows is worked out from the
 * design at each render, and an edit leaves through `change` as a partial set of design fields.
 * Grid numbers come from `gridOf` and go back through `gridFields`, so columns and rows are
 * written as a pair. The warnings are computed beside the fields and block no edit.
 */
import type { BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { Button } from '../../../../ui/controls/Button'
import { within } from '../../engine/layout/units'
import { Alert, Figure, fieldsOf, Group, Hint, optionsOf, Wide } from '../fields'
import { leavesLabel } from '../model/geometry'
import { exceedsPage, gridFields, gridOf, pageFittedToCells } from '../model/sheet'

export interface SetupProps {
  design: BarcodeTemplateV2
  change: (fields: Partial<BarcodeTemplateV2>) => void
}

/**
 * The keys are the values stored in the design, so renaming one would orphan designs that already
 * hold it. The texts on the right can change freely.
 */
const SHAPES = optionsOf({ square: 'Square', circle: 'Circle' })
const STYLES = optionsOf({ filled: 'Filled', outline: 'Outline' })
/**
 * An emptied field reports null and counts as 1, so clearing the box cannot ask for a grid without
 * cells. 1 and 20 are the bounds for columns and rows alike.
 */
const countOf = (typed: number | null) => within(1, typed ?? 1, 20)

export function PageSetup({ design, change }: SetupProps) {
  const field = fieldsOf(design, change)
  // The counts are taken from here rather than from the design's raw fields because `gridFields`
  // wants both. With 3 columns, typing 5 into the rows field calls `gridFields(3, 5)`.
  const { columns, rows, total } = gridOf(design)
  // For distances that may be below zero, such as a margin that shifts the print to the left. An
  // emptied field stores 0, not null.
  const signed = (label: string, key: 'page_left_margin' | 'page_top_margin' | 'cell_gap') => (
    <Figure label={label} negative value={design[key]} onChange={mm => change({ [key]: mm ?? 0 })} />
  )
  // The mark counts as on unless it is explicitly false, so a design without that field shows its
  // settings; the border is the reverse and has to be switched on. The `absent` numbers are for
  // designs that lack the field, the `empty` ones for a box that was cleared.
  return (
    <>
      <Group title="Label size (mm)">
        {field.number('Width', 'cell_width')}
        {field.number('Height', 'cell_height')}
        <Figure
          label="Columns / Row"
          whole
          value={columns}
          onChange={n => change(gridFields(countOf(n), rows))}
        />
        {signed('Column Gap', 'cell_gap')}
        <Figure
          label="Rows / Page"
          whole
          value={rows}
          onChange={n => change(gridFields(columns, countOf(n)))}
        />
        {field.number('Row Gap (mm)', 'row_gap')}
        <Hint>{`${columns} columns × ${rows} rows = ${total} cells per page.`}</Hint>
        <Button variant="quiet" className="col-span-full" onClick={() => change(pageFittedToCells(design))}>
          Fit page to cells
        </Button>
        {exceedsPage(design) && (
          <Alert>
            Cells extend beyond the page. Increase the page size or use Fit page to cells before printing.
          </Alert>
        )}
        {design.elements?.some(element => leavesLabel(element, design)) && (
          <Alert>
            Some elements reach beyond the label and would be cut off. Move or shrink them, or enlarge the
            label.
          </Alert>
        )}
      </Group>
      <CellsToPrint design={design} change={change} />
      <Group title="Page">
        {field.number('Page W', 'page_width')}
        {field.number('Page H', 'page_height')}
        {signed('Left Margin', 'page_left_margin')}
        {signed('Top Margin', 'page_top_margin')}
      </Group>
      <Group>
        {field.check('Print cell border', 'cell_border_enabled')}
        {design.cell_border_enabled && (
          <>
            <Wide>
              {field.number('Border thickness (mm)', 'cell_border_width_mm', {
                absent: 0.25,
                empty: 0.25,
                min: 0.125,
                max: 2,
              })}
            </Wide>
            <Wide>{field.number('Border inset (mm)', 'cell_border_inset_mm')}</Wide>
          </>
        )}
        <Hint>
          The border prints only around filled cells. Leave room between the border and your label elements.
          Use a ZPL print mode for cell borders.
        </Hint>
      </Group>
      <Group>
        {field.check('Mark last sticker (bottom-right)', 'last_cell_marker_enabled', true)}
        {design.last_cell_marker_enabled !== false && (
          <>
            {field.choice('Mark shape', 'last_cell_marker_shape', SHAPES, '')}
            {field.choice('Mark style', 'last_cell_marker_style', STYLES, '')}
            <Wide>
              {field.number('Mark size (mm)', 'last_cell_marker_size_mm', {
                absent: 0.9,
                empty: 0.9,
                min: 0.2,
              })}
            </Wide>
            {field.number('Right offset (mm)', 'last_cell_marker_offset_right_mm', { absent: 0.6 })}
            {field.number('Bottom offset (mm)', 'last_cell_marker_offset_bottom_mm', { absent: 0.6 })}
          </>
        )}
      </Group>
    </>
  )
}

function CellsToPrint({ design, change }: SetupProps) {
  // Slots are cell numbers from 0, counted along a row first. With 3 columns, cell 5 is announced
  // as cell 6, row 2, column 3: floor(5 / 3) + 1 and 5 % 3 + 1.
  const { columns, total, slots } = gridOf(design)
  // Starting from the resolved slots makes the first click work when `print_cells` is null, which
  // stands for all cells. With slots 0, 1, 2, clicking 1 stores [0, 2]; clicking it again stores
  // [0, 2, 1], as a new cell goes to the end. Removing the last one stores an empty list, which
  // means none and must not be confused with null.
  const toggle = (cell: number) =>
    change({ print_cells: slots.includes(cell) ? slots.filter(slot => slot !== cell) : [...slots, cell] })
  // The buttons stand at most 4 abreast, so on wider grids their rows differ from those on the
  // page. The spoken label therefore uses the real column count.
  return (
    <Group title="Cells to print">
      <Hint>
        Choose the cells to fill on each page, left to right, then top to bottom. Unselected cells stay blank.
        These choices apply to sample and product printing.
      </Hint>
      <div
        className="col-span-full grid gap-1.5"
        style={{ gridTemplateColumns: `repeat(${Math.min(columns, 4)}, 1fr)` }}
      >
        {[...Array(total).keys()].map(cell => (
          <Button
            key={cell}
            variant={slots.includes(cell) ? 'accent-soft' : 'quiet'}
            aria-pressed={slots.includes(cell)}
            aria-label={`Print cell ${cell + 1}, row ${Math.floor(cell / columns) + 1}, column ${(cell % columns) + 1}`}
            onClick={() => toggle(cell)}
          >
            {cell + 1}
          </Button>
        ))}
      </div>
      <Hint>{`${slots.length} of ${total} cells selected per page.`}</Hint>
      {slots.length === 0 && <Alert>Select at least one cell to print.</Alert>}
      <Button variant="quiet" className="col-span-full" onClick={() => change({ print_cells: null })}>
        Select all cells
      </Button>
    </Group>
  )
}
