/*
 * Shows one A4 label layout as a picture, beside a list from which another can be chosen. It holds
 * no state: the chosen id comes in, a new choice goes out through onChange, and picture, sheet
 * height and advice follow from the id at the next render. The picture's layout comes from the
 * sheet layouts, the wording from the table below, both looked up by the same id.
 */
import type { ReactNode } from 'react'
import { Choice } from '../../../ui/controls/Choice'
import { LayoutPicture } from '../LayoutPicture'
import { ADDRESS_LABEL_LAYOUTS, getAddressLabelLayout, type LayoutId } from '../sheets/layouts'

/**
 * Needs an entry for each layout in ADDRESS_LABEL_LAYOUTS, because the list reads a label and a
 * size for every one. The sizes are typed by hand and do not follow a change to the sheets: 4
 * cells halve both sides of 210 × 297, which gives 105 × 148.5.
 */
export const GUIDE_LAYOUTS = {
  2: {
    label: '2 Cells (Portrait)',
    size: '148.5 × 210 mm • Half A4',
    // The lines of one cell, counted from 1. Each line is also its React key, so the lines of a
    // cell must differ from one another.
    cell: (number: number) => [
      number === 1 ? 'CELL 1 (TOP)' : 'CELL 2 (BOTTOM)',
      '148.5 × 210 mm',
      'Extra Large Label',
    ],
    advice: 'For large cartons and sacks that must be found from across a warehouse.',
  },
  4: {
    label: '4 Cells (Landscape)',
    size: '105 × 148.5 mm • Quarter A4',
    cell: (number: number) => [`CELL ${number}`, '105 × 148.5 mm'],
    advice: 'For the usual courier services: large, legible text and little paper.',
  },
  8: {
    label: '8 Cells (Portrait)',
    size: '74.25 × 105 mm • 1/8th A4',
    cell: (number: number) => [`C${number}`, '74×105'],
    advice: 'For small packets, accessories and envelopes.',
  },
}

interface LayoutSectionProps {
  layoutId: LayoutId
  onChange: (id: LayoutId) => void
  /** The button under it all. */
  children: ReactNode
}

export function LayoutSection({ layoutId, onChange, children }: LayoutSectionProps) {
  const layout = getAddressLabelLayout(layoutId)
  const { cell, advice } = GUIDE_LAYOUTS[layoutId]
  return (
    <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
      <div className="grid content-start justify-items-center gap-3 rounded-card bg-raised p-3 text-xs text-muted">
        <p className="flex w-full justify-between gap-2">
          <b>A4 SHEET ({layout.orientation.toUpperCase()})</b> 210 × 297 mm
        </p>
        <LayoutPicture
          layout={layout}
          className={layout.orientation === 'portrait' ? 'h-72' : 'h-48'}
          renderCell={number =>
            cell(number).map(line => (
              <span key={line} className="first:font-semibold first:text-ink">
                {line}
              </span>
            ))
          }
        />
      </div>
      <div className="grid content-start gap-3">
        <h3 className="text-md font-semibold">Interactive Layout Selector</h3>
        <Choice
          as="list"
          label="Tap below to preview how each layout cuts and scales your labels:"
          value={layoutId}
          onChange={onChange}
          options={ADDRESS_LABEL_LAYOUTS.map(({ id }) => ({
            value: id,
            label: GUIDE_LAYOUTS[id].label + (id === '4' ? ' ★ Popular' : ''),
            help: GUIDE_LAYOUTS[id].size,
          }))}
        />
        <p className="rounded-control bg-info-soft p-3 text-sm">
          <b>Recommendation:</b> {advice}
        </p>
        {children}
      </div>
    </div>
  )
}
