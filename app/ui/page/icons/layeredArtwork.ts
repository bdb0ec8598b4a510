/*
 * Holds page icons as stacks of SVG path data and hands out the stack for a given name together
 * with the size of its coordinate square. A layer pairs a tone with a path, so the shapes are
 * fixed here while the colours are decided elsewhere. Two small helpers write the path text for
 * circles and rounded rectangles, and irregular shapes are written out by hand. The drawings sit
 * in two tables with different coordinate scales, and the lookup tries the larger scale first. The
 * tables are built once, when the module loads, and every caller shares them.
 */
import type { PageIconName } from './glyphs'

/**
 * The part a layer plays in the picture, not a colour. Both line tones carry paths such as 'M20
 * 38.2h8', which encloses no area: filling it would show nothing, so these tones need a stroke.
 * The tone 'tape' occurs in one drawing only, `products`. A tone added here also needs its colour
 * in the style sheet, since nothing in this module supplies one.
 */
export type Tone = 'main' | 'second' | 'soft' | 'detail' | 'line' | 'light-line' | 'tape'
/**
 * One path may hold several separate shapes, as in 'M19 10.5h10M19 15h6', where the second `M`
 * lifts the pen. They then share a tone and count as one layer.
 */
type Layer = [tone: Tone, path: string]

/**
 * Path data for a full circle around (x, y). It starts at the leftmost point and goes round in two
 * half circles, because SVG leaves out an arc that ends where it began. `disc(24, 24, 13)` gives
 * 'M11 24', an arc of 26 to the right and one of 26 back. Both arcs have the same sweep flag, so
 * the first runs through the bottom and the second returns over the top; with different flags they
 * would retrace one half.
 */
const disc = (x: number, y: number, radius: number) =>
  `M${x - radius} ${y}a${radius} ${radius} 0 1 0 ${2 * radius} 0a${radius} ${radius} 0 1 0 ${-2 * radius} 0z`

/**
 * Path data for a rectangle whose top left corner, before rounding, is (x, y). The pen goes
 * clockwise from the end of the top left curve. `corner` may be at most half the shorter side,
 * otherwise a straight edge gets a negative length and runs backwards. Like `disc`, the result
 * begins with an absolute `M` and ends with `z`, so several can be joined into one path, as
 * `business_branch` does with its windows.
 */
function plate(x: number, y: number, width: number, height: number, corner = 0): string {
  // A quarter circle to a point relative to the pen. The last flag, 1, turns it clockwise like the
  // outline, which makes the corners bulge outwards; 0 would cut them inwards. With a `corner` of
  // 0 the arc ends where it starts and SVG skips it, leaving a sharp corner.
  const arc = (dx: number, dy: number) => `a${corner} ${corner} 0 0 1 ${dx} ${dy}`
  // What remains of the top and bottom edges between the curves: a width of 22 with corners of 3.5
  // leaves 15.
  const across = width - 2 * corner
  // This may be exactly 0: the bars of `menu` are 3.6 high with corners of 1.8, so the curves meet
  // and the ends are round.
  const down = height - 2 * corner
  // For `plate(13, 4, 22, 20, 3.5)` the pen starts at (16.5, 4), goes 15 right, curves to (35,
  // 7.5), goes 13 down and returns the same way along the other two sides. Each step is relative,
  // so the signs of the four arcs must follow this order or the outline does not close on its
  // start.
  return `M${x + corner} ${y}h${across}${arc(corner, corner)}v${down}${arc(-corner, corner)}h${-across}${arc(-corner, -corner)}v${-down}${arc(corner, -corner)}z`
}

/**
 * The body for `offline_db` and `clearOffline`, in coordinates of the 24 square. Its upper edge is
 * a straight line at 5.7, which the lid has to cover, so the lid comes after it in both drawings.
 */
const CYLINDER = 'M3.5 5.7v12.8c0 1.8 3.8 3.2 8.5 3.2s8.5-1.4 8.5-3.2V5.7z'
/**
 * An ellipse around (12, 5.7), 17 wide and 6.8 high. Its widest points, 3.5 and 20.5, meet the
 * sides of the body at the height where those begin; move one shape and the other must follow.
 */
const CYLINDER_TOP = 'M12 2.3c4.7 0 8.5 1.5 8.5 3.4S16.7 9.1 12 9.1 3.5 7.6 3.5 5.7 7.3 2.3 12 2.3z'

