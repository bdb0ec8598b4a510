import type { ExtractedField, ExtractedProduct } from '../../common/ai/extraction'
import { isCalendarDay } from '../../common/time/time'
import { parseJson } from './providers/port'

const WANTED: Record<ExtractedField, string> = {
  brand: 'the brand',
  product_name: 'what the product is, without brand and size',
  variant_name: 'its size, weight, colour or flavour',
  selling_price: 'the printed retail price, as a plain number',
  barcode: 'the digits under the bar code',
  manufacture_date: 'as YYYY-MM-DD',
  expiry_date: 'as YYYY-MM-DD',
  description: 'one short sentence for shoppers',
  category: 'the one of these that suits it, letter for letter:',
}

export const readingPrompt = (fields: readonly ExtractedField[], categories: readonly string[]) =>
  [
    'These photos show one product of a shop. Answer with one JSON object and nothing else.',
    'Leave out what you cannot read; never guess. Its members:',
    ...fields.map(
      field => `${field}: ${WANTED[field]}${field === 'category' ? ` ${JSON.stringify(categories)}` : ''}`,
    ),
  ].join('\n')

/** A model answers as it pleases, and a package may tell it to: only sound values of the asked fields come through. */
export function readProduct(answer: string, fields: readonly ExtractedField[]): ExtractedProduct {
  const given = readAnswerObject(answer)
  const found = fields.map(field => [field, readValue(field, given[field])]).filter(([, value]) => value)
  if (found.length > 0) return Object.fromEntries(found)
  return { _note: 'Nothing could be read from these photos.', _raw_response_preview: answer.slice(0, 200) }
}

/** The JSON object in an answer, whatever words stand around it. */
export function readAnswerObject(answer: string): Record<string, unknown> {
  return Object(parseJson(answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1)))
}

/** Empty where the model says in its own way that it does not know. */
export function readAnswerText(value: unknown): string {
  const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
  return /^(null|n\/a|unknown)$/i.test(text) ? '' : text
}

function readValue(field: ExtractedField, value: unknown): string | number | false {
  const text = readAnswerText(value)
  if (!text) return false
  // A photo may tell the model what to write, and the expression takes long for thousands of accents.
  if (field === 'selling_price') return readPrice(text.slice(0, 50))
  if (field === 'barcode') return readBarcode(text)
  if (field.endsWith('_date')) return isCalendarDay(text) && text
  return text.slice(0, field === 'description' ? 1000 : 200)
}

/** The last digit of an EAN or UPC follows from the others. Where it does not, one of them was misread. */
function readBarcode(text: string): string {
  const digits = text.replace(/\D/g, '').slice(0, 64)
  if (![8, 12, 13].includes(digits.length)) return digits
  const sum = [...digits].reduceRight(
    (sum, digit, place) => sum + Number(digit) * ((digits.length - place) % 2 ? 1 : 3),
    0,
  )
  return sum % 10 === 0 ? digits : ''
}

/** "Rs. 1,250.00" and "1250/=" are prices. "12,50" and "2 for 100" are not clear enough to sell by. */
export function readPrice(text: string): number | false {
  const figure = text.match(
    /^[^\d.-]*(?:(?<=\p{L}\p{M}*)\.\s*)?((?:\d{1,3}(?:,\d{3})+|\d{1,12})(?:\.\d+)?)\D*$/u,
  )?.[1]
  return figure !== undefined && Number(figure.replaceAll(',', ''))
}
