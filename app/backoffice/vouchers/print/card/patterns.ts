/*
 * Draws the decoration of each voucher background as SVG markup. `PATTERNS` holds a function for
 * each background id, which puts its drawing together from the small shape helpers above it. The
 * accent is `currentColor`, so those shapes take the `color` of the svg element that they are
 * placed in. Scattered pieces come from a seeded generator whose state starts afresh on each call,
 * so a background gives the same markup every time.
 */
import type { BackgroundId } from '../../../../../common/vouchers/backgrounds'

// All on an area of 800 × 360.

const ACCENT = 'currentColor'
const WHITE = '#fff'

const tenth = (value: number) => Math.round(value * 10) / 10
const times = (count: number, draw: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => draw(index)).join('')

const fill = (color: string, opacity: number) => `fill="${color}" fill-opacity="${opacity}"`
const line = (color: string, opacity: number, width: number) =>
  `fill="none" stroke="${color}" stroke-opacity="${opacity}" stroke-width="${width}"`

const circle = (x: number, y: number, radius: number, paint: string) =>
  `<circle cx="${tenth(x)}" cy="${tenth(y)}" r="${tenth(radius)}" ${paint}/>`
const path = (outline: string, paint: string) => `<path d="${outline}" ${paint}/>`
/**
 * The ellipse is drawn around the origin, turned and only then moved, so that it turns about its
 * own centre.
 */
const oval = (x: number, y: number, rx: number, ry: number, turn: number, paint: string) =>
  `<ellipse rx="${rx}" ry="${ry}" transform="translate(${x} ${y}) rotate(${turn})" ${paint}/>`
/**
 * The id is fixed, so a drawing can hold one tiled pattern: a second call within the same svg
 * would define `tile` twice.
 */
const tiles = (width: number, height: number, tile: string, transform = 'scale(1)') =>
  `<pattern id="tile" width="${width}" height="${height}" patternUnits="userSpaceOnUse" patternTransform="${transform}">${tile}</pattern>` +
  '<rect width="800" height="360" fill="url(#tile)"/>'

/** Park and Miller's generator, so that the pieces lie alike on every device. */
function scattered(
  count: number,
  seed: number,
  piece: (index: number, draw: () => number) => string,
): string {
  // The seed must lie between 1 and 2147483646, as 0 would give 0 for ever. The product stays far
  // below 2^53, so the remainder is exact.
  let state = seed
  const draw = () => {
    state = (state * 16807) % 2147483647
    return state / 2147483647
  }
  return times(count, index => piece(index, draw))
}

/**
 * Four arcs of 200 cover the width, and each `t` mirrors the one before, so crest and trough
 * alternate. The curve moves by half the swing: -50 starts with a crest 25 above `y`. The outline
 * then closes along the bottom edge.
 */
const wave = (y: number, swing: number, paint: string) =>
  path(`M0 ${y}q100 ${swing} 200 0t200 0 200 0 200 0V360H0z`, paint)

const flower = (x: number, y: number, scale: number, opacity: number) =>
  `<g transform="translate(${x} ${y}) scale(${scale})">` +
  times(
    12,
    i => `<ellipse cy="-70" rx="22" ry="62" transform="rotate(${i * 30})" ${fill(ACCENT, opacity)}/>`,
  ) +
  `${circle(0, 0, 26, fill(WHITE, 0.35))}</g>`

/**
 * Rays start at (790, -30), and the farthest corner of the area is about 881 away, so a length of
 * 1100 ends outside the picture. As y grows downwards, angles above 90 point down and to the left.
 */
function rayEnd(degrees: number): string {
  const angle = (degrees * Math.PI) / 180
  return `${tenth(790 + 1100 * Math.cos(angle))} ${tenth(-30 + 1100 * Math.sin(angle))}`
}

function confetti(index: number, draw: () => number): string {
  // Every piece draws from one shared sequence, and a rectangle takes a fourth number for its
  // turn. Adding, removing or reordering a draw therefore moves all the pieces after it.
  const [x, y, size] = [tenth(draw() * 800), tenth(draw() * 360), 4 + 8 * draw()]
  const paint = index % 3 === 0 ? fill(WHITE, 0.55) : fill(ACCENT, 0.28)
  if (index % 2) return circle(x, y, size / 2, paint)
  const place = `translate(${x} ${y}) rotate(${Math.round(draw() * 180)})`
  return `<rect width="${tenth(size)}" height="${tenth(size / 2.4)}" rx="1.5" transform="${place}" ${paint}/>`
}

function bokeh(index: number, draw: () => number): string {
  const radius = 18 + 62 * draw()
  return circle(draw() * 800, draw() * 360, radius, index % 2 ? fill(WHITE, 0.2) : fill(ACCENT, 0.11))
}

function sparkle(index: number, draw: () => number): string {
  const scale = tenth(0.5 + 1.5 * draw())
  const place = `transform="translate(${tenth(draw() * 800)} ${tenth(draw() * 360)}) scale(${scale})"`
  return path(
    'M0-14Q2-2 14 0Q2 2 0 14Q-2 2-14 0Q-2-2 0-14z',
    `${place} ${index % 2 ? fill(ACCENT, 0.26) : fill(WHITE, 0.6)}`,
  )
}

