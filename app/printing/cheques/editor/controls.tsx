/*
 * Supplies the inputs of the layout editor: an arrow pad, a number box and a zoom slider. The
 * first two only report to their caller, while the slider writes the zoom to the desk itself.
 */
import { useState } from 'react'
import { IconButton } from '../../../ui/controls/IconButton'
import { back, down, forward, up } from '../../../ui/controls/icons'
import { Slider } from '../../../ui/controls/Slider'
import { NumberField } from '../../../ui/form/NumberField'
import { useDesk } from '../desk'

/**
 * Millimetres per press. The y axis runs down the leaf, so "Up" is negative.
 */
const ARROWS = [
  { name: 'Up', icon: up, dx: 0, dy: -0.5, place: 'col-start-2 row-start-1' },
  { name: 'Left', icon: back, dx: -0.5, dy: 0, place: 'col-start-1 row-start-2' },
  { name: 'Right', icon: forward, dx: 0.5, dy: 0, place: 'col-start-3 row-start-2' },
  { name: 'Down', icon: down, dx: 0, dy: 0.5, place: 'col-start-2 row-start-3' },
]

export function NudgePad({ onStep, isBig }: { onStep: (dx: number, dy: number) => void; isBig?: boolean }) {
  return (
    <div className="mx-auto grid shrink-0 grid-cols-[auto_auto_auto] place-items-center gap-1">
      {ARROWS.map(({ dx, dy, place, ...arrow }) => (
        <IconButton
          key={arrow.name}
          {...arrow}
          variant="quiet"
          size={isBig ? 'xl' : 'lg'}
          className={place}
          onClick={() => onStep(dx, dy)}
        />
      ))}
      <span className="col-start-2 row-start-2 text-muted text-xs">±0.5 mm</span>
    </div>
  )
}

interface MeasureProps {
  label: string
  value: number
  onChange: (value: number) => void
  negative?: boolean
  /**
   * Spread after the default kind, so "whole" replaces "quantity".
   */
  kind?: 'whole'
  /** Taken for an empty box, and for 0. */
  otherwise?: number
}

/** The layout always holds a number, while the box may be empty, or a lone minus, on the way to the next one. */
export function Measure({ value, onChange, otherwise = 0, ...field }: MeasureProps) {
  // The wrapper tells "nothing typed" (null) from "typed and now empty" (value null). Emptying a
  // box with the fallback 180 stores 180, and as null || 180 equals that, the box stays empty
  // until it loses focus. If the value changes elsewhere, the comparison fails and the new value
  // shows.
  const [typed, setTyped] = useState<{ value: number | null } | null>(null)
  return (
    <NumberField
      kind="quantity"
      {...field}
      value={typed && (typed.value || otherwise) === value ? typed.value : value}
      onChange={next => {
        setTyped({ value: next })
        onChange(next || otherwise)
      }}
      onBlur={() => setTyped(null)}
    />
  )
}

export function ZoomSlider({ label }: { label: string }) {
  const { desk, zoom } = useDesk()
  return (
    <Slider label={label} min={1} max={6} step={0.1} value={zoom} onChange={zoom => desk.set({ zoom })} />
  )
}
