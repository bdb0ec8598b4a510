/*
 * Keeps the address book, the print history and the last box counts in localStorage. A change to
 * the book reads the stored list, alters it and stores it whole again, with positions left out
 * since they are just the place in the list. Updates and deletions first pass through
 * requireAsDrawn, so they act on the address that the user sees.
 */
import { printTime } from '../../../../common/addresses/addressWire'
import { Refusal } from '../../../../common/refusal'
import { readJsonSetting, readRecordSetting, readSetting } from '../../../foundation/settingsStore'
import {
  capitals,
  listIn,
  MOST_PRINTS_KEPT,
  type Recipient,
  readHistoryEntry,
  readRecipient,
  STANDALONE_ADDRESSES,
  STANDALONE_HISTORY,
} from '../book/printAddress'
import { addressKeyOf } from '../sheets/cells'

// The standalone page has no sign-in and no server: all that it knows lies in this browser. A full storage throws.

const BOX_NUMBERS = 'tavro:addressPrinter:boxNumbers:v1'
const EARLIER_BOX_NUMBERS = 'addressBoxNumbers'

/** An address is known by its position in the book. */
export type PlacedAddress = Recipient & { position: number }
export type Parcel = PlacedAddress & { copies: number }

const store = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value))

export const localGetAddresses = (): PlacedAddress[] =>
  listIn(readJsonSetting(STANDALONE_ADDRESSES)).map((record, position) => ({
    ...readRecipient(record),
    position,
  }))

/**
 * Name, street and city are stored in capitals, the phone as it was given.
 */
function localSaveAddresses(list: readonly Recipient[]): void {
  const records = list.map(({ shopName, street, city, phone }) => ({
    'Shop Name': capitals(shopName),
    Street: capitals(street),
    City: capitals(city),
    Phone: phone,
  }))
  store(STANDALONE_ADDRESSES, records)
}

/** Another window may have moved the records since this one was drawn: its position would then name somebody else. */
export function requireAsDrawn(drawn: PlacedAddress): PlacedAddress[] {
  const list = localGetAddresses()
  // Position and texts are compared together as JSON. If BOB was drawn at 1 and CARL stands there
  // now, or nobody does, this throws before anything is written.
  if (JSON.stringify(list[drawn.position]) !== JSON.stringify(drawn)) throw new Refusal('ADDRESS NOT FOUND')
  return list
}

export const localSaveAddress = (address: Recipient) => localSaveAddresses([...localGetAddresses(), address])

export const localUpdateAddress = (drawn: PlacedAddress, address: Recipient) =>
  localSaveAddresses(requireAsDrawn(drawn).map(one => (one.position === drawn.position ? address : one)))

export const localDeleteAddress = (drawn: PlacedAddress) =>
  localSaveAddresses(requireAsDrawn(drawn).filter(one => one.position !== drawn.position))

/**
 * The name is put in capitals because the book stores its names that way.
 */
export const localGetPrintHistoryForShop = (shopName: string) =>
  listIn(readJsonSetting(STANDALONE_HISTORY))
    .map(readHistoryEntry)
    .filter(entry => entry.shopName === capitals(shopName))

export function localLogPrint(parcels: readonly Parcel[]): void {
  const Timestamp = printTime(Intl.DateTimeFormat().resolvedOptions().timeZone)
  const records = parcels
    .toSorted((a, b) => b.position - a.position)
    .map(({ copies, shopName, phone }) => ({
      Timestamp,
      'Box Count': copies,
      'Shop Name': shopName,
      'Phone Number': phone,
    }))
  // New records go to the front, so the cut at MOST_PRINTS_KEPT drops the oldest.
  store(
    STANDALONE_HISTORY,
    [...records, ...listIn(readJsonSetting(STANDALONE_HISTORY))].slice(0, MOST_PRINTS_KEPT),
  )
}

export function noteLastBoxes(parcels: readonly Parcel[]): void {
  // The earlier key is read until the new one exists; the first write then carries its numbers
  // over.
  const known = readRecordSetting(readSetting(BOX_NUMBERS) === null ? EARLIER_BOX_NUMBERS : BOX_NUMBERS)
  // The page calls this once the print has been sent, so a full storage gives a warning here and
  // not an error.
  try {
    store(BOX_NUMBERS, {
      ...known,
      ...Object.fromEntries(parcels.map(parcel => [addressKeyOf(parcel), parcel.copies])),
    })
  } catch (error) {
    console.warn('The last box numbers could not be stored:', error)
  }
}
