/*
 * Shows the A4 sheet as it will print and lets the fields be dragged on it. The sheet is plain
 * markup from the print code, scaled to the room there is, and transparent boxes lie over its
 * first card to take the pointer. A drag is turned into percent of that card and handed to the
 * caller as a patch, and the new card comes back through the props and redraws both layers.
 */
import { type ComponentProps, useMemo, useRef } from 'react'
import { voucherCellSize } from '../../../../../common/vouchers/printSettings'
import { classes } from '../../../../ui/classes'
import { useDrag } from '../../../../ui/designers/useDrag'
import { type Card, renderVoucherCell } from '../card/card'
import { movedBy, resizedBy, type VoucherPrintElement } from '../design/fields'
import type { FieldId } from '../design/sampleLayouts'
import { renderSheet } from '../sheets/voucherSheets'

/** Paper that is `widthInMm` wide, shown as wide as there is room. Its markup has every text escaped. */
export function Paper({
  html,
  widthInMm,
  className,
}: {
  html: string
  widthInMm: number
  className?: string
}) {
  // 100cqw is the width of the container, so on paper 297 mm wide one --mm is about 0.337cqw and
  // all lengths scale together. The wrapper makes no box of its own, which leaves the sheet or
  // card as the grid's direct item.
  const scaled = useMemo(
    () => ({ __html: `<div style="--mm:${100 / widthInMm}cqw;display:contents">${html}</div>` }),
    [html, widthInMm],
  )
  return (
    <div
      aria-hidden
      className={classes('@container grid overflow-hidden select-none', className)}
      dangerouslySetInnerHTML={scaled}
    />
  )
}

interface StudioSheetProps {
  card: Card
  selected: FieldId
  onSelect: (id: FieldId) => void
  onPatch: (id: FieldId, changes: Partial<VoucherPrintElement>) => void
}

/** Six cards, on the first of which the fields are dragged. */
export function StudioSheet({ card, selected, onSelect, onPatch }: StudioSheetProps) {
  // The overlay of the first card, measured during a drag to turn pixels into percent.
  const cell = useRef<HTMLDivElement>(null)
  const { width, height } = voucherCellSize(card.style)
  const { margin } = card.style
  // Millimetres as percent of the sheet, 297 wide and 210 high: a margin of 10 lies 3.37% from the
  // left and 4.76% from the top. The overlay must match the padding and cell size of the printed
  // sheet, or the boxes would lie beside their fields.
  const across = (length: number) => `${length / 2.97}%`
  const down = (length: number) => `${length / 2.1}%`
  return (
    <div role="img" aria-label="A4 voucher sheet" className="relative isolate">
      <Paper
        className="aspect-297/210 rounded-small ring-1 ring-line"
        widthInMm={297}
        html={renderSheet(renderVoucherCell(card).repeat(6), card.style)}
      />
      <div
        ref={cell}
        className="absolute select-none"
        style={{ left: across(margin), top: down(margin), width: across(width), height: down(height) }}
      >
        {card.fields
          .filter(field => field.enabled)
          .map(field => (
            <FieldBox
              key={field.id}
              field={field}
              cell={cell}
              isSelected={field.id === selected}
              onSelect={() => onSelect(field.id)}
              onPatch={changes => onPatch(field.id, changes)}
            />
          ))}
      </div>
    </div>
  )
}

interface FieldBoxProps {
  field: VoucherPrintElement
  cell: { current: HTMLElement | null }
  isSelected: boolean
  onSelect: () => void
  /**
   * Gets the changed position or size in percent of the card, again and again during a drag.
   */
  onPatch: (changes: Partial<VoucherPrintElement>) => void
}

/** It lies on paper, which has no theme, and the hint calls its corner pink. */
const PINK = '#db2777'

/**
 * The outline and the handle of one field. The selected box is raised above its neighbours, so
 * that they do not cover its corner.
 */
function FieldBox({ field, cell, isSelected, onSelect, onPatch }: FieldBoxProps) {
  // The field as it was when the drag began. Moves are applied to this and not to the field
  // already moved, which would count the same distance twice.
  const start = useRef(field)
  // Moving and resizing differ just in the function that applies the distance.
  const dragging = (change: typeof movedBy | typeof resizedBy): Parameters<typeof useDrag>[0] => ({
    onStart() {
      start.current = field
      onSelect()
    },
    onMove({ dx, dy }) {
      const size = cell.current?.getBoundingClientRect()
      // 60 pixels on a card shown 400 wide are 15 percent. A card without a width is skipped, as
      // there is nothing to divide by.
      if (size?.width) onPatch(change(start.current, (dx / size.width) * 100, (dy / size.height) * 100))
    },
  })
  const move = useDrag(dragging(movedBy))
  const resize = useDrag(dragging(resizedBy))
  const box: ComponentProps<'div'>['style'] = {
    left: `${field.x}%`,
    top: `${field.y}%`,
    width: `${field.w}%`,
    height: `${field.h}%`,
  }
  return (
    <div
      {...move}
      title={field.label}
      className={classes('absolute cursor-move', isSelected ? 'z-1 outline-2' : 'outline-1 outline-dashed')}
      style={{ ...move.style, ...box, outlineColor: isSelected ? PINK : `${PINK}66` }}
    >
      {isSelected && (
        <span
          {...resize}
          title="Resize"
          className="absolute -right-1.5 -bottom-1.5 size-3 cursor-nwse-resize rounded-full before:absolute before:-top-1 before:-right-3 before:-bottom-3 before:-left-1"
          style={{ ...resize.style, background: PINK }}
        />
      )}
    </div>
  )
}
