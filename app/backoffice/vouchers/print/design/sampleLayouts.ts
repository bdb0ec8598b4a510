/**
 * Holds the places of the voucher fields as plain data: base places that fill gaps, former ones
 * that are still recognised, and a table of ten designed layouts. Each of the ten is also mirrored
 * from left to right, which makes twenty. The constants are computed from top to bottom as the
 * module loads, so the table must stand before the joined list, and that before the default and
 * the exported list. The order of the ids here is the order in which fields.ts gives out its
 * fields.
 */
export const FIELD_IDS = ['logo', 'store', 'title', 'amount', 'code', 'expiry', 'qr', 'note'] as const
/**
 * Derived from the list, so a new id there makes the compiler ask for a place in each record that
 * is keyed by it.
 */
export type FieldId = (typeof FIELD_IDS)[number]
export type Align = 'left' | 'center' | 'right'

/** In percent of the cell; the size of the text in percent of its height. */
export type Place = readonly [x: number, y: number, w: number, h: number, font: number, align: Align]
/**
 * Complete by type: a layout that leaves out a field does not compile.
 */
export type Places = Record<FieldId, Place>

export interface SampleLayout {
  /**
   * Must be unique, and must leave the same id with "-flip" free for the mirrored twin.
   */
  id: string
  name: string
  places: Places
}

/** They fill in what a stored list lacks. */
export const BASE_PLACES: Places = {
  logo: [2, 2, 34, 48, 6, 'left'],
  store: [37, 6, 16, 12, 5.2, 'left'],
  title: [48, 3, 49, 14, 10, 'right'],
  amount: [3, 55, 62, 17, 14, 'center'],
  code: [4, 73, 58, 8, 5.2, 'left'],
  expiry: [4, 81, 58, 8, 4.6, 'left'],
  qr: [73, 36, 24, 37.5, 6, 'center'],
  note: [4, 91, 92, 8, 4.8, 'center'],
}

/** Former base places, which stored designs may still hold. */
export const EARLIER_PLACES: Record<FieldId, readonly Place[]> = {
  logo: [
    [3, 3, 18, 16, 6, 'left'],
    [3, 4, 18, 22, 6, 'left'],
    [3, 4, 27, 38, 6, 'left'],
  ],
  store: [
    [23, 4, 40, 8, 5.2, 'left'],
    [23, 4, 46, 16, 8.2, 'left'],
    [32, 7, 30, 14, 7.4, 'left'],
    [32, 8, 26, 12, 5.2, 'left'],
  ],
  title: [
    [58, 3, 39, 9, 5.4, 'right'],
    [50, 3, 47, 16, 10, 'right'],
    [60, 5, 37, 15, 9, 'right'],
    [50, 3, 47, 16, 13, 'right'],
    [54, 3, 43, 16, 13, 'right'],
    [48, 3, 49, 16, 13, 'right'],
  ],
  amount: [
    [4, 28, 58, 16, 11, 'left'],
    [4, 28, 56, 18, 12, 'left'],
    [4, 47, 56, 15, 10.5, 'left'],
    [3, 58, 62, 14, 10.5, 'center'],
  ],
  code: [
    [4, 46, 58, 12, 6, 'left'],
    [4, 48, 56, 12, 6.2, 'left'],
    [4, 64, 56, 9, 5.2, 'left'],
    [3, 72, 62, 8, 5.2, 'center'],
  ],
  expiry: [
    [4, 60, 58, 12, 4.8, 'left'],
    [4, 62, 56, 10, 5.4, 'left'],
    [4, 74, 56, 8, 4.6, 'left'],
    [3, 80, 62, 7, 4.4, 'center'],
  ],
  qr: [
    [66, 26, 30, 38, 6, 'center'],
    [64, 24, 32, 50, 6, 'center'],
    [70, 40, 27, 42, 6, 'center'],
    [73, 36, 24, 37.5, 6, 'center'],
  ],
  note: [
    [4, 86, 92, 10, 4, 'center'],
    [4, 82, 92, 14, 5.4, 'center'],
    [4, 87, 92, 10, 4.8, 'center'],
    [4, 91, 92, 8, 4.8, 'center'],
  ],
}

/**
 * Shared by all the designed layouts. At 7 high with font 4.6 it differs from the base note by
 * more than the matching in fields.ts tolerates, so the two are told apart. Mirroring leaves it as
 * it is, since 100 - 4 - 92 is 4 again.
 */
const note: Place = [4, 91, 92, 7, 4.6, 'center']

