/*
 * Builds a portrait A4 sheet decorated as a gift envelope, as a print job with one sheet. The
 * ribbons and the bow are an SVG used as the background, and the title and the logo are HTML boxes
 * laid over it. Both take their measures from envelopeGeometry with the same settings, so the
 * boxes stay beside the upright ribbon at each size.
 */
import { fieldsOf, isEmbeddedPicture } from '../../../../../common/vouchers/printSettings'
import { drawingAddress } from '../card/backgroundPicture'
import { pictureRule } from '../card/card'
import type { PrintJob } from '../sheets/printJob'

/**
 * Named because colorOf falls back on it. Colours must be written with six hex digits, since
 * lightShade reads them in pairs.
 */
const BLUE = { id: 'blue', name: 'Blue', main: '#2f6fd6', dark: '#173f8c' }
export const ENVELOPE_COLORS = [
  { id: 'red', name: 'Red', main: '#c8283b', dark: '#8c1424' },
  { id: 'pink', name: 'Pink', main: '#d9468f', dark: '#9d1f5f' },
  { id: 'gold', name: 'Gold', main: '#c19228', dark: '#7d5a0c' },
  { id: 'green', name: 'Green', main: '#1f9460', dark: '#0d5a38' },
  BLUE,
  { id: 'purple', name: 'Purple', main: '#7c47c9', dark: '#4a2488' },
]

/**
 * Both the fallback for an unknown size and the object that envelopeGeometry compares with, so the
 * list must hold this very object and not a copy.
 */
const SMALL = { value: 'small', label: 'Small', scale: 0.6 }
export const ENVELOPE_SIZES = [
  SMALL,
  { value: 'medium', label: 'Medium', scale: 0.8 },
  { value: 'large', label: 'Large', scale: 1 },
]

/** Where the middle of an envelope lies, from the left edge of the page. */
export const CENTRE_MM = 80
/** What a small envelope has room for, from the top. */
const SMALL_END_MM = 140

const colorOf = (id: unknown) => ENVELOPE_COLORS.find(color => color.id === id) ?? BLUE
const sizeOf = (id: unknown) => ENVELOPE_SIZES.find(size => size.value === id) ?? SMALL

export function cleanEnvelopeSettings(stored: unknown) {
  // Only a stored false moves the bow to the left; a missing value means centred.
  const { colorId, sizeId, centered } = fieldsOf(stored)
  return { colorId: colorOf(colorId).id, sizeId: sizeOf(sizeId).value, centered: centered !== false }
}

type EnvelopeSettings = ReturnType<typeof cleanEnvelopeSettings>

const round = (length: number) => Math.round(length * 100) / 100

/** In millimetres. */
export function envelopeGeometry(sizeId: string, centered: boolean) {
  const size = sizeOf(sizeId)
  const { scale } = size
  const [ribbon, bowScale] = [12 * scale, 0.5 * scale]
  // The bow is drawn turned by 45 degrees, hence the root of one half. For the small size this is
  // 92 × 0.3 × 0.7071, about 19.52, which puts bowY at 23.12 and top at 47.43.
  const reach = 92 * bowScale * Math.SQRT1_2
  const [bowX, bowY] = [centered ? CENTRE_MM : reach + 4 * scale, reach + 6 * scale]
  const top = bowY + reach + 8 * scale
  // 182 is the 104 down to the logo plus its height of 78, so the three numbers must change
  // together. For the small size (140 - 47.43) / 109.2 is about 0.848 and fitted about 0.509, and
  // the logo ends at 140. The other sizes are not squeezed.
  const fitted = scale * (size === SMALL ? Math.min(1, (SMALL_END_MM - top) / (182 * scale)) : 1)
  // Starts beside the ribbon. It uses scale and not fitted, so squeezing the small size shortens
  // the boxes but does not narrow them.
  const column = { x: round(bowX + ribbon / 2 + 6 * scale), w: round(34 * scale) }
  return {
    ribbon: round(ribbon),
    bowScale,
    bowX: round(bowX),
    bowY: round(bowY),
    title: {
      ...column,
      y: round(top),
      h: round(96 * fitted),
      font: round(34 * fitted),
      spacing: round(1.6 * fitted),
    },
    logo: { ...column, y: round(top + 104 * fitted), h: round(78 * fitted) },
  }
}

function lightShade(color: string): string {
  // Each channel goes 40% of the way to 255: 2f is 47, becomes 130 and is written 82. The result
  // is at least 102, so it always has two digits and needs no padding.
  return color.replace(/\w\w/g, digits => {
    const channel = Number.parseInt(digits, 16)
    return Math.round(channel + (255 - channel) * 0.4).toString(16)
  })
}

