import { readNumber } from '../text/numbers'
import {
  type BackgroundId,
  type BackgroundsByAmount,
  isBackgroundId,
  voucherAmountKey,
  voucherBackgroundPalette,
} from './backgrounds'

const DEFAULT_FOOTER = 'Present this voucher at checkout. Not exchangeable for cash.'
export const LONGEST_FOOTER = 180

/** Lengths are millimetres. */
export interface VoucherPrintStyle {
  gap: number
  margin: number
  /** Tells a margin of 5 that somebody chose from the former default. */
  cellSize: 2
  borderOn: boolean
  borderWidth: number
  borderColor: string
  qrStyle: 'rounded' | 'dots' | 'square'
  qrColor: string
  qrPlate: boolean
  logoTransparent: boolean
}

/** A field of the card as it is stored: any of its values may be missing or unusable. */
export type StoredElement = Readonly<Record<string, unknown>>

/** How the printed vouchers of a business look. */
export interface VoucherPrintSettings {
  byAmount: BackgroundsByAmount
  /** Empty for the default layout. */
  elements: readonly StoredElement[]
  logo: string
  /** A picture in place of all built-in backgrounds. */
  background: string
  /** For an amount without a background of its own. It stays on the device. */
  defaultId: BackgroundId
  footer: string
  style: VoucherPrintStyle
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const fieldsOf = (value: unknown) => (isRecord(value) ? value : {})

/** Pictures are written into the styles of pages, so nothing else may pass for one. */
export const isEmbeddedPicture = (value: unknown): value is string =>
  typeof value === 'string' && /^data:image\/(png|jpeg|webp|gif);base64,[A-Za-z0-9+/]+=*$/.test(value)

export const clamped = (value: unknown, least: number, most: number, fallback: number) =>
  Math.min(most, Math.max(least, readNumber(value) ?? fallback))

export function cleanColor(value: unknown, fallback: string): string {
  const text = typeof value === 'string' ? value.trim().toLowerCase() : ''
  return /^#[0-9a-f]{6}$/.test(text) ? text : fallback
}

const oneLine = (value: unknown) =>
  typeof value === 'string' ? value.replace(/\s+/g, ' ').trim().slice(0, LONGEST_FOOTER).trim() : ''

function normalizeVoucherPrintStyle(stored: unknown): VoucherPrintStyle {
  const style = fieldsOf(stored)
  const margin = clamped(style.margin, 0, 20, 15)
  return {
    gap: clamped(style.gap, 0, 12, 0),
    margin: !style.cellSize && Math.abs(margin - 5) <= 0.051 ? 15 : margin,
    cellSize: 2,
    borderOn: style.borderOn === true,
    borderWidth: clamped(style.borderWidth, 0.1, 3, 0.3),
    borderColor: cleanColor(style.borderColor, '#ffffff'),
    qrStyle: style.qrStyle === 'dots' || style.qrStyle === 'square' ? style.qrStyle : 'rounded',
    qrColor: cleanColor(style.qrColor, '#111111'),
    qrPlate: style.qrPlate !== false,
    logoTransparent: style.logoTransparent !== false,
  }
}

export function cleanPrintSettings(stored: unknown): VoucherPrintSettings {
  const { byAmount, elements, logo, background, defaultId, footer, style } = fieldsOf(stored)
  const amounts = Object.entries(fieldsOf(byAmount)).flatMap(([amount, id]) =>
    voucherAmountKey(amount) && isBackgroundId(id) ? [[voucherAmountKey(amount), id] as const] : [],
  )
  return {
    byAmount: Object.fromEntries(amounts),
    elements: Array.isArray(elements) ? elements.filter(isRecord) : [],
    logo: isEmbeddedPicture(logo) ? logo : '',
    background: isEmbeddedPicture(background) ? background : '',
    defaultId: voucherBackgroundPalette(defaultId).id,
    footer: oneLine(footer) || DEFAULT_FOOTER,
    style: normalizeVoucherPrintStyle(style),
  }
}

export function toServerPrintSettings({ byAmount, defaultId: _, ...same }: VoucherPrintSettings) {
  return { by_amount: byAmount, ...same }
}

/** What the business has emptied is emptied here too. Only where it never saved a design does the device's stand. */
export function mergeServerPrintSettings(
  device: VoucherPrintSettings,
  answer: unknown,
): VoucherPrintSettings {
  const given = fieldsOf(answer)
  const server = cleanPrintSettings({ ...given, byAmount: given.by_amount })
  const own = { byAmount: { ...device.byAmount, ...server.byAmount }, defaultId: device.defaultId }
  if (given.updated_at) return { ...server, ...own }
  return {
    ...own,
    elements: server.elements.length > 0 ? server.elements : device.elements,
    logo: server.logo || device.logo,
    background: server.background || device.background,
    footer: oneLine(given.footer) || device.footer,
    style: isRecord(given.style) ? server.style : device.style,
  }
}

/** One of the six cells of an A4 sheet that lies on its side. */
export const voucherCellSize = ({ margin, gap }: VoucherPrintStyle) => ({
  width: (297 - 2 * margin - gap) / 2,
  height: (210 - 2 * margin - 2 * gap) / 3,
})
