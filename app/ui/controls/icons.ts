/**
 * The icon family: outlines on a 24 px grid, drawn by `Icon` with a 1.7 px stroke. Each is an export of its own, so
 * that a screen carries only those it shows.
 */

// Places
export const home = 'M4 11.5 12 4.5l8 7V19a1 1 0 0 1-1 1h-4.5v-5.5h-5V20H5a1 1 0 0 1-1-1z'
/**
 * The awning's three scallops run from right to left, 5.6, 5.8 and 5.6 wide: together the 17 from
 * x 20.5 back to 3.5.
 */
export const shop =
  'M5 10.5V20h14v-9.5M3.5 8.5 5 4h14l1.5 4.5a2.8 2.8 0 0 1-5.6 0 2.9 2.9 0 0 1-5.8 0 2.8 2.8 0 0 1-5.6 0zM10 20v-5h4v5'
export const bank = 'M3.5 9.5 12 4l8.5 5.5zM5.5 9.5V17M9.8 9.5V17M14.2 9.5V17M18.5 9.5V17M3.5 20h17M4.5 17h15'
export const building = 'M5 20V4.5h9V20M14 9.5h5V20M3.5 20h17M8 8h3M8 11.5h3M8 15h3'
/**
 * The hole is a circle made of two half arcs, because SVG draws nothing for an arc that ends where
 * it starts. It goes from y 12.3 up by 4.6 and back, so its centre is 12,10.
 */
export const pin =
  'M12 21s-6.5-5.8-6.5-11a6.5 6.5 0 0 1 13 0c0 5.2-6.5 11-6.5 11zM12 12.3a2.3 2.3 0 1 0 0-4.6 2.3 2.3 0 0 0 0 4.6z'
/**
 * The ring starts at y 20.5 and goes up by 17: radius 8.5 around 12,12. `info`, `help`, `block`,
 * `done` and `clock` repeat the same ring, so a change here has to be made there too if they are
 * to match.
 */
export const globe =
  'M12 20.5a8.5 8.5 0 1 0 0-17 8.5 8.5 0 0 0 0 17zM3.5 12h17M12 3.5c2.5 2.4 3.7 5.2 3.7 8.5s-1.2 6.1-3.7 8.5c-2.5-2.4-3.7-5.2-3.7-8.5S9.5 5.9 12 3.5z'

// Selling
export const cart =
  'M3 5h2.3l2.2 10.5h10L19.5 8H6M8.4 19.3a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0M15.7 19.3a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0'
export const bag = 'M5.5 8h13l1 12h-15zM9 11V7a3 3 0 0 1 6 0v4'
export const box = 'M12 3.5 19.5 7.5v9L12 20.5l-7.5-4v-9zM4.7 7.6 12 11.5l7.3-3.9M12 11.5v9'
/**
 * The torn edge takes four steps of 3 to the left, from x 18 to 6, so that the closing `z` is the
 * upright left side.
 */
export const receipt = 'M6 3.5h12v17l-3-2-3 2-3-2-3 2zM9 8h6M9 12h6'
export const note = 'M6 3.5h12v17H6zM9 8h6M9 12h6M9 16h3'
/**
 * The two side marks are lines of 0.01, which show as dots only when the stroke has round caps.
 * `wallet`, `tag`, `image`, `info` and others rely on the same trick.
 */
export const cash =
  'M4.5 6h15A1.5 1.5 0 0 1 21 7.5v9a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 16.5v-9A1.5 1.5 0 0 1 4.5 6zM12 14.5a2.5 2.5 0 1 0 0-5 2.5 2.5 0 0 0 0 5zM6.2 12h.01M17.8 12h.01'
export const card = 'M5 5.5h14a2 2 0 0 1 2 2v9a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2v-9a2 2 0 0 1 2-2zM3 10h18M7 15h3'
export const wallet = 'M18 8V5.5H5.5a2 2 0 0 0 0 4H20V19H5.5a2 2 0 0 1-2-2V7.5M16.5 14.3h.01'
export const drawer = 'M4 13h16v6H4zM6 13l2-7h8l2 7M10 16h4'
export const cheque = 'M3 6h18v12H3zM6.5 14h5M6.5 10h3M14 13.5l1.7 1.7 3-3.4'
export const gift =
  'M4 8.5h16v4H4zM5.5 12.5V20h13v-7.5M12 8.5V20M12 8.5C10.5 8.5 7.5 8 7.5 6a1.8 1.8 0 0 1 1.9-1.9C11.5 4.1 12 7 12 8.5zM12 8.5c1.5 0 4.5-.5 4.5-2.5a1.8 1.8 0 0 0-1.9-1.9C12.5 4.1 12 7 12 8.5z'