function gradient(id: string, towards: string, ...stops: [offset: number, color: string][]): string {
  const drawn = stops.map(([offset, color]) => `<stop offset="${offset}" stop-color="${color}"/>`)
  return `<linearGradient id="${id}" ${towards}>${drawn.join('')}</linearGradient>`
}

function buildEnvelopeSvg({ colorId, sizeId, centered }: EnvelopeSettings): string {
  const { main, dark } = colorOf(colorId)
  const light = lightShade(main)
  const { ribbon, bowX, bowY, bowScale } = envelopeGeometry(sizeId, centered)
  // Dark at both edges and light in the middle. The gradient runs over the width of a ribbon, so
  // "down" goes from left to right and "across" from top to bottom.
  const satin = (id: string, towards: string) =>
    gradient(id, towards, [0, dark], [0.14, main], [0.5, light], [0.86, main], [1, dark])
  // Drawn once for the right side; the SVG below uses it again, mirrored, for the left.
  const loop =
    `<path d="M5-8C18-26 42-42 54-33C63-24 63 24 54 33C42 42 18 26 5 8z" fill="url(#loop)" stroke="${dark}" stroke-opacity=".5" stroke-width=".6"/>` +
    `<path d="M9-5Q24-15 40-18M9 0H44M9 5Q24 15 40 18" fill="none" stroke="${dark}" stroke-opacity=".45" stroke-width=".9" stroke-linecap="round"/>` +
    '<path d="M13-13C24-25 42-36 51-30C40-29 26-22 13-13z" fill="#fff" fill-opacity=".32"/>'
  // Later shapes cover earlier ones, so the knot comes last and hides where the loops meet. The
  // viewBox makes one unit a millimetre, so the geometry goes in unconverted.
  return [
    '<svg xmlns="http://www.w3.org/2000/svg" width="210mm" height="297mm" viewBox="0 0 210 297">',
    satin('down', 'x2="1"'),
    satin('across', 'x2="0" y2="1"'),
    gradient('loop', 'x2="0" y2="1"', [0, light], [0.45, main], [1, dark]),
    gradient('knot', 'x2="1" y2="1"', [0, light], [0.5, main], [1, dark]),
    '<rect width="210" height="297" fill="#fff"/>',
    `<rect x="${round(bowX - ribbon / 2)}" width="${ribbon}" height="297" fill="url(#down)"/>`,
    `<rect y="${round(bowY - ribbon / 2)}" width="210" height="${ribbon}" fill="url(#across)"/>`,
    `<g transform="translate(${bowX} ${bowY}) rotate(45) scale(${bowScale})">${loop}<g transform="scale(-1 1)">${loop}</g>`,
    `<rect x="-9" y="-14" width="18" height="28" rx="5" fill="url(#knot)" stroke="${dark}" stroke-opacity=".5" stroke-width=".6"/>`,
    '<rect x="-6" y="-11" width="4" height="17" rx="2" fill="#fff" fill-opacity=".35"/></g></svg>',
  ].join('')
}

/** A box that reads upward along the ribbon. */
const turned = ({ x, y, w, h }: Record<'x' | 'y' | 'w' | 'h', number>) =>
  `position:absolute;left:${x}mm;top:${round(y + h)}mm;width:${h}mm;height:${w}mm;transform-origin:0 0;transform:rotate(-90deg)`

export function buildEnvelopeSheet(settings: EnvelopeSettings, logoPicture: string): PrintJob {
  const { title, logo } = envelopeGeometry(settings.sizeId, settings.centered)
  // The ribbons are a background, which browsers may leave out in print unless the colours are
  // asked for exactly. In a turned box the left end lies at the bottom, so the logo sits at the
  // lower end of its column.
  const css = [
    '.envelope{position:relative;width:210mm;height:297mm;overflow:hidden;background:0 0/100% 100%;print-color-adjust:exact;-webkit-print-color-adjust:exact}',
    pictureRule('envelope', drawingAddress(buildEnvelopeSvg(settings))),
    `.title{${turned(title)};display:flex;align-items:center;white-space:nowrap;color:${colorOf(settings.colorId).main};`,
    `font:800 ${title.font}mm/1 Georgia,"Times New Roman",serif;letter-spacing:${title.spacing}mm}`,
    `.logo{${turned(logo)};background:left center/contain no-repeat}`,
    isEmbeddedPicture(logoPicture) ? pictureRule('logo', logoPicture) : '',
  ].join('')
  const sheet = () => '<div class="envelope"><div class="title">GIFT</div><div class="logo"></div></div>'
  return { title: 'Gift Envelope', orientation: 'portrait', css, sheets: [sheet] }
}
