import { sumOf } from '../money'
import { cutText } from '../text/cleanText'
import { readNumber } from '../text/numbers'
import { readStoredJson, readStoredList } from '../text/storedJson'
import { isBeyondReach } from '../time/time'
import { FIELD_FORMS } from './fieldForms'
import { LONGEST_ID } from './ids'

/** Far more than anybody types. Pictures and lists that are kept as text are longer. */
export const LONGEST_TEXT = 20_000
const HOLDS_PICTURE = /photo|image|picture|^nic_/
const IS_SEARCHED = /(^|_)id$|^(closed_stretch|posting_key|register_number|sale_number|item_code)$/
const HOLDS_TIME = /(^|_)(date|at)$|^clock_(in|out)$/

type Fields = Record<string, unknown>

const read = (text: string) => new Map(text.split(' ').map(one => one.split(':') as [string, string]))
const { carried, ...KIND_FORMS } = FIELD_FORMS
const FORMS = new Map(Object.entries(KIND_FORMS).map(([kind, text]) => [kind, read(text)]))
/** The lists and structures of each kind whose entries declare fields. */
const HELD = new Map<string, string[]>()
for (const [kind = '', name] of [...FORMS.keys()].map(key => key.split('.')))
  if (name) HELD.set(kind, [...(HELD.get(kind) ?? []), name])
/** Ids and times, which devices write as numbers and as text. */
const CARRIED = new Map([...read(carried).keys()].map(name => [name, 'nty']))
/** What lists draw of kinds that declare no fields: held bills, movements of goods, refunds. */
const DRAWN = read(
  'bill_number:t customer_name:t customer_phone:t item_code:t movement_type:t notes:t product_name:t reason:t sale_number:t status:t stock_remove_category:t stock_remove_return_status:t supplier_name:t variant_name:t',
)

/**
 * The record with every declared field in the form that it has: an object where a text belongs would close each page
 * that draws it, on every device of the shop, and so would a day in the year 275760. What older devices have written in
 * another form stays as it is, and so do fields that nobody here knows.
 */
export function soundRecord<Row extends object>(kind: string, given: Row): Row {
  const record = withoutNumbers(given)
  const forms = FORMS.get(kind) ?? DRAWN
  const changes: Fields = {}
  for (const [name, value] of Object.entries(record)) {
    if (typeof value === 'string' && isNone(name, value)) {
      changes[name] = null
      continue
    }
    const form = CARRIED.get(name) ?? forms.get(name)
    if (form === undefined || value === null || value === undefined) continue
    const sound = isLongNumber(name, form, value)
      ? readNumber(value)
      : soundValue(form, value, HOLDS_PICTURE.test(name))
    if (sound !== value) changes[name] = sound
  }
  return Object.keys(changes).length > 0 ? { ...record, ...changes } : record
}

/** In letters. Whoever reads only the beginning of a longer text would find another number, or another time. */
const LONGEST_FIGURE = 99
const HOLDS_NAME = /(^|_)(id|by|ref|batch|status)$/
const isLongNumber = (name: string, form: string, value: unknown) =>
  form.includes('n') && typeof value === 'string' && value.length > LONGEST_FIGURE && !HOLDS_NAME.test(name)

/** Each copy of `{ "1022": 1 }` has room for a thousand values. Such names come first, and no field has one. */
function withoutNumbers<Row extends object>(record: Row): Row {
  for (const name in record) {
    if (!/^\d+$/.test(name)) return record
    return Object.fromEntries(Object.entries(record).filter(([one]) => !/^\d+$/.test(one))) as Row // fields of it
  }
  return record
}

/** No id or number that a device has made, and no time. */
const isNone = (name: string, text: string) =>
  (text.length > LONGEST_ID && IS_SEARCHED.test(name)) ||
  (HOLDS_TIME.test(name) && (text.length > LONGEST_FIGURE || isBeyondReach(text)))

/** The same with what its lists and structures hold. */
export function soundWhole<Row extends object>(kind: string, record: Row): Row {
  const sound = soundRecord(kind, record)
  const changes: Fields = {}
  for (const name of HELD.get(kind) ?? []) {
    const held = readStoredJson((sound as Fields)[name]) // any record, by the name of a field
    if (!held) continue
    const entries = [held].flat()
    const soundEntries = entries.map(entry =>
      isObject(entry) ? soundRecord(`${kind}.${name}`, entry) : entry,
    )
    if (soundEntries.some((entry, index) => entry !== entries[index]))
      changes[name] = Array.isArray(held) ? soundEntries : soundEntries[0]
  }
  return Object.keys(changes).length > 0 ? { ...sound, ...changes } : sound
}