export const barcode = 'M4 6v12M7 6v12M10 6v12M13.5 6v12M17 6v12M20 6v12'
export const scan =
  'M4 8.5V5.5A1.5 1.5 0 0 1 5.5 4h3M15.5 4h3A1.5 1.5 0 0 1 20 5.5v3M20 15.5v3a1.5 1.5 0 0 1-1.5 1.5h-3M8.5 20h-3A1.5 1.5 0 0 1 4 18.5v-3M7 12h10'
export const tag = 'M4 4.5h7.5l8 8a1.4 1.4 0 0 1 0 2l-5.5 5.5a1.4 1.4 0 0 1-2 0L4 12zM8.3 8.5h.01'
export const percent =
  'M18 6 6 18M8 9.8a1.8 1.8 0 1 0 0-3.6 1.8 1.8 0 0 0 0 3.6zM16 17.8a1.8 1.8 0 1 0 0-3.6 1.8 1.8 0 0 0 0 3.6z'
export const truck =
  'M3 6.5h11V17H3zM14 10h3.8l3.2 3.5V17h-7M7 19.5a1.7 1.7 0 1 0 0-3.4 1.7 1.7 0 0 0 0 3.4zM17 19.5a1.7 1.7 0 1 0 0-3.4 1.7 1.7 0 0 0 0 3.4z'
export const exchange = 'M5 9h13l-3.5-3.5M19 15H6l3.5 3.5'
/**
 * Nine circles of radius 0.6, centred on 6, 12 and 18 both ways. Each path starts at the left edge
 * of its circle, hence 5.4 for a centre at 6. With the 1.7 stroke around it a dot is 2.9 wide.
 */
export const keypad =
  'M5.4 6a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0M11.4 6a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0M17.4 6a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0M5.4 12a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0M11.4 12a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0M17.4 12a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0M5.4 18a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0M11.4 18a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0M17.4 18a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0'
/**
 * The bars start at the shared base, y 19.5, and go up by 8, 15 and 5; y grows downwards, so the
 * heights are negative.
 */
export const chart = 'M5 19.5v-8M12 19.5v-15M19 19.5v-5'
export const table = 'M4 5h16v14H4zM4 10h16M10 10v9'

// People
export const user = 'M12 11.5a3.5 3.5 0 1 0 0-7 3.5 3.5 0 0 0 0 7zM5 20c.8-4 3.5-6 7-6s6.2 2 7 6'
export const users =
  'M9 11.5a3.5 3.5 0 1 0 0-7 3.5 3.5 0 0 0 0 7zM3 19.5c.6-3.7 2.8-5.5 6-5.5s5.4 1.8 6 5.5M15.5 5a3.3 3.3 0 0 1 0 6.2M17.5 14.5c2 .6 3.2 2.3 3.6 5'
export const phone =
  'M6.2 4h3l1.5 4-2 1.5a11.5 11.5 0 0 0 5.8 5.8l1.5-2 4 1.5v3A1.7 1.7 0 0 1 18.2 19.5C10.9 19.1 4.9 13.1 4.5 5.8A1.7 1.7 0 0 1 6.2 4z'
export const mail = 'M4 6h16v12H4zM4.3 6.6 12 12.5l7.7-5.9'
export const chat = 'M4 5h16v11.5h-8L7.5 20v-3.5H4z'
export const bell = 'M6 16.5V11a6 6 0 0 1 12 0v5.5l1.5 1.5h-15zM10.3 20.5h3.4'

// Doing
export const search = 'M11 17.5a6.5 6.5 0 1 0 0-13 6.5 6.5 0 0 0 0 13zM16 16l4.5 4.5'
export const plus = 'M12 5v14M5 12h14'
/**
 * The same horizontal line as in `plus`, so the two line up when shown as a pair.
 */
export const minus = 'M5 12h14'
/**
 * A small `m` at the very start counts as absolute, but the pair after it is a relative line: from
 * 5,12.5 by 4.5,4.5 to 9.5,17.
 */
export const check = 'm5 12.5 4.5 4.5L19 7.5'
export const close = 'M6 6l12 12M18 6 6 18'
export const edit = 'M5 19l.8-3.8L16 5l3 3L8.8 18.2zM13.8 7.2l3 3'
export const trash = 'M4.5 7h15M9.5 7V4.5h5V7M6.5 7l.8 12.5h9.4L17.5 7M10.3 10.5v5.5M13.7 10.5v5.5'
/**
 * The sheet behind is left open: it ends at 15.5,8.5 and 8.5,15.5, on the edges of the front one.
 * Closed, it would show through, as nothing is filled.
 */
