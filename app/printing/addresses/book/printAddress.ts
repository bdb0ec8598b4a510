/*
 * Gives address and print records of differing shapes one form, and turns addresses back into what
 * the server takes. `fieldOf` reads the fields under their various names, and `capitals` makes
 * texts comparable for duplicates, suggestions and history. Nothing here touches storage or the
 * network.
 */
import type { AddressPayload } from '../../../../common/addresses/addressWire'

export interface Recipient {
  shopName: string
  street: string
  city: string
  phone: string
}

export interface PrintAddress extends Recipient {
  id: string | number
  /** The id that it had before the server knew it. By this it stays selected. */
  localId?: string
}

export interface PrintHistoryEntry {
  printedAt: string
  shopName: string
  phone: string
  boxCount: number
  startBox: number
  endBox: number
  /**
   * Empty when the print was logged without a server id.
   */
  addressId: string
}

export const NO_RECIPIENT: Recipient = { shopName: '', street: '', city: '', phone: '' }
export const MOST_PRINTS_KEPT = 500
/** Written by the standalone page, for every slot of the site. */
export const STANDALONE_ADDRESSES = 'tavro:addressPrinter:addresses:v1'
export const STANDALONE_HISTORY = 'tavro:addressPrinter:printHistory:v1'

/**
 * True for 12 and '12', false for 'local_…' and for undefined. The form of the id alone tells
 * whether an address still has to be handed over.
 */
export const isOnServer = (id: unknown) => /^\d+$/.test(String(id))

/**
 * Digits may come too, and now and then fewer characters than asked for. The slice starts at 2 to
 * leave out '0.'.
 */
export const randomLetters = (count: number) =>
  Math.random()
    .toString(36)
    .slice(2, 2 + count)
export const makeLocalAddressId = () => `local_${Date.now()}_${randomLetters(6)}`

export const capitals = (text: string) => text.trim().toUpperCase()
export const listIn = (stored: unknown): unknown[] => (Array.isArray(stored) ? stored : [])

/** Records of several ages call one field by different names. */
export function fieldOf(record: unknown, ...names: string[]): string {
  // `Reflect.get` throws on anything but an object; `Object` turns null into an empty one, so such
  // a record reads as blank.
  const values = names.map(name => Reflect.get(Object(record), name))
  // The first name that holds a value wins, even an empty text: { shop_name: '', shopName: 'A' }
  // gives ''.
  return String(values.find(value => value != null) ?? '').trim()
}

export function readRecipient(record: unknown): Recipient {
  return {
    shopName: fieldOf(record, 'shop_name', 'shopName', 'Shop Name'),
    street: fieldOf(record, 'street', 'Street'),
    city: fieldOf(record, 'city', 'City'),
    phone: fieldOf(record, 'Phone', 'phone'),
  }
}

/**
 * Ids come out as text, so they can be compared with ===. A record without one gets a new local id
 * at each call, which lasts only once it is stored.
 */
export function normalizePrintAddress(record: unknown): PrintAddress {
  return {
    id: fieldOf(record, 'id', 'local_id') || makeLocalAddressId(),
    localId: fieldOf(record, 'localId') || undefined,
    ...readRecipient(record),
  }
}

export function inCapitals({ shopName, street, city, phone }: Recipient): Recipient {
  return { shopName: capitals(shopName), street: capitals(street), city: capitals(city), phone: phone.trim() }
}

export function toPrintAddressPayload(recipient: Recipient): AddressPayload {
  const { shopName, ...rest } = inCapitals(recipient)
  return { shop_name: shopName, ...rest }
}

export function readHistoryEntry(record: unknown): PrintHistoryEntry {
  // A missing or unreadable number becomes 0, which the `||` below replaces.
  const whole = (...names: string[]) => Number.parseInt(fieldOf(record, ...names), 10) || 0
  const boxCount = whole('box_count', 'Box Count', 'boxCount', 'box count')
  // A record with 3 boxes and no start is read as boxes 1 to 3; with start 5 it ends at 5 + 3 - 1
  // = 7.
  const startBox = whole('start_box') || 1
  return {
    printedAt: fieldOf(record, 'Timestamp', 'printed_at', 'timestamp'),
    shopName: capitals(fieldOf(record, 'Shop Name', 'shop_name', 'shopName')),
    phone: fieldOf(record, 'Phone Number', 'Phone', 'phone', 'phone number'),
    boxCount,
    startBox,
    endBox: whole('end_box') || startBox + boxCount - 1,
    addressId: fieldOf(record, 'address_id'),
  }
}

/** Newest first, and once what both the server and the device hold. */
export function mergeHistories(entries: readonly PrintHistoryEntry[]): PrintHistoryEntry[] {
  // Of two entries with the same key the later one in the input stays.
  const once = new Map(entries.map(entry => [keyOfPrint(entry), entry]))
  // Times are compared as text. Prints logged together share one time, and among them the highest
  // end box comes first.
  return [...once.values()].sort((a, b) => b.printedAt.localeCompare(a.printedAt) || b.endBox - a.endBox)
}

export const keyOfPrint = ({ printedAt, shopName, startBox, boxCount }: PrintHistoryEntry) =>
  [printedAt, shopName, startBox, boxCount].join('_')

/** The same name, or the same street in the same city. */
export function isPossibleDuplicate(typed: Recipient, others: readonly Recipient[]): boolean {
  // Blank fields match nothing, so two addresses without a street are not alike for their city.
  // `others` must not hold the typed address itself, or it would be its own duplicate.
  const { shopName, street, city } = inCapitals(typed)
  return others
    .map(inCapitals)
    .some(
      other =>
        (shopName && other.shopName === shopName) ||
        (street && city && other.street === street && other.city === city),
    )
}

export function suggestFieldValues(
  field: keyof Recipient,
  typed: string,
  known: readonly Recipient[],
): string[] {
  const wanted = capitals(typed)
  if (!wanted) return []
  // The set drops values that differ only in case or outer blanks. 'an' then finds 'KANDY', since
  // a match may stand anywhere, and at most five are given in the order of `known`.
  const values = new Set(known.map(recipient => capitals(recipient[field])))
  return [...values].filter(value => value.includes(wanted)).slice(0, 5)
}
