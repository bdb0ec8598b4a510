import './fonts.css'
import { isAutoFitElement, type LabelElement } from './element'
import { DOTS_PER_POINT, LABEL_DOTS_PER_MM, numberOf } from './units'

export const LINE_HEIGHT = 1.05
/** The share of its box's height that a text may take. */
export const TEXT_SHARE = 0.82

/** Files that come with the application, so that a label is the same on every device. */
const OUR_FACES = '"Tavro Arial", "Noto Sans Sinhala", "Noto Sans Tamil", sans-serif'
const GENERIC = ['monospace', 'sans-serif', 'serif']

export function resolveLabelFontFamily(element: LabelElement, text: string): string {
  if (/[\u0D80-\u0DFF]/.test(text)) return 'Noto Sans Sinhala'
  if (/[\u0B80-\u0BFF]/.test(text)) return 'Noto Sans Tamil'
  const family = element.font_family || 'Arial'
  return family === 'Arial' ? 'Tavro Arial' : family
}

/** As CSS and canvases take it. Letters that the face lacks come from ours. */
export function buildLabelCanvasFont(element: LabelElement, text: string, sizePx = 100): string {
  const family = String(resolveLabelFontFamily(element, text)).replace(/["\\\p{Cc}]/gu, '')
  const style = element.font_style === 'italic' ? 'italic' : 'normal'
  const weight = element.font_weight === 'bold' ? 'bold' : 'normal'
  return `${style} ${weight} ${sizePx}px ${GENERIC.includes(family) ? family : `"${family}"`}, ${OUR_FACES}`
}

let surface: OffscreenCanvasRenderingContext2D | null | undefined

/** In multiples of the font size; an estimate where there is nothing to measure on. */
export function measureLabelText(element: LabelElement, text: string) {
  surface ??= globalThis.OffscreenCanvas && new OffscreenCanvas(1, 1).getContext('2d')
  if (!surface) {
    const width = [...text].length * 0.6
    return { width, inkWidth: width, ascent: 0.8, descent: 0.2 }
  }
  surface.font = buildLabelCanvasFont(element, text)
  const measured = surface.measureText(text)
  const { width, actualBoundingBoxLeft: left, actualBoundingBoxRight: right } = measured
  return {
    width: width / 100,
    inkWidth: (Math.max(width, right) + Math.max(0, left)) / 100,
    ascent: (measured.fontBoundingBoxAscent ?? 80) / 100,
    descent: (measured.fontBoundingBoxDescent ?? 20) / 100,
  }
}

/** Worked out in dots and then scaled, so that every zoom shows the size that prints. */
export function getElementFontPx(element: LabelElement, pxPerMm: number, text: string): number {
  return (fontDots(element, text) * pxPerMm) / LABEL_DOTS_PER_MM
}

function fontDots(element: LabelElement, text: string): number {
  if (element.inline_font_dots !== undefined) return element.inline_font_dots
  const height = numberOf(element.height) * LABEL_DOTS_PER_MM
  const size = Math.min((numberOf(element.font_size) || 14) * DOTS_PER_POINT, TEXT_SHARE * height)
  if (!isAutoFitElement(element)) return Math.max(6, size)
  const width = numberOf(element.width) * LABEL_DOTS_PER_MM
  const inkWidth = text ? measureLabelText(element, text).inkWidth : 0
  return Math.max(0, Math.min(size, (height - 2) / LINE_HEIGHT, inkWidth ? (width - 2) / inkWidth : size))
}

/**
 * A face is fetched only for letters that it has, and until then a canvas silently draws and measures with another.
 * One that cannot be loaded is done without.
 */
export async function loadLabelFonts(texts: Iterable<readonly [LabelElement, string]>): Promise<void> {
  const lettersByFont = new Map<string, Set<string>>()
  for (const [element, text] of texts) {
    const font = buildLabelCanvasFont(element, text)
    const letters = lettersByFont.get(font) ?? new Set()
    for (const letter of text) letters.add(letter)
    lettersByFont.set(font, letters)
  }
  await Promise.allSettled(
    [...lettersByFont].map(([font, letters]) => globalThis.document?.fonts.load(font, [...letters].join(''))),
  )
}