export const copy = 'M8.5 8.5H20V20H8.5zM15.5 8.5V4H4v11.5h4.5'
export const share =
  'M10 14a3.8 3.8 0 0 0 5.4 0l3-3A3.8 3.8 0 0 0 13 5.6l-1 1M14 10a3.8 3.8 0 0 0-5.4 0l-3 3a3.8 3.8 0 0 0 5.4 5.4l1-1'
export const attachment =
  'M18.5 11.5 12 18a4 4 0 0 1-5.7-5.7l7-7a2.7 2.7 0 0 1 3.8 3.8l-6.9 6.9a1.3 1.3 0 0 1-1.9-1.9l6.2-6.2'
export const print = 'M7 9V4h10v5M7 17H4V9h16v8h-3M7 14h10v6H7z'
export const download = 'M12 4v11M7.5 11l4.5 4.5 4.5-4.5M5 20h14'
export const upload = 'M12 15.5v-11M7.5 8.5 12 4l4.5 4.5M5 20h14'
export const refresh = 'M19.5 12A7.5 7.5 0 0 1 5.8 16.2M4.5 12a7.5 7.5 0 0 1 13.7-4.2M18.5 4v4h-4M5.5 20v-4h4'
export const undo = 'M8.5 5 4.5 9l4 4M5 9h9a5 5 0 0 1 0 10H8'
export const backspace = 'M9 6h11v12H9l-5.5-6zM12.5 9.5l5 5M17.5 9.5l-5 5'
export const pause = 'M9 6v12M15 6v12'
export const play = 'M8 5.5v13l10.5-6.5z'
export const fullscreen = 'M4 9V4h5M15 4h5v5M20 15v5h-5M9 20H4v-5'
export const signOut = 'M10 4.5H5v15h5M14.5 8l4 4-4 4M18 12H9.5'
export const camera = 'M4 7.5h3.5l1.5-2.5h6l1.5 2.5H20V19H4zM12 16.2a3.2 3.2 0 1 0 0-6.4 3.2 3.2 0 0 0 0 6.4z'
export const flash = 'M13 3.5 6 13.5h5l-.8 7 7.8-10h-5z'
export const sparkles = 'M10 6.5l1.8 4.7 4.7 1.8-4.7 1.8L10 19.5l-1.8-4.7L3.5 13l4.7-1.8zM18 3.5v5M15.5 6h5'
export const image = 'M4 5h16v14H4zM4.5 16.5 9 12l3.5 3.5L15 13l4.5 4M15 9.5h.01'

// Arranging
export const menu = 'M4 7h16M4 12h16M4 17h16'
/**
 * Dots built as in `keypad`, centred on x 12 at y 5.5, 12 and 18.5.
 */
export const more =
  'M11.4 5.5a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0M11.4 12a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0M11.4 18.5a.6.6 0 1 0 1.2 0 .6.6 0 1 0-1.2 0'
export const filter = 'M4 5h16l-6.2 7.5V19l-3.6-2v-4.5z'
export const sort = 'M8 5v14M4.5 15.5 8 19l3.5-3.5M16 19V5M12.5 8.5 16 5l3.5 3.5'
/**
 * The lines stop where the knobs begin, so that none crosses an unfilled ring. The upper knob has
 * its centre at x 14 and radius 2, which leaves the gap from 12 to 16; the lower one leaves 7 to
 * 11.
 */
export const settings =
  'M4 8h8M16 8h4M14 10a2 2 0 1 0 0-4 2 2 0 0 0 0 4zM4 16h3M11 16h9M9 18a2 2 0 1 0 0-4 2 2 0 0 0 0 4z'
export const gear =
  'M12 15a3 3 0 1 0 0-6 3 3 0 0 0 0 6zM10.3 3.5h3.4l.5 2.6 1.5.9 2.5-.9 1.7 2.9-2 1.7v1.8l2 1.7-1.7 2.9-2.5-.9-1.5.9-.5 2.6h-3.4l-.5-2.6-1.5-.9-2.5.9-1.7-2.9 2-1.7v-1.8l-2-1.7 1.7-2.9 2.5.9 1.5-.9z'
export const grid = 'M4.5 4.5h6v6h-6zM13.5 4.5h6v6h-6zM4.5 13.5h6v6h-6zM13.5 13.5h6v6h-6z'
export const heart = 'M12 20S3.5 15 3.5 9.2A4.5 4.5 0 0 1 12 7a4.5 4.5 0 0 1 8.5 2.2C20.5 15 12 20 12 20z'
/**
 * After the first point every pair is a relative step. `5.6.8` is two numbers, 5.6 and .8, since a
 * second decimal point starts a new one.
 */
export const star = 'm12 4 2.5 5.1 5.6.8-4 4 .9 5.6-5-2.7-5 2.7.9-5.6-4-4 5.6-.8z'