/** One picture in layers. The style sheet gives each tone its colour, so that seven styles share the drawing. */
const LARGE: Partial<Record<PageIconName, Layer[]>> = {
  pos: [
    ['soft', plate(13, 4, 22, 20, 3.5)],
    ['line', 'M19 10.5h10M19 15h6'],
    ['main', plate(6, 19, 36, 16, 5)],
    ['second', plate(4, 33, 40, 10.5, 4)],
    ['detail', plate(11.5, 23, 13, 7, 2)],
    ['detail', disc(30.5, 26.5, 2)],
    ['detail', disc(36.5, 26.5, 2)],
    ['light-line', 'M20 38.2h8'],
  ],
  products: [
    ['soft', 'M42 16.2 25.4 25.4v18.2l14.8-8.2a3.6 3.6 0 0 0 1.8-3.1z'],
    ['main', 'M6 16.2l16.6 9.2v18.2L7.8 35.4A3.6 3.6 0 0 1 6 32.3z'],
    ['second', 'M22.3 4.6a3.6 3.6 0 0 1 3.4 0l14.8 8-16.5 9.2-16.5-9.2z'],
    ['tape', 'M16.4 7.8l16.8 9.1-4.6 2.6L11.7 10.3z'],
    ['light-line', 'M10.5 30.5l5 2.8'],
  ],
  customers: [
    ['soft', disc(33.5, 16.5, 6.5)],
    ['soft', 'M31 26.5c8-.8 13 4.2 13 11.3a2.7 2.7 0 0 1-2.7 2.7H30z'],
    ['main', 'M4 38.8C4 31.2 9.7 26 18 26s14 5.2 14 12.8a2.7 2.7 0 0 1-2.7 2.7H6.7A2.7 2.7 0 0 1 4 38.8z'],
    ['second', disc(18, 14.5, 8.5)],
    ['detail', 'M18 38.2l-3.9-3.7a2.5 2.5 0 0 1 3.9-3 2.5 2.5 0 0 1 3.9 3z'],
  ],
  reports: [
    ['soft', plate(4, 5, 40, 38, 8)],
    ['second', plate(11, 24, 7, 13, 2.5)],
    ['main', plate(20.5, 12, 7, 25, 2.5)],
    ['second', plate(30, 18, 7, 19, 2.5)],
  ],
  accounts: [
    ['soft', plate(12, 8, 32, 36, 5)],
    ['main', plate(6, 4, 34, 36, 5.5)],
    ['second', 'M11.5 4H15v36h-3.5A5.5 5.5 0 0 1 6 34.5v-25A5.5 5.5 0 0 1 11.5 4z'],
    ['light-line', 'M21.5 14h12M21.5 21h12M21.5 28h6'],
  ],
  chequePrintingV2: [
    ['soft', plate(10, 7, 34, 24, 5)],
    ['main', plate(4, 13, 38, 26, 5)],
    ['second', 'M9 13h28a5 5 0 0 1 5 5v3.5H4V18a5 5 0 0 1 5-5z'],
    ['light-line', 'M10 28h11M10 33.5h6M26 33.5c1.8-6.5 4.2-6.5 4-1.2s2.8 1.5 5.8-1.8'],
  ],
  addressPrinting: [
    ['soft', plate(4, 23, 40, 21, 5)],
    ['line', 'M9.5 38.5h7M31.5 38.5h7'],
    ['main', 'M24 3.5a13 13 0 0 1 13 13C37 26 24 38.5 24 38.5S11 26 11 16.5a13 13 0 0 1 13-13z'],
    ['second', disc(24, 16.5, 7.5)],
    ['detail', disc(24, 16.5, 3.6)],
  ],
  settings: [
    [
      'soft',
      'M20.5 3.5h7l1.2 5.2 3.5 1.5 4.6-2.9 4.9 4.9-2.9 4.6 1.5 3.5 5.2 1.2v7l-5.2 1.2-1.5 3.5 2.9 4.6-4.9 4.9-4.6-2.9-3.5 1.5-1.2 5.2h-7l-1.2-5.2-3.5-1.5-4.6 2.9-4.9-4.9 2.9-4.6-1.5-3.5-5.2-1.2v-7l5.2-1.2 1.5-3.5-2.9-4.6 4.9-4.9 4.6 2.9 3.5-1.5z',
    ],
    ['main', disc(24, 24, 13)],
    ['second', disc(24, 24, 8)],
    ['detail', disc(24, 24, 4)],
  ],
}

