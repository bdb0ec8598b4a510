/*
 * Paints a staff identity card on a canvas: paper, header band, portrait with name, QR tile and
 * footer, in that order. The height of the wrapped company name decides where the header ends, and
 * that in turn places the portrait and the employee's name. The QR tile and footer are instead
 * measured up from the bottom edge, so the employee's name must fit the room left between. The
 * parts share one pen whose scale, clip and centred text are set at the start, and the later steps
 * rely on them.
 */
import { wrapText } from '../../../../documents/pdfText'
import { qrRows } from '../../../../printing/receipts/billQr'
import { initialOf } from '../../initials'

// The card is printed, so its colours and sizes are its own. Ten units are a millimetre.

export const ID_CARD_WIDTH_PX = 540
export const ID_CARD_HEIGHT_PX = 860
const SCALE = 2
const MIDDLE = ID_CARD_WIDTH_PX / 2
/** Inside the orange frame. */
const CARD = { left: 10, top: 10, width: 520, height: 840 }
const BOTTOM = CARD.top + CARD.height
const FOOTER = 28
const QR_TILE = 190
/**
 * 850 - 28 - 18 - 190 = 614: the tile ends 18 units above the footer, and the employee's name has
 * to end above this line.
 */
const QR_TOP = BOTTOM - FOOTER - 18 - QR_TILE
const [ORANGE, NAVY, PAPER, SAND] = ['#ff9800', '#122038', '#f8f6f2', '#e6e0d6']
const FONT = 'system-ui, "Noto Sans Sinhala", "Noto Sans Tamil", sans-serif'

export type Drawable = HTMLImageElement | HTMLCanvasElement
type Pen = CanvasRenderingContext2D

export interface IdCard {
  companyName: string
  employeeName: string
  logo: Drawable | null
  photo: Drawable | null
  /** Null draws a mark in its place. */
  qrCode: string | null
}

/** For the preview and the print alike. */
export function drawIdCard(canvas: HTMLCanvasElement, card: IdCard): HTMLCanvasElement {
  // Setting the size also clears the canvas and resets its pen, so it comes before the scale and
  // the clip. Drawing again on the same canvas therefore does not stack them.
  Object.assign(canvas, { width: ID_CARD_WIDTH_PX * SCALE, height: ID_CARD_HEIGHT_PX * SCALE })
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('Failed to create ID card PDF')
  // From here on one unit is two canvas pixels: 540 by 860 units fill 1080 by 1720 pixels.
  pen.scale(SCALE, SCALE)
  Object.assign(pen, { textAlign: 'center', textBaseline: 'middle', imageSmoothingQuality: 'high' })
  fill(pen, ORANGE, () => pen.rect(0, 0, ID_CARD_WIDTH_PX, ID_CARD_HEIGHT_PX))
  // This clip is not undone, so what follows may paint from edge to edge and still leave 13 units
  // of orange around the card.
  pen.beginPath()
  pen.roundRect(CARD.left + 3, CARD.top + 3, CARD.width - 6, CARD.height - 6, 15)
  pen.clip()

  drawPaper(pen)
  // The header is as tall as its name needs, so the portrait cannot be placed before it is drawn.
  const bodyTop = drawHeader(pen, card)
  drawPerson(pen, card, bodyTop)
  drawCode(pen, card.qrCode)
  fill(pen, NAVY, () => pen.rect(0, BOTTOM - FOOTER, ID_CARD_WIDTH_PX, FOOTER))
  fill(pen, ORANGE, () => pen.rect(0, BOTTOM - FOOTER, ID_CARD_WIDTH_PX, 5))
  return canvas
}

/**
 * Colour and shadow are put back afterwards, but save and restore do not cover the path: the
 * traced shape stays the pen's current path, and drawPerson clips to it.
 */
function fill(
  pen: Pen,
  paint: string | CanvasGradient,
  trace: () => void,
  shadow?: { down: number; blur: number },
) {
  pen.save()
  // Shadows know nothing of the scale.
  if (shadow)
    Object.assign(pen, {
      shadowColor: `${NAVY}28`,
      shadowOffsetY: shadow.down * SCALE,
      shadowBlur: shadow.blur * SCALE,
    })
  pen.fillStyle = paint
  pen.beginPath()
  trace()
  pen.fill()
  pen.restore()
}

const circle = (pen: Pen, x: number, y: number, radius: number) => () => pen.arc(x, y, radius, 0, 2 * Math.PI)

function shade(
  pen: Pen,
  line: [number, number, number, number],
  stops: Record<number, string>,
): CanvasGradient {
  const gradient = pen.createLinearGradient(...line)
  for (const [percent, color] of Object.entries(stops)) gradient.addColorStop(Number(percent) / 100, color)
  return gradient
}

function drawPaper(pen: Pen): void {
  const { left, top, width, height } = CARD
  fill(pen, shade(pen, [0, top, 0, BOTTOM], { 0: PAPER, 100: '#f3efe8' }), () =>
    pen.rect(left, top, width, height),
  )
  const spots = [
    [0.12, 0.74, 70, SAND],
    [0.92, 0.56, 80, SAND],
    [0.84, 0.86, 50, '#e8e2d8'],
    [0.5, 0.94, 110, '#ebe5db'],
  ] as const
  for (const [x, y, radius, color] of spots)
    fill(pen, color, circle(pen, left + x * width, top + y * height, radius))
}