/** What lies on the gradient of each background. */
export const PATTERNS: Record<BackgroundId, () => string> = {
  pearl: () =>
    circle(740, 20, 170, fill(ACCENT, 0.16)) +
    circle(40, 380, 190, fill(ACCENT, 0.14)) +
    circle(680, 310, 72, fill(WHITE, 0.26)) +
    circle(130, 70, 38, fill(WHITE, 0.3)) +
    circle(400, 30, 22, fill(ACCENT, 0.16)),
  ivory: () =>
    path('M0 290 800 20v70L0 360z', fill(ACCENT, 0.15)) +
    path('M190 360 800 154v66L385 360z', fill(ACCENT, 0.13)) +
    path('M40 360 800 104v32L136 360z', fill(WHITE, 0.24)),
  blush: () =>
    path('M540 0h260v260z', fill(ACCENT, 0.2)) +
    path('M650 0h150v150z', fill(WHITE, 0.3)) +
    path('M0 190v170h170z', fill(ACCENT, 0.18)) +
    path('M0 270v90h90z', fill(WHITE, 0.26)),
  // Rounding to tenths makes the rings fade in pairs: the opacities come out as 0.3, 0.3, 0.2,
  // 0.2, 0.1, 0.1.
  peach: () =>
    times(6, i => circle(620, 180, 60 + 40 * i, line(ACCENT, tenth(0.3 - 0.04 * i), 10 - i))) +
    circle(120, 320, 60, line(WHITE, 0.4, 8)),
  butter: () =>
    tiles(36, 36, circle(18, 18, 3.6, fill(ACCENT, 0.3))) + circle(700, 60, 70, fill(WHITE, 0.22)),
  lemon: () =>
    wave(250, -50, fill(ACCENT, 0.15)) +
    wave(284, 44, fill(WHITE, 0.24)) +
    wave(314, -30, fill(ACCENT, 0.18)) +
    path('M470 0q60 64 160 48t170 52V0z', fill(ACCENT, 0.16)),
  mint: () => tiles(26, 26, path('M0 0h9v26H0z', fill(ACCENT, 0.14)), 'rotate(45)'),
  seafoam: () =>
    tiles(
      28,
      49,
      path('M14 0v8.2L0 16.3v16.4l14 8.1V49M14 8.2l14 8.1v16.4l-14 8.1', line(ACCENT, 0.22, 1.2)),
      'scale(1.8)',
    ),
  // The tile cuts its circles. The quarters in the top corners join those of the neighbouring
  // tiles into lower halves, and the third circle shows its upper half between them.
  aqua: () =>
    tiles(
      48,
      24,
      circle(0, 0, 22, line(ACCENT, 0.26, 2.4)) +
        circle(48, 0, 22, line(ACCENT, 0.26, 2.4)) +
        circle(24, 24, 22, line(ACCENT, 0.26, 2.4)),
    ),
  // The numbers are the count and the seed. A higher count adds pieces without moving the present
  // ones, while another seed moves them all.
  sky: () => scattered(46, 7, confetti),
  powder: () => scattered(18, 23, bokeh),
  periwinkle: () =>
    tiles(60, 40, path('M-30 4 0 16 30 4 60 16 90 4M-30 24 0 36 30 24 60 36 90 24', line(ACCENT, 0.2, 5))),
  lavender: () => flower(660, 170, 1.15, 0.1) + flower(70, 330, 0.7, 0.12) + flower(380, 20, 0.4, 0.12),
  lilac: () =>
    tiles(
      64,
      64,
      path('M0 0h64v7H0z', fill(ACCENT, 0.13)) +
        path('M0 0h7v64H0z', fill(ACCENT, 0.13)) +
        path('M32 0v64M0 32h64', line(WHITE, 0.35, 2)),
    ),
  orchid: () =>
    times(16, i =>
      path(
        `M790-30L${rayEnd(95 + 6.25 * i)} ${rayEnd(98.1 + 6.25 * i)}z`,
        i % 2 ? fill(WHITE, 0.2) : fill(ACCENT, 0.14),
      ),
    ) + circle(790, -30, 90, fill(WHITE, 0.3)),
  rose: () =>
    times(7, i => oval(600, 170, 70 + 42 * i, 46 + 28 * i, -14, line(ACCENT, tenth(0.3 - 0.03 * i), 3))) +
    times(4, i => oval(90, 330, 50 + 40 * i, 34 + 26 * i, 12, line(WHITE, 0.34, 3))),
  sand: () =>
    tiles(
      80,
      60,
      path('M40 0 80 30 40 60 0 30z', fill(ACCENT, 0.1)) +
        path('M40 0 80 30 40 60 0 30z', line(ACCENT, 0.2, 2)) +
        path('M40 20 53 30 40 40 27 30z', fill(WHITE, 0.26)),
    ),
  champagne: () =>
    tiles(
      60,
      52,
      path('M0 0h60L30 52z', fill(ACCENT, 0.11)) +
        path('M-30 52 0 0 30 52zM30 52 60 0 90 52z', fill(WHITE, 0.16)),
    ),
  cloud: () =>
    path('M-20 290C200 150 480 380 820 130', line(ACCENT, 0.2, 30)) +
    path('M-20 250C220 100 470 330 820 80', line(WHITE, 0.3, 12)) +
    path('M-20 335C190 215 500 410 820 190', line(ACCENT, 0.14, 10)),
  cotton: () => scattered(16, 41, sparkle),
}