// biome-ignore format: a table
const DESIGNED: SampleLayout[] = [
  { id: 'classic', name: 'Classic', places: {
    logo: [2, 3, 30, 44, 6, 'left'], store: [34, 7, 25, 12, 4.8, 'left'], title: [56, 4, 41, 13, 9.5, 'right'],
    amount: [3, 54, 62, 17, 14, 'center'], code: [4, 72, 58, 8, 5, 'left'],
    expiry: [4, 80, 58, 8, 4.4, 'left'], qr: [73, 34, 24, 40, 6, 'center'], note } },
  { id: 'banner', name: 'Banner', places: {
    logo: [2, 3, 26, 34, 6, 'left'], store: [30, 6, 26, 12, 4.8, 'left'], title: [58, 5, 39, 13, 9.5, 'right'],
    amount: [3, 46, 52, 20, 16, 'left'], code: [4, 68, 52, 8, 5, 'left'],
    expiry: [4, 76, 52, 8, 4.4, 'left'], qr: [70, 32, 25, 43, 6, 'center'], note } },
  { id: 'center-logo', name: 'Centered logo', places: {
    logo: [33, 2, 34, 36, 6, 'center'], store: [3, 5, 28, 12, 4.8, 'left'], title: [64, 5, 33, 12, 7.5, 'right'],
    amount: [18, 42, 64, 17, 15, 'center'], code: [18, 60, 64, 8, 5, 'center'],
    expiry: [18, 68, 64, 8, 4.4, 'center'], qr: [82, 46, 15, 32, 6, 'center'], note } },
  { id: 'left-column', name: 'Left column', places: {
    logo: [3, 4, 30, 36, 6, 'left'], store: [3, 41, 40, 9, 4.8, 'left'], title: [50, 5, 47, 13, 9.5, 'right'],
    amount: [3, 51, 56, 17, 14, 'left'], code: [3, 69, 56, 8, 5, 'left'],
    expiry: [3, 77, 56, 8, 4.4, 'left'], qr: [70, 30, 26, 42, 6, 'center'], note } },
  { id: 'ticket', name: 'Ticket', places: {
    logo: [30, 3, 30, 34, 6, 'left'], store: [62, 5, 35, 11, 4.8, 'right'], title: [62, 16, 35, 12, 7.5, 'right'],
    amount: [30, 44, 66, 17, 14, 'center'], code: [30, 62, 66, 8, 5, 'center'],
    expiry: [30, 70, 66, 8, 4.4, 'center'], qr: [4, 34, 22, 42, 6, 'center'], note } },
  { id: 'big-amount', name: 'Big amount', places: {
    logo: [2, 3, 28, 32, 6, 'left'], store: [32, 6, 26, 12, 4.8, 'left'], title: [58, 4, 39, 13, 9.5, 'right'],
    amount: [3, 38, 66, 24, 18, 'left'], code: [4, 64, 60, 8, 5, 'left'],
    expiry: [4, 72, 60, 8, 4.4, 'left'], qr: [74, 38, 22, 40, 6, 'center'], note } },
  { id: 'logo-bottom', name: 'Logo at the bottom', places: {
    logo: [3, 58, 34, 31, 6, 'left'], store: [62, 6, 35, 12, 4.8, 'right'], title: [3, 4, 58, 13, 11, 'left'],
    amount: [3, 21, 58, 19, 15, 'left'], code: [4, 41, 55, 8, 5, 'left'],
    expiry: [4, 49, 55, 8, 4.4, 'left'], qr: [72, 30, 24, 42, 6, 'center'], note } },
  { id: 'logo-right', name: 'Logo on the right', places: {
    logo: [63, 2, 34, 40, 6, 'right'], store: [3, 6, 32, 12, 4.8, 'left'], title: [3, 19, 50, 12, 8.5, 'left'],
    amount: [3, 38, 56, 19, 14, 'left'], code: [4, 58, 52, 8, 5, 'left'],
    expiry: [4, 66, 52, 8, 4.4, 'left'], qr: [70, 48, 26, 40, 6, 'center'], note } },
  { id: 'wide-logo', name: 'Wide logo', places: {
    logo: [2, 2, 40, 46, 6, 'left'], store: [45, 6, 52, 12, 4.8, 'right'], title: [45, 19, 52, 13, 9.5, 'right'],
    amount: [3, 52, 58, 18, 14, 'left'], code: [4, 71, 55, 8, 5, 'left'],
    expiry: [4, 79, 55, 8, 4.4, 'left'], qr: [72, 40, 24, 42, 6, 'center'], note } },
  { id: 'center-stack', name: 'Centered stack', places: {
    logo: [34, 2, 32, 30, 6, 'center'], store: [25, 33, 50, 9, 5, 'center'], title: [3, 4, 30, 12, 7, 'left'],
    amount: [3, 44, 62, 17, 14, 'center'], code: [3, 62, 62, 8, 5, 'center'],
    expiry: [66, 5, 31, 10, 4.2, 'right'], qr: [72, 38, 24, 40, 6, 'center'], note } },
]

/**
 * The literal types are needed: without "as const" the result would be a plain string and not fit
 * into a Place.
 */
const OPPOSITE = { left: 'right', center: 'center', right: 'left' } as const

function mirrored({ id, name, places }: SampleLayout): SampleLayout {
  // A shallow copy is enough, because the loop replaces whole places and never writes into one.
  // The original layout and the shared note stay untouched.
  const flipped = { ...places }
  for (const field of FIELD_IDS) {
    const [x, y, w, h, font, align] = places[field]
    // The room to the right of the field becomes the room to its left. The QR code of the ticket,
    // at x 4 and 22 wide, goes to 74; the amount of the big-amount layout, at x 3 and 66 wide,
    // goes to 31 and is aligned right instead of left. Height, width and font stay, and mirroring
    // twice gives the first place back.
    flipped[field] = [100 - x - w, y, w, h, font, OPPOSITE[align]]
  }
  return { id: `${id}-flip`, name: `${name} (flipped)`, places: flipped }
}

/**
 * The mirrored layouts follow as a block, in the order of their originals.
 */
const ALL = [...DESIGNED, ...DESIGNED.map(mirrored)]

/**
 * Found by the id that mirrored makes from "big-amount". The cast tells the compiler that the
 * search succeeds, so whoever renames that layout must change this id too.
 */
export const DEFAULT_LAYOUT = ALL.find(({ id }) => id === 'big-amount-flip') as SampleLayout // it stands above

/**
 * The default moves to the front and is left out of the rest, so it is not listed twice. The
 * comparison is by identity, which works because find returns the very object that stands in ALL.
 * detectSampleLayout takes the first match in this order.
 */
export const SAMPLE_LAYOUTS = [DEFAULT_LAYOUT, ...ALL.filter(layout => layout !== DEFAULT_LAYOUT)]
