/*
 * Holds the controls for where an element stands and how it is turned. `PositionSection` edits
 * place, size and angle, and passes size and angle through the geometry helpers so that the
 * related fields change together. `PlacementSection` is the counterpart for the child of a text
 * box, whose place comes from the box: it offers a share of the space, or just a hint in an inline
 * box, and the angle.
 */
import { Select } from '../../../../ui/controls/Select'
import { getRotationDegrees } from '../../engine/layout/rotation'
import { within } from '../../engine/layout/units'
import { Figure, fieldsOf, Group, Hint } from '../fields'
import { getRoom, turnedTo, withSize } from '../model/geometry'
import type { Inspected } from './inspected'

/**
 * The letter is the value stored in `rotation`; `degrees` is what the select hands to `turnedTo`
 * after looking the letter up.
 */
const QUARTERS = [
  { value: 'N', label: '0°', degrees: 0 },
  { value: 'R', label: '90°', degrees: 90 },
  { value: 'I', label: '180°', degrees: 180 },
  { value: 'B', label: '270°', degrees: 270 },
]

/**
 * An emptied field counts as 0. The bounds are whole degrees from 0 to 359, so a full turn of 360
 * lies outside them.
 */
const angleOf = (typed: number | null) => within(0, typed ?? 0, 359)

export function PositionSection({ element, template, change }: Inspected) {
  // Width and height do not go to `change` directly. `withSize` may return a new x and y as well,
  // since a turned element would otherwise shift on the label when its length changes.
  const sized = fieldsOf(element, size => change(withSize(element, size)))
  // The room is the largest width and height offered at the present place. For a turned element
  // these follow its own sides and not those of the cell.
  const room = getRoom(element, template)
  // The editor brings a place that is too far out back into the cell. That of a turned element may be below 0.
  return (
    <Group title="Position and size (mm)">
      <Figure label="X" negative value={element.x} onChange={x => change({ x: x ?? 0 })} />
      <Figure label="Y" negative value={element.y} onChange={y => change({ y: y ?? 0 })} />
      {sized.number('Width', 'width', { min: 1, max: room.width })}
      {sized.number('Height', 'height', { min: 1, max: room.height })}
      <Figure
        label="Rotation (°)"
        whole
        value={getRotationDegrees(element)}
        onChange={typed => change(turnedTo(angleOf(typed)))}
      />
      <Select
        label="Rotation (°) by quarter turns"
        hideLabel
        className="self-end"
        options={QUARTERS}
        value={element.rotation ?? 'N'}
        onChange={letter => change(turnedTo(QUARTERS.find(({ value }) => value === letter)?.degrees ?? 0))}
      />
      <Hint>Drag the ↻ handle on the canvas to rotate freely. Box and print follow the same angle.</Hint>
    </Group>
  )
}

/**
 * The angle is written to `rotation_deg` alone, and no x or y is set: a child has no place of its
 * own to correct.
 */
export function PlacementSection({ element, change, inBox }: Inspected) {
  // Absent when the box gives the child no room; the hint with the available space is then left
  // out.
  const size = inBox?.size
  return (
    <Group title="Automatic placement">
      {size && <Hint>{`Available box space ${size.width.toFixed(2)} × ${size.height.toFixed(2)} mm`}</Hint>}
      {inBox?.isInline ? (
        <Hint>Text follows the content line. All fields shrink together when the line needs to fit.</Hint>
      ) : (
        fieldsOf(element, change).number('Share of box space', 'layout_weight', {
          absent: 1,
          empty: 1,
          min: 0.1,
          max: 100,
        })
      )}
      <Figure
        label="Rotation (°)"
        whole
        value={getRotationDegrees(element)}
        onChange={typed => change({ rotation_deg: angleOf(typed) })}
      />
    </Group>
  )
}
