/*
 * Gives the guide's sections one look for an icon, a title and a text, either as a ready list or
 * as parts for other tiles.
 */
import { Icon } from '../../../ui/controls/Icon'

export type Point = readonly [icon: string, title: string, text: string]

export const TILE = 'grid content-start gap-1 rounded-card border border-line p-3.5 text-left text-sm'

/**
 * Renders only inline elements, with no wrapper, so it fits inside a button as well as a list
 * item. The element around it brings the TILE grid that stacks them.
 */
export function PointText({ point: [icon, title, text] }: { point: Point }) {
  return (
    <>
      <strong className="flex items-center gap-2 font-semibold">
        <Icon of={icon} className="text-accent-ink" />
        {title}
      </strong>
      <span className="text-muted">{text}</span>
    </>
  )
}

export function Points({ title, points }: { title: string; points: readonly Point[] }) {
  return (
    <>
      <h3 className="text-md font-semibold">{title}</h3>
      <ul className="grid gap-3 sm:grid-cols-2">
        {points.map(point => (
          <li key={point[1]} className={TILE}>
            <PointText point={point} />
          </li>
        ))}
      </ul>
    </>
  )
}