// Directions
export const back = 'M14.5 5.5 8 12l6.5 6.5'
/**
 * `back` mirrored about x 12: 14.5 becomes 9.5 and 8 becomes 16.
 */
export const forward = 'M9.5 5.5 16 12l-6.5 6.5'
export const up = 'M5.5 14.5 12 8l6.5 6.5'
/**
 * `up` mirrored about y 12 in the same way, so a toggle between them does not jump.
 */
export const down = 'M5.5 9.5 12 16l6.5-6.5'
export const arrowLeft = 'M19.5 12h-15M10.5 6l-6 6 6 6'

// States
export const info = 'M12 20.5a8.5 8.5 0 1 0 0-17 8.5 8.5 0 0 0 0 17zM12 11v5M12 8h.01'
export const help =
  'M12 20.5a8.5 8.5 0 1 0 0-17 8.5 8.5 0 0 0 0 17zM9.7 9.7a2.4 2.4 0 1 1 3.5 2.1c-.8.4-1.2.9-1.2 1.7M12 16.3h.01'
export const warning = 'M12 4 21 19.5H3zM12 10v4.5M12 17h.01'
/**
 * The bar ends at 6,6 and 18,18, about 8.49 from the centre, and so just meets the ring of 8.5.
 */
export const block = 'M12 20.5a8.5 8.5 0 1 0 0-17 8.5 8.5 0 0 0 0 17zM6 6l12 12'
export const done = 'M12 20.5a8.5 8.5 0 1 0 0-17 8.5 8.5 0 0 0 0 17zM8.3 12.3l2.6 2.6 4.9-5.2'
export const lock =
  'M7 11h10a2 2 0 0 1 2 2v5a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2v-5a2 2 0 0 1 2-2zM8 11V8a4 4 0 0 1 8 0v3'
/**
 * The body is that of `lock`. The shackle rises one higher and its arc stops at 15.7,5.5 instead
 * of coming down to the body at 16,11.
 */
export const unlocked =
  'M7 11h10a2 2 0 0 1 2 2v5a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2v-5a2 2 0 0 1 2-2zM8 11V7a4 4 0 0 1 7.7-1.5'
export const shield = 'M12 3.5 19 6v5.5c0 4.3-2.8 7.5-7 9-4.2-1.5-7-4.7-7-9V6zM9 12l2.2 2.2L15 10'
export const key = 'M8 16.5a4 4 0 1 0 0-8 4 4 0 0 0 0 8zM12 12.5h8.5v3.5M17 12.5v2.5'
export const eye =
  'M2.5 12C4.8 8 8 6 12 6s7.2 2 9.5 6c-2.3 4-5.5 6-9.5 6s-7.2-2-9.5-6zM12 15a3 3 0 1 0 0-6 3 3 0 0 0 0 6z'
/**
 * The outline of `eye` in pieces, with gaps where the slash passes. Of the pupil only the half
 * below the slash is left.
 */
export const eyeOff =
  'M4 4l16 16M9.9 6.2A11 11 0 0 1 12 6c4 0 7.2 2 9.5 6a16 16 0 0 1-2.7 3.4M6.4 7.8A14 14 0 0 0 2.5 12c2.3 4 5.5 6 9.5 6a10 10 0 0 0 4-.8M9.9 9.9a3 3 0 0 0 4.2 4.2'
export const clock = 'M12 20.5a8.5 8.5 0 1 0 0-17 8.5 8.5 0 0 0 0 17zM12 7.5V12l3 2'
export const calendar = 'M4.5 6h15v13.5h-15zM4.5 10.5h15M8.5 3.5V7M15.5 3.5V7'
export const wifi =
  'M3.5 9.5a12 12 0 0 1 17 0M6.5 13a7.8 7.8 0 0 1 11 0M9.5 16.3a3.6 3.6 0 0 1 5 0M12 19.3h.01'
/**
 * `wifi` with its upper two arcs cut open for the slash; the lowest arc and the dot are the same
 * in both.
 */
export const wifiOff =
  'M4 4l16 16M3.5 9.5a12 12 0 0 1 4-2.7M11 6a12 12 0 0 1 9.5 3.5M6.5 13a7.8 7.8 0 0 1 4-2.1M9.5 16.3a3.6 3.6 0 0 1 5 0M12 19.3h.01'
export const cloud = 'M7.5 18.5a4 4 0 0 1-.5-8 5.3 5.3 0 0 1 10.3 1.2A3.5 3.5 0 0 1 17 18.5z'
export const device = 'M7.5 3.5h9v17h-9zM11 17.5h2'
/**
 * The stem starts at y 16, the lower edge of the frame (5 + 11), and ends on the foot at 20.
 */
export const screen = 'M3.5 5h17v11h-17zM9 20h6M12 16v4'
