/*
 * Holds small pictures as SVG paths in a box of 24 by 24 and draws one by its name. The helpers
 * build path strings for circles, bands and rings of petals, and the table stacks them with fixed
 * colours. `Drawing` turns a table entry into an `svg`, whose size and place come from the
 * caller's class and style.
 */
import type { CSSProperties } from 'react'

/**
 * Painted in list order, so a later layer covers an earlier one.
 */
type Layer = [path: string, fill: string]

/**
 * Two half circles, since a single arc that ends where it starts draws nothing. `disc(12, 12, 6)`
 * starts at 6,12, goes 12 to the right and comes back.
 */
const disc = (x: number, y: number, r: number) =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`
/**
 * A half ring 2 units thick around 12,18. `arch(12)` runs from 0 to 24 outside and from 22 back to
 * 2 inside, just where `arch(10)` begins, so radii in steps of 2 touch without a gap.
 */
const arch = (r: number) =>
  `M${12 - r} 18a${r} ${r} 0 0 1 ${2 * r} 0h-2a${r - 2} ${r - 2} 0 0 0 ${4 - 2 * r} 0z`

/**
 * Sets the discs evenly on a circle, the first at the top. Its radius is 11 less the petal's, so
 * every flower reaches 11 from the middle and stays in the box: size 4.5 gives 6.5.
 */
function petals(count: number, size: number): string {
  const around = (place: number) => (place / count) * 2 * Math.PI
  return Array.from({ length: count }, (_, place) =>
    disc(12 + Math.sin(around(place)) * (11 - size), 12 - Math.cos(around(place)) * (11 - size), size),
  ).join('')
}

const [RED, PINK, GOLD, GREEN, BLUE, VIOLET, WHITE] = [
  '#f43f5e',
  '#f9a8d4',
  '#fcd34d',
  '#4ade80',
  '#60a5fa',
  '#a78bfa',
  '#f5f5f5',
] as const
const HEART = 'M12 21C5 15.5 2 12 2 8.3A5.2 5.2 0 0 1 12 6.5a5.2 5.2 0 0 1 10 1.8C22 12 19 15.5 12 21z'
/**
 * The string comes first, so that the balloon covers its upper end.
 */
const balloon = (fill: string): Layer[] => [
  ['M11.7 17h.6v7h-.6z', WHITE],
  ['M12 1c4 0 7 3 7 7s-3.5 8-6 9l1 1.5h-4l1-1.5c-2.5-1-6-5-6-9s3-7 7-7z', fill],
]

/** Pictures of our own, since many displays have no font with emoji. */
const SHAPES = {
  heart: [[HEART, RED]],
  pinkHeart: [[HEART, PINK]],
  blossom: [
    [petals(5, 4.5), PINK],
    [disc(12, 12, 3.5), GOLD],
  ],
  daisy: [
    [petals(9, 3), GOLD],
    [disc(12, 12, 6), '#b45309'],
  ],
  rose: [
    ['M11.3 12h1.4v6c1-2 3-3 6-3-1 3-3 4.5-6 4.5V24h-1.4z', GREEN],
    ['M6 3l3 1.5L12 1l3 3.5L18 3v5a6 6 0 0 1-12 0z', RED],
    ['M6 3c6 2 9 6 9 10.2A6 6 0 0 1 6 8z', '#be123c'],
  ],
  lotus: [
    ['M12 20C5 21 1 17 0 12c5-1 10 2 12 8 2-6 7-9 12-8-1 5-5 9-12 8z', '#ec4899'],
    ['M12 20C6 18 3 12 4 6c4 1 7 5 8 9 1-4 4-8 8-9 1 6-2 12-8 14z', PINK],
    ['M12 2c5 6 5 13 0 18-5-5-5-12 0-18z', '#fce7f3'],
  ],
  drop: [['M12 3c4 6 6 8 6 12a6 6 0 0 1-12 0c0-4 2-6 6-12z', BLUE]],
  butterfly: [
    ['M12 12C8 2 0 2 1 8c.5 4 5 5 11 4 6 1 10.5 0 11-4 1-6-7-6-11 4z', BLUE],
    ['M12 12c-9 0-10 8-6 9 3 .5 5-4 6-9 1 5 3 9.5 6 9 4-1 3-9-6-9z', VIOLET],
    ['M11.3 7h1.4v11h-1.4z', WHITE],
  ],
  balloon: balloon(RED),
  blueBalloon: balloon(BLUE),
  goldBalloon: balloon(GOLD),
  sparkle: [['M12 1c1 7 4 10 11 11-7 1-10 4-11 11-1-7-4-10-11-11 7-1 10-4 11-11z', '#fbbf24']],
  star: [['M12 1l3.2 7.3 7.8.7-5.9 5.3 1.7 7.7-6.8-4-6.8 4 1.7-7.7L1 9l7.8-.7z', GOLD]],
  rainbow: [
    [arch(12), RED],
    [arch(10), GOLD],
    [arch(8), GREEN],
    [arch(6), BLUE],
  ],
  lantern: [
    ['M8 1h8v19h-3v4h-2v-4H8z', GOLD],
    ['M8 3h8c7 3 7 12 0 15H8C1 15 1 6 8 3z', RED],
    ['M12 3c3 4 3 11 0 15-3-4-3-11 0-15z', '#fb923c'],
  ],
  moon: [['M14 2a10 10 0 1 0 8 13A9 9 0 0 1 14 2z', GOLD]],
  gift: [
    ['M2 8h20v5h-2v10H4V13H2z', VIOLET],
    ['M10.5 8h3v15h-3zM12 8C3 8 6-2 12 8c6-10 9 0 0 0z', GOLD],
  ],
  bow: [
    ['M12 11L2 5v12l8-4-3 9h3l2-7 2 7h3l-3-9 8 4V5z', PINK],
    [disc(12, 11, 2.5), RED],
  ],
  paper: [['M8 3h8v18H8z', 'currentColor']],
  dot: [[disc(12, 12, 12), WHITE]],
  rocket: [
    ['M9.5 17h5L12 24z', GOLD],
    ['M12 9l8 10H4z', RED],
    ['M12 0c5 5 5 11 3.5 17h-7C7 11 7 5 12 0z', WHITE],
    [disc(12, 8, 2), BLUE],
  ],
} satisfies Record<string, Layer[]>

export type Shape = keyof typeof SHAPES

export function Drawing({ shape, ...look }: { shape: Shape; className?: string; style?: CSSProperties }) {
  // The path is the key, so no two layers of one shape may share a path.
  return (
    <svg viewBox="0 0 24 24" aria-hidden="true" {...look}>
      {SHAPES[shape].map(([path, fill]) => (
        <path key={path} d={path} fill={fill} />
      ))}
    </svg>
  )
}