/**
 * Drawings in a square of 24, with half the coordinate range of the table above. An entry cannot
 * simply move between the tables: its numbers would have to be doubled or halved, or it would
 * appear at the wrong size. No name stands in both. Because the type is `Partial`, the compiler
 * does not report a page without a drawing.
 */
const SMALL: Partial<Record<PageIconName, Layer[]>> = {
  dashboard: [
    ['soft', plate(16, 3.5, 3.2, 6, 0.9)],
    ['second', 'M4.5 10.5h15v8.7a2.3 2.3 0 0 1-2.3 2.3H6.8a2.3 2.3 0 0 1-2.3-2.3z'],
    ['main', 'M10.8 2.9a1.9 1.9 0 0 1 2.4 0l8.6 7.3c.9.700.4 2.2-.8 2.2H3c-1.2 0-1.7-1.5-.8-2.2z'],
    ['detail', plate(9.8, 15, 4.4, 6.5, 1)],
  ],
  removedStock: [
    ['main', 'M3.5 8.5h17v10.7a2.3 2.3 0 0 1-2.3 2.3H5.8a2.3 2.3 0 0 1-2.3-2.3z'],
    ['second', plate(2, 3.5, 20, 6, 2)],
    ['light-line', 'M8.8 15.3h6.4'],
  ],
  suppliers: [
    ['second', 'M14 8h3.7a2 2 0 0 1 1.7 1l2.5 3.9c.2.300.3.700.3 1v2.6a1.5 1.5 0 0 1-1.5 1.5H14z'],
    ['main', plate(1.8, 4.5, 13, 13.5, 2.2)],
    ['soft', disc(6.8, 18, 3)],
    ['soft', disc(17.2, 18, 3)],
    ['detail', disc(6.8, 18, 1.2)],
    ['detail', disc(17.2, 18, 1.2)],
    ['light-line', 'M5 8.5h5.5'],
  ],
  cashRegistry: [
    ['second', plate(5, 3, 14, 12, 1.8)],
    ['detail', disc(12, 7.8, 2)],
    ['main', plate(2.5, 12, 19, 9.5, 2.3)],
    ['light-line', 'M9.5 16.7h5'],
  ],
  expenses: [
    ['second', 'M4.5 8.5 15.2 2.8a1.8 1.8 0 0 1 2.5.900l1.8 4.8z'],
    ['main', plate(2.5, 6.8, 19, 14.5, 3)],
    ['soft', 'M16.3 11.3h5.2v5.6h-5.2a2.8 2.8 0 0 1 0-5.6z'],
    ['detail', disc(16.8, 14.1, 1.1)],
  ],
  bills: [
    [
      'main',
      'M4.5 3.7A1.7 1.7 0 0 1 6.2 2h11.6a1.7 1.7 0 0 1 1.7 1.7V22L17 20.3 14.5 22 12 20.3 9.5 22 7 20.3 4.5 22z',
    ],
    ['second', plate(7.5, 5, 9, 3.8, 1)],
    ['light-line', 'M8.3 12.3h7.4M8.3 15.8h4.2'],
  ],
  giftVouchers: [
    ['line', 'M12 7C8.5 7.2 6.3 5.8 6.8 4s4-2 5.2 3c1.2-5 4.7-4.8 5.2-3S15.5 7.2 12 7z'],
    ['main', 'M4 11h16v8.5a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2z'],
    ['second', plate(2.5, 7, 19, 5.2, 1.6)],
    ['detail', plate(10.8, 7, 2.4, 14.5)],
  ],
  barcodePrintingV3: [
    ['main', plate(2.5, 3.5, 19, 17, 3)],
    ['light-line', 'M6.4 7.6v8.8M9.4 7.6v8.8M12 7.6v8.8M15 7.6v8.8M17.6 7.6v8.8'],
    ['second', plate(1, 11, 22, 2, 1)],
  ],
  shopfront: [
    ['second', 'M4 10h16v9.5a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2z'],
    ['soft', plate(6.3, 13.5, 4.7, 4.5, 0.8)],
    ['detail', plate(13, 13.5, 4.3, 8, 0.8)],
    [
      'main',
      'M5.3 2.5h13.4c.7 0 1.3.400 1.5 1l1.9 5.2a2.7 2.7 0 0 1-5.1 1.7 2.7 2.7 0 0 1-5 0 2.7 2.7 0 0 1-5 0A2.7 2.7 0 0 1 1.9 8.7l1.9-5.2c.2-.6.800-1 1.5-1z',
    ],
  ],
  metaShop: [
    ['line', 'M8.2 9V6.3a3.8 3.8 0 0 1 7.6 0V9'],
    [
      'main',
      'M5.9 7.8h12.2a1.5 1.5 0 0 1 1.5 1.3l1.1 10a2.2 2.2 0 0 1-2.2 2.4h-13a2.2 2.2 0 0 1-2.2-2.4l1.1-10a1.5 1.5 0 0 1 1.5-1.3z',
    ],
    ['detail', 'M12 18.7l-3.7-3.5a2.3 2.3 0 0 1 3.7-2.7 2.3 2.3 0 0 1 3.7 2.7z'],
  ],
  metaLab: [
    ['soft', 'M9 3h6v5.7l5.5 9.3a2.3 2.3 0 0 1-2 3.5h-13a2.3 2.3 0 0 1-2-3.5L9 8.7z'],
    ['main', 'M6.7 13.5h10.6l2.6 4.6a2.3 2.3 0 0 1-2 3.4H6.1a2.3 2.3 0 0 1-2-3.4z'],
    ['second', plate(7.5, 1.8, 9, 3, 1.5)],
    ['detail', disc(10, 17.8, 1.2)],
    ['detail', disc(14, 16.3, 0.9)],
  ],
  scanId: [
    [
      'line',
      'M2.3 6.5v-2A2.2 2.2 0 0 1 4.5 2.3h2M17.5 2.3h2a2.2 2.2 0 0 1 2.2 2.2v2M21.7 17.5v2a2.2 2.2 0 0 1-2.2 2.2h-2M6.5 21.7h-2a2.2 2.2 0 0 1-2.2-2.2v-2',
    ],
    ['main', plate(5, 5.5, 14, 13, 2.5)],
    ['second', disc(12, 9.9, 2.3)],
    ['second', 'M7.8 16.5c.3-2 2-3.2 4.2-3.2s3.9 1.2 4.2 3.2z'],
  ],
  timecards: [
    ['main', disc(12, 12, 9.8)],
    ['second', disc(12, 12, 6.8)],
    ['light-line', 'M12 8v4.2l2.7 1.7'],
  ],
  employees: [
    ['main', 'M3.3 20c0-4.7 3.5-7.5 8.7-7.5s8.7 2.8 8.7 7.5a1.5 1.5 0 0 1-1.5 1.5H4.8A1.5 1.5 0 0 1 3.3 20z'],
    ['second', disc(12, 6.8, 4.6)],
    ['detail', 'M10.8 12.6h2.4l-.5 2 1.1 3.5L12 20l-1.8-1.9 1.1-3.5z'],
  ],
  help: [
    ['soft', disc(16.3, 14.5, 6.5)],
    [
      'main',
      'M10.8 2.3c5 0 8.7 3.5 8.7 8.1s-3.7 8.1-8.7 8.1c-.9 0-1.8-.1-2.6-.3L4.3 20.5v-4C2.9 15 2.1 12.9 2.1 10.4c0-4.6 3.7-8.1 8.7-8.1z',
    ],
    ['light-line', 'M8.6 8.3a2.3 2.3 0 1 1 3.5 2.1c-.8.500-1.2.900-1.2 1.8'],
    ['detail', disc(10.9, 14.8, 1)],
  ],
  business_branch: [
    ['second', plate(11, 8.5, 10.5, 13, 2)],
    ['main', plate(2.5, 2.5, 11.5, 19, 2)],
    ['detail', `${plate(5.2, 5.8, 2.2, 2.2, 0.5)}${plate(9.1, 5.8, 2.2, 2.2, 0.5)}`],
    ['detail', `${plate(5.2, 10.2, 2.2, 2.2, 0.5)}${plate(9.1, 10.2, 2.2, 2.2, 0.5)}`],
    ['detail', plate(6.7, 15.8, 3.1, 5.7, 0.6)],
    ['light-line', 'M17 12.7h1.5M17 16.5h1.5'],
  ],
  staff: [
    ['main', 'M2 19.5c0-4.3 3-7 7.5-7s7.5 2.7 7.5 7a1.5 1.5 0 0 1-1.5 1.5h-12A1.5 1.5 0 0 1 2 19.5z'],
    ['main', disc(9.5, 7, 4.4)],
    ['second', 'M17 10.8l4.7 1.7v3.7c0 2.9-1.9 4.9-4.7 6-2.8-1.1-4.7-3.1-4.7-6v-3.7z'],
    ['light-line', 'M15 16.4l1.5 1.5 2.6-3'],
  ],
  error_inbox: [
    ['soft', plate(9.5, 16, 5, 4)],
    ['second', plate(6.5, 19.3, 11, 2.4, 1.2)],
    ['main', plate(2, 3, 20, 14, 2.6)],
    ['light-line', 'M6.5 7.5l2.8 2.5-2.8 2.5M12.3 12.8h4.7'],
  ],
  profile: [
    ['main', disc(12, 12, 9.8)],
    ['second', 'M5.3 18.9c.9-3 3.5-4.7 6.7-4.7s5.8 1.7 6.7 4.7A9.7 9.7 0 0 1 12 21.7a9.7 9.7 0 0 1-6.7-2.8z'],
    ['detail', disc(12, 9.3, 3.4)],
  ],
  customerDisplay: [
    ['soft', plate(10, 15, 4, 5)],
    ['second', plate(6.5, 19.3, 11, 2.4, 1.2)],
    ['main', plate(2, 3, 20, 14, 2.6)],
    ['detail', `${disc(9, 8.2, 1)}${disc(15, 8.2, 1)}`],
    ['light-line', 'M8.5 11.3c1.5 2.2 5.5 2.2 7 0'],
  ],
  printerSettings: [
    ['soft', plate(6.3, 2.3, 11.4, 8, 1.5)],
    ['main', plate(2.2, 7.3, 19.6, 10.5, 2.6)],
    ['second', plate(6.3, 13.3, 11.4, 8.4, 1.5)],
    ['light-line', 'M9.2 16.3h5.6M9.2 18.8h3.3'],
    ['detail', disc(18.2, 10.4, 1)],
  ],
  offline_db: [
    ['main', CYLINDER],
    ['second', CYLINDER_TOP],
    ['light-line', 'M6 13.3c1.5.700 3.6 1.1 6 1.1s4.5-.4 6-1.1M6 17.6c1.5.700 3.6 1.1 6 1.1s4.5-.4 6-1.1'],
  ],
  refresh: [
    ['main', disc(12, 12, 9.8)],
    ['light-line', 'M16.6 10A5 5 0 0 0 7.3 10M7.4 14a5 5 0 0 0 9.3 0'],
    ['detail', 'M18.2 6.2v4.9h-4.9z'],
    ['detail', 'M5.8 17.8v-4.9h4.9z'],
  ],
  about: [
    ['main', plate(2.3, 2.3, 19.4, 19.4, 6)],
    ['second', disc(12, 7.5, 1.6)],
    ['light-line', 'M10.3 11.5H12v5.5M10 17h4'],
  ],
  logout: [
    ['soft', plate(3, 2.3, 11.5, 19.4, 2.6)],
    [
      'main',
      'M15.6 7.5c0-1 1.2-1.5 1.9-.8l4.3 4.4c.5.500.5 1.3 0 1.8l-4.3 4.4c-.7.700-1.9.200-1.9-.8v-2.4H9.5a1.2 1.2 0 0 1-1.2-1.2v-1.8a1.2 1.2 0 0 1 1.2-1.2h6.1z',
    ],
  ],
  appearance: [
    [
      'main',
      'M12 2.2c5.6 0 9.8 3.6 9.8 8.2 0 3.3-2.4 5.2-5.2 5.2h-2c-1.5 0-2.1 1.1-1.4 2.4.9 1.7-.1 3.8-2.1 3.8C6 21.8 2.2 17.5 2.2 12.1S6.4 2.2 12 2.2z',
    ],
    ['detail', disc(7.3, 12.2, 1.6)],
    ['second', disc(9.6, 7.5, 1.6)],
    ['detail', disc(14.6, 7, 1.6)],
    ['soft', disc(17.6, 11, 1.5)],
  ],
  sun: [
    [
      'line',
      'M12 1.8v2.2M12 20v2.2M1.8 12H4M20 12h2.2M4.8 4.8l1.5 1.5M17.7 17.7l1.5 1.5M4.8 19.2l1.5-1.5M17.7 6.3l1.5-1.5',
    ],
    ['main', disc(12, 12, 5.5)],
    ['second', disc(12, 12, 3)],
  ],
  moon: [
    ['main', 'M21.3 14.7A9.9 9.9 0 1 1 9.3 2.7a8 8 0 0 0 12 12z'],
    ['second', 'M17.7 2.5l1.1 2.7 2.7 1.1-2.7 1.1-1.1 2.7-1.1-2.7-2.7-1.1 2.7-1.1z'],
  ],
  menu: [
    ['main', plate(2.5, 4.3, 19, 3.6, 1.8)],
    ['second', plate(2.5, 10.2, 13.5, 3.6, 1.8)],
    ['main', plate(2.5, 16.1, 19, 3.6, 1.8)],
  ],
  clearCache: [
    [
      'main',
      'M4.5 4.5A2.3 2.3 0 0 1 6.8 2.2h6.7L19.5 8v11.5a2.3 2.3 0 0 1-2.3 2.3H6.8a2.3 2.3 0 0 1-2.3-2.3z',
    ],
    ['second', 'M13.5 2.2l6 5.8H15a1.5 1.5 0 0 1-1.5-1.5z'],
    ['light-line', 'M9.7 12.3l4.6 4.6M14.3 12.3l-4.6 4.6'],
  ],
  clearOffline: [
    ['main', CYLINDER],
    ['second', CYLINDER_TOP],
    ['light-line', 'M9.8 12.8l4.4 4.4M14.2 12.8l-4.4 4.4'],
  ],
  clearAuth: [
    ['line', 'M7.3 11V7.3a4.7 4.7 0 0 1 9.4 0V11'],
    ['main', plate(3.5, 9.8, 17, 11.9, 3)],
    ['second', disc(12, 15.7, 4.2)],
    ['light-line', 'M10.4 14.1l3.2 3.2M13.6 14.1l-3.2 3.2'],
  ],
  clearAll: [
    ['line', 'M8.8 5c0-1.7.900-2.5 2.2-2.5h2c1.3 0 2.2.800 2.2 2.5'],
    ['main', 'M4.8 7.5h14.4l-1.1 12.2a2.3 2.3 0 0 1-2.3 2.1H8.2a2.3 2.3 0 0 1-2.3-2.1z'],
    ['second', plate(2.8, 4.8, 18.4, 3.6, 1.6)],
    ['light-line', 'M10 11.8v6M14 11.8v6'],
  ],
  productImport: [
    [
      'main',
      'M4.5 12.5h3.8l1.5 2.7h4.4l1.5-2.7h3.8a2 2 0 0 1 2 2v5a2.3 2.3 0 0 1-2.3 2.3H4.8a2.3 2.3 0 0 1-2.3-2.3v-5a2 2 0 0 1 2-2z',
    ],
    [
      'second',
      'M10.2 3.2a1 1 0 0 1 1-1h1.6a1 1 0 0 1 1 1v4h2.1c.9 0 1.3 1 .7 1.7l-3.9 4a1 1 0 0 1-1.4 0l-3.9-4C6.8 8.2 7.2 7.2 8.1 7.2h2.1z',
    ],
  ],
  onlinePresence: [
    [
      'main',
      'M2.3 19.8c0-4.6 3.3-7.3 8.2-7.3s8.2 2.7 8.2 7.3a1.7 1.7 0 0 1-1.7 1.7H4a1.7 1.7 0 0 1-1.7-1.7z',
    ],
    ['main', disc(10.5, 7, 4.6)],
    ['second', disc(18.3, 5.3, 3.4)],
  ],
}

/**
 * Path numbers mean nothing without the square they were drawn in, so both travel together;
 * whoever draws the layers must scale by `box`.
 */
interface Artwork {
  /** Side of the square in which it is drawn. */
  box: 24 | 48
  /**
   * Listed from back to front. In `settings` the discs of radius 13, 8 and 4 follow one another,
   * and in the reverse order the largest would hide the others. This is the table's own array, so
   * changing it would change the icon for every later caller.
   */
  layers: Layer[]
}

/**
 * Finds the drawing by name and derives the square from the table that held it, so an entry need
 * not state its own size. A name in neither table gets an empty list of layers instead of an
 * exception, and its icon is then blank.
 */
export function layeredArtwork(name: PageIconName): Artwork {
  const large = LARGE[name]
  // `pos` gives a box of 48 with eight layers, `menu` a box of 24 with three. If a name were in
  // both tables, the one in 48 would win.
  return large ? { box: 48, layers: large } : { box: 24, layers: SMALL[name] ?? [] }
}
