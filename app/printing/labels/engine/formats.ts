import {
  DEFAULT_BOX_PRICE_FORMAT,
  DEFAULT_DATE_FORMAT,
  LABEL_DATE_FORMATS,
} from '../../../../common/labels/catalogues'
import type { BarcodeTemplateElement } from '../../../../common/labels/template'
import { toCents } from '../../../../common/money'
import { readNumber } from '../../../../common/text/numbers'
import { formatApiDateNumeric } from '../../../../common/time/dateDisplay'
import { formatBusinessDateYmd } from '../../../../common/time/time'

/** Printers take these signs for the start of a command, and control bytes too. */
export const sanitizeZplText = (value: unknown) => String(value ?? '').replace(/[\^~\\\p{Cc}]/gu, ' ')

export const sanitizeZplLine = (value: unknown) => sanitizeZplText(value).replace(/\s+/g, ' ').trim()

const letters = new Intl.Segmenter()

/** Cuts between whole letters: a Sinhala or Tamil letter without its vowel sign is another letter. */
export function truncateWithEllipsis(text: string, longest: number): string {
  if (text.length <= longest) return text
  const end = letters.segment(text).containing(Math.max(0, longest - 3))?.index
  return `${text.slice(0, end)}...`
}

type PriceFields = Pick<BarcodeTemplateElement, 'type' | 'price_format' | 'price_prefix' | 'price_suffix'>

export function formatLabelPrice(amount: unknown, element: PriceFields): string {
  const rupees = readNumber(amount) ?? 0
  const isBox = element.type === 'text_box'
  const format = element.price_format || (isBox ? DEFAULT_BOX_PRICE_FORMAT : 'with_decimal')
  // By the cent first: a price worked out as 114.99999999999999 is sold for 115.
  const price = toCents(rupees) / 100
  const plain = format.startsWith('no_decimal') ? String(Math.floor(price)) : price.toFixed(2)
  const figure = format.endsWith('no_comma') ? plain : plain.replace(/\B(?=(\d{3})+(?!\d))/g, ',')
  return (element.price_prefix ?? (isBox ? '' : 'Rs.')) + figure + (element.price_suffix || '')
}

export function formatLabelDate(format: string | undefined, ymd = formatBusinessDateYmd()): string {
  const [YYYY = '', MM = '', DD = ''] = ymd.split('-')
  const parts: Record<string, string> = { YYYY, YY: YYYY.slice(-2), MM, DD }
  const known = LABEL_DATE_FORMATS.find(one => one === format) ?? DEFAULT_DATE_FORMAT
  return known.replace(/YYYY|YY|MM|DD/g, part => parts[part] ?? '')
}

/** What is no date, such as "6 months", prints as it is. */
export function formatLabelDateValue(value: unknown, format: string | undefined): string {
  if (!value) return ''
  const day = formatApiDateNumeric(value)
  return day ? formatLabelDate(format, day.split('.').reverse().join('-')) : String(value)
}