/** The entries of a list that no kind declares, such as the lines of a held bill, each in the form of `kind`. */
export const readSoundList = <Entry extends object>(kind: string, stored: unknown): Entry[] =>
  readStoredList<Entry>(stored).map(entry => soundRecord(kind, entry))

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null

/** In `form`: t for text, n for number, y for yes or no, l for a list, s for a structure. */
function soundValue(form: string, value: unknown, holdsPicture: boolean): unknown {
  const isTyped = /[tny]/.test(form)
  if (Array.isArray(value)) return form.includes('l') ? value : null
  if (typeof value === 'object') return form.includes('s') ? value : null
  if (typeof value !== 'string') return /[ny]/.test(form) ? value : form === 't' ? String(value) : null
  const mayBeLong = (holdsPicture && value.startsWith('data:')) || (/[ls]/.test(form) && isStoredList(value))
  if (value.length > LONGEST_TEXT && !mayBeLong) return cutText(value, LONGEST_TEXT)
  // Its beginning says what it says.
  if (isTyped) return value.length > LONGEST_ID ? value.trimStart() : value
  if (/^\s*[[{]/.test(value)) return value
  // Older records hold a single picture without its list.
  return form === 'l' && value !== '' ? [value] : null
}

/** What only begins like one is a text, and takes a page as long as one. */
const isStoredList = (text: string) => /^[[{]/.test(text) && Boolean(readStoredJson(text))

export const MOST_BYTES = 1_000_000
const MOST_WITH_PICTURES = 4_000_000
const EMBEDDED = /data:[^"\\]*/g

/** Lists and structures take far more memory than their letters. */
const MOST_HELD = 40_000

/** Without its pictures, no record is nearly as large. Older devices send a list of them as text. */
export function isTooLarge(record: object): boolean {
  const json = JSON.stringify(record).replace(EMBEDDED, '')
  return json.length > MOST_BYTES || countHeld(json) > MOST_HELD
}

/** Lists that came as text are read again and again, and no bill has nearly as much in them. */
export function hasRichTexts(record: object): boolean {
  if (JSON.stringify(record).length <= MOST_HELD) return false
  let held = 0
  JSON.stringify(record, (_name, value) => {
    if (typeof value === 'string' && /^\s*[[{]/.test(value)) held += countHeld(value)
    return value
  })
  return held > MOST_HELD
}

/** In a text that holds another one the brackets of that may be escaped. */
const countHeld = (json: string) =>
  json.replace(/u00[57]b/gi, '[').replace(/[^[{]+/g, '').length + json.replace(/[^,]+/g, '').length / 4

/**
 * Devices upload pictures and send their addresses. Where an older one sends many inside a record, it costs the pictures:
 * every edit would bring them to all devices anew.
 */
export function withoutManyPictures<Sent extends Fields>(record: Sent, most = MOST_WITH_PICTURES): Sent {
  if (JSON.stringify(record).length <= most) return record
  const others = Object.entries(record).filter(([name]) => !HOLDS_PICTURE.test(name))
  return JSON.parse(JSON.stringify(Object.fromEntries(others)).replace(EMBEDDED, ''))
}

/** Nothing that is entered has nearly as many fields, and each look at tens of thousands takes as long as a whole day's sales. */
const MOST_NAMES = 300

export function withFewNames(given: Fields): Fields {
  const record = withoutNumbers(given)
  const names = Object.keys(record)
  if (names.length <= MOST_NAMES) return record
  return Object.fromEntries(names.slice(0, MOST_NAMES).map(name => [name, record[name]]))
}

/** Read by hundreds: all that was paid or moved, whoever has a telephone number, and bank accounts. */
const READ_TOGETHER = [
  'sales',
  'sale_items',
  'transactions',
  'customer_payments',
  'expenses',
  'customers',
  'bank_account_profiles',
]
const MOST_TOGETHER = 20_000
/** Of fields that nobody here knows, and of what they hold. A newer version may send some. */
const MOST_UNKNOWN = 200
/** What a bill was before its edit has its own lines, and as many other fields as a bill. */
const MOST_OF_LINES = 1_000_000
const MOST_FIELDS = 100
/** A company may buy hundreds at once. */
const MOST_OF_VOUCHERS = 200_000
/** Of a field that is known here, once the record is larger. */
const SHORT = 1000
const mostOf = (form: string) => (form.includes('l') ? MOST_TOGETHER : SHORT)

const isTyped = (value: unknown): value is string => typeof value === 'string' && !isStoredList(value)

/** About the bytes that it takes once it is read: an empty list comes as two letters. */
function sizeOf(value: unknown): number {
  const json = JSON.stringify(value ?? null)
  return json.length + 50 * json.replace(/[^[{]+/g, '').length
}

/** In a text that somebody has typed, brackets are letters. */
const sizeOfField = (value: unknown) => (isTyped(value) ? value.length : sizeOf(value))

/** In memory each takes ten times its letters, and tens of thousands of records are read together. */
const countNames = (value: unknown) => JSON.stringify(value ?? null).match(/":/g)?.length ?? 0

/** Nothing that is entered at a till comes near. With more, only what is known and short stays, and the lines. */
function withinReason(
  formOf: (name: string) => string | undefined,
  record: object,
  changes: Fields,
  sent: Fields,
) {
  const { items, original_bill_data, gift_vouchers, gift_voucher_sales, ...others }: Fields = {
    ...record,
    ...changes,
  }
  const unknown = Object.fromEntries(Object.entries(others).filter(([name]) => !formOf(name)))
  const sizeOfAll = (fields: Fields) => sumOf(Object.values(fields), sizeOfField)
  const isLong =
    (sizeOf(others) > MOST_TOGETHER && sizeOfAll(others) > MOST_TOGETHER) ||
    countNames(unknown) > MOST_UNKNOWN
  const isKept = ([name, value]: [string, unknown]) => {
    if (!(name in sent) || name === 'items' || name === 'original_bill_data') return true
    if (name === 'gift_vouchers' || name === 'gift_voucher_sales') return sizeOf(value) <= MOST_OF_VOUCHERS
    const form = formOf(name)
    return !isLong || (form !== undefined && (isTyped(value) || sizeOf(value) <= mostOf(form)))
  }
  const excess = isLong ? sizeOfAll(others) - sizeOfAll(unknown) - MOST_TOGETHER : 0
  /** Of a note that fills pages as much stays as there is room for. */
  const cut = ([name, value]: [string, unknown]) =>
    name in sent && isTyped(value) && value.length > SHORT
      ? [name, cutText(value, Math.max(SHORT, value.length - excess))]
      : [name, value]
  const entries = Object.entries(changes).filter(isKept)
  const kept: Fields = Object.fromEntries(excess > 0 ? entries.map(cut) : entries)
  if (sizeOf(kept.original_bill_data) <= MOST_TOGETHER) return kept
  const { items: lines = [], edits, ...original } = Object(readStoredJson(kept.original_bill_data))
  const short = Object.entries(original).filter(([, value]) => sizeOf(value) <= 1000)
  return {
    ...kept,
    original_bill_data: {
      ...Object.fromEntries(short.slice(0, MOST_FIELDS)),
      ...(edits && { edits }),
      items: sizeOf(lines) <= MOST_OF_LINES ? lines : [],
    },
  }
}

/**
 * What is stored of a new record or an edit. Fields that nobody here knows are kept, but they would let a record grow
 * without an end: one that is too large takes of those that were `sent` only what a text may hold.
 */
export function withinSize(kind: string, record: object, changes: Fields, sent: Fields): Fields {
  // Bills that are put aside have the lists of a sale, and the other kinds that declare nothing have no long ones.
  const forms = FORMS.get(kind) ?? FORMS.get('sales')
  const formOf = (name: string) => forms?.get(name) ?? CARRIED.get(name)
  if (READ_TOGETHER.includes(kind)) return withinReason(formOf, record, changes, sent)
  if (!forms || sizeOf({ ...record, ...changes }) <= MOST_BYTES) return changes
  const unknown = Object.entries(record).filter(([name]) => !formOf(name))
  let room = LONGEST_TEXT - sizeOf(unknown)
  const kept = Object.entries(changes).filter(([name, value]) => {
    if (!(name in sent)) return true
    // What many edits bring to one list adds up, though each is short.
    if (formOf(name)) return !isTooLarge([value])
    const size = sizeOf([name, value])
    if (size > room) return false
    room -= size
    return true
  })
  return Object.fromEntries(kept)
}