/** Gives where the body begins. */
function drawHeader(pen: Pen, { companyName, logo }: IdCard): number {
  // Set before the name is measured and put back after it is drawn, because the spacing counts in
  // the measured width and so in the line breaks.
  pen.letterSpacing = '1.4px'
  const name = fitText(pen, companyName.toUpperCase(), {
    size: logo ? 34 : 42,
    width: 480,
    height: logo ? 60 : 100,
  })
  const nameTop = CARD.top + 3 + (logo ? 20 + 108 + 10 : 36)
  // The name is measured before the band is painted, as the band's height depends on it. With a
  // logo and one line of size 34 it ends at 151 + 40.12, and the band 38 units lower.
  const nameEnd = nameTop + name.height
  const end = nameEnd + (logo ? 38 : 12 + 5 + 42)
  const navy = shade(pen, [MIDDLE - 60, 0, MIDDLE + 60, end + 60], { 0: '#1c304e', 55: NAVY, 100: '#0d1728' })
  fill(pen, navy, () => pen.rect(0, 0, ID_CARD_WIDTH_PX, end))
  name.draw(nameTop, '#ffffff')
  pen.letterSpacing = '0px'
  if (logo) {
    const middle = nameTop - 10 - 54
    fill(pen, '#ffffff', () => pen.roundRect(MIDDLE - 54, middle - 54, 108, 108, 14))
    drawCentered(pen, logo, middle, 96 / Math.max(logo.width, logo.height))
  } else fill(pen, ORANGE, () => pen.roundRect(MIDDLE - 45, nameEnd + 12, 90, 5, 4))
  // The upper half of an ellipse in the paper's colour, rising 24 units into the navy at the
  // middle. Its ends lie outside the clip, so no corner shows.
  fill(pen, PAPER, () => pen.ellipse(MIDDLE, end + 6, CARD.width / 2 + 6, 30, 0, Math.PI, 0))
  return end + 10
}

function drawPerson(pen: Pen, { employeeName, photo }: IdCard, top: number): void {
  const middle = top + 2 + 125
  const ring = shade(pen, [MIDDLE - 90, middle - 125, MIDDLE + 90, middle + 125], {
    0: '#ffb347',
    45: ORANGE,
    100: '#e68900',
  })
  fill(pen, ring, circle(pen, MIDDLE, middle, 125), { down: 10, blur: 24 })
  fill(pen, '#ffffff', circle(pen, MIDDLE, middle, 116))
  fill(pen, SAND, circle(pen, MIDDLE, middle, 111))
  if (photo) {
    pen.save()
    // Clips to the circle of radius 111 that the fill just before left as the current path. Any
    // shape traced between the two would become the photo's outline.
    pen.clip()
    // Scaled by its shorter side, so the photo covers the circle: 400 by 300 becomes 296 by 222,
    // and the overhang is clipped.
    drawCentered(pen, photo, middle, 222 / Math.min(photo.width, photo.height))
    pen.restore()
  } else drawMark(pen, initialOf(employeeName), 96, middle + 6)
  const nameTop = middle + 125 + 16
  fitText(pen, employeeName, { size: 30, width: 460, height: QR_TOP - 6 - nameTop }).draw(nameTop, NAVY)
}

function drawCode(pen: Pen, code: string | null): void {
  const left = MIDDLE - QR_TILE / 2
  fill(pen, '#ffffff', () => pen.roundRect(left, QR_TOP, QR_TILE, QR_TILE, 16), { down: 4, blur: 14 })
  if (code) {
    const rows = qrRows(code, 'M')
    // Whole pixels for each square, with one square of margin inside the tile's own.
    const side = Math.floor(((QR_TILE - 16) * SCALE) / (rows.length + 2)) / SCALE
    const margin = Math.round((QR_TILE - side * rows.length) / 2)
    pen.fillStyle = NAVY
    for (const [y, row] of rows.entries())
      for (const [x, isDark] of row.entries())
        if (isDark) pen.fillRect(left + margin + x * side, QR_TOP + margin + y * side, side, side)
  } else drawMark(pen, 'QR', 48, QR_TOP + QR_TILE / 2)
}

function drawMark(pen: Pen, text: string, size: number, y: number): void {
  Object.assign(pen, { font: `800 ${size}px ${FONT}`, fillStyle: '#8a8790' })
  pen.fillText(text, MIDDLE, y)
}

function drawCentered(pen: Pen, picture: Drawable, y: number, scale: number): void {
  const [width, height] = [picture.width * scale, picture.height * scale]
  pen.drawImage(picture, MIDDLE - width / 2, y - height / 2, width, height)
}

/** Breaks a text into lines, in smaller letters where it must: no long name may reach into the code. */
function fitText(pen: Pen, text: string, room: { size: number; width: number; height: number }) {
  // Tries one size after another until the lines fit the height. In 60 units, two lines need 80.24
  // at size 34 and fit from size 25 down, at 59. Size 10 is taken even if it does not fit, which
  // ends the loop.
  for (let size = room.size; ; size--) {
    pen.font = `800 ${size}px ${FONT}`
    const step = size * 1.18
    const lines = wrapText(text, room.width, line => pen.measureText(line).width)
    if (lines.length * step > room.height && size > 10) continue
    // Uses the font that the last try left on the pen, so no other text may be drawn between
    // fitting and drawing.
    function draw(top: number, color: string) {
      pen.fillStyle = color
      for (const [at, line] of lines.entries()) pen.fillText(line, MIDDLE, top + (at + 0.5) * step)
    }
    return { height: lines.length * step, draw }
  }
}
