/*
 * Brings what was read from cheque photos into the entry. A single cheque fills the form, while
 * several become rows that are reviewed one by one; rows stay null as long as the form holds the
 * cheque. What the user has touched in the meantime outranks the reading, so typing while the
 * photos are being read loses nothing. Each action returns a new entry, and photoIndex ties a row
 * to its photo by position.
 */
import { matchKnownBank } from '../../../../../common/banks/knownBanks'
import { MAX_CHEQUES_PER_PHOTO, type ReadCheque } from '../../../../../common/ledger/chequeScan'
import { readNumber } from '../../../../../common/text/numbers'
import { OTHER_BANK_VALUE } from '../../../../data/banks/bankChoices'
import type { PhotoReading } from '../../../../data/banks/scanCheques'
import type { ChequeReviewRow, Entry, Scan, Values } from './entry'

export type ScanAction =
  | { do: 'showPhotos'; photos: readonly string[] }
  | { do: 'takeReadings'; readings: readonly PhotoReading[] }
  | { do: 'addCheque'; photoIndex: number }
  | { do: 'changeCheque'; id: number; changes: Partial<ChequeReviewRow> }
  | { do: 'removeCheque'; id: number }

/**
 * The content alone; id and photoIndex are added when it becomes a row.
 */
type Cheque = Omit<ChequeReviewRow, 'id' | 'photoIndex'>

export function reduceScan(entry: Entry, scan: Scan, action: ScanAction): Entry {
  // While there are no rows the form's cheque stands in as row 0, so that adding a second one
  // keeps the first.
  const rows = scan.rows ?? [{ ...chequeOfForm(entry.values), id: 0, photoIndex: 0 }]
  const withRows = (rows: readonly ChequeReviewRow[]) => ({ ...entry, scan: { ...scan, rows } })
  switch (action.do) {
    case 'showPhotos': {
      // Blanks and doubles are dropped for the entry's own photos only. The scan keeps its list as
      // given, since photoIndex counts positions in it.
      const photos = [...new Set([...action.photos.filter(Boolean), ...entry.photos])]
      return { ...entry, photos, scan: { ...scan, photos: action.photos } }
    }
    case 'takeReadings':
      return takeReadings(entry, scan, action.readings)
    case 'addCheque': {
      const { photoIndex } = action
      if (isPhotoFull(scan, photoIndex)) return entry
      // One above the highest id present, so ids 0 and 2 are followed by 3. The extra 0 keeps an
      // emptied list from yielding minus infinity.
      const id = Math.max(0, ...rows.map(row => row.id)) + 1
      return withRows([...rows, { ...chequeOfReading(), id, photoIndex }])
    }
    case 'changeCheque':
      return withRows(rows.map(row => (row.id === action.id ? { ...row, ...action.changes } : row)))
    case 'removeCheque':
      // Removing the last row leaves an empty list and not null, so the form's cheque does not
      // come back as a row.
      return withRows(rows.filter(row => row.id !== action.id))
  }
}

export const isPhotoFull = ({ rows }: Scan, photoIndex: number) =>
  (rows ?? []).filter(row => row.photoIndex === photoIndex).length >= MAX_CHEQUES_PER_PHOTO

const chequeOfForm = (values: Values): Cheque => ({
  bank: values.cheque_bank_dropdown,
  otherBank: values.cheque_bank_other,
  number: values.check_number,
  date: values.date,
  amount: values.amount,
})

function chequeOfReading(read?: ReadCheque): Cheque {
  const name = read?.bank_name ?? ''
  const known = matchKnownBank(name)
  // A name that matches no known bank is kept as free text under the other option. An empty name
  // must not select that option.
  return {
    bank: known ?? (name && OTHER_BANK_VALUE),
    otherBank: known ? '' : name,
    number: read?.cheque_number ?? '',
    date: read?.cheque_date ?? '',
    amount: readNumber(read?.amount_lkr),
  }
}

/**
 * Two photos count as several even if one of them shows no cheque.
 */
const hasSeveral = (readings: readonly PhotoReading[]) =>
  readings.length > 1 || readings.some(({ cheques }) => cheques.length > 1)

export function describeReadings(readings: readonly PhotoReading[]): Pick<Scan, 'message' | 'isIncomplete'> {
  const cheques = readings.flatMap(reading => reading.cheques)
  // A warning on any photo or a single empty field is enough.
  const isIncomplete =
    readings.some(({ warning }) => warning) || cheques.some(cheque => Object.values(cheque).includes(''))
  if (hasSeveral(readings)) {
    const advice = isIncomplete
      ? 'Check the photos and fill in missing details.'
      : 'Review each cheque against its photo.'
    return { isIncomplete, message: `${countCheques(cheques.length)} found. ${advice}` }
  }
  // With one photo its own warning is more exact than the general sentence and goes first.
  const message = isIncomplete
    ? readings[0]?.warning || 'Some cheque fields could not be read. Enter them from the photo.'
    : 'Cheque details filled in. Review them against the photo.'
  return { isIncomplete, message }
}

export const countCheques = (count: number) => `${count} ${count === 1 ? 'cheque' : 'cheques'}`

function takeReadings(entry: Entry, before: Scan, readings: readonly PhotoReading[]): Entry {
  const scan = { ...before, ...describeReadings(readings), warnings: readings.map(({ warning }) => warning) }
  const first = withTouched(chequeOfReading(readings[0]?.cheques[0]), entry.values, scan.touched)
  if (hasSeveral(readings)) {
    // A photo without a cheque still gets a blank row to fill in, which the message does not
    // count: photos with 2 and 0 cheques make 3 rows and "2 cheques found". Ids run on across the
    // photos, and only row 0 takes over what was typed in the form.
    const rows = readings
      .flatMap(({ cheques }, photoIndex) =>
        (cheques.length > 0 ? cheques : [undefined]).map(read => ({ ...chequeOfReading(read), photoIndex })),
      )
      .map((row, id) => ({ ...row, ...(id === 0 && first), id }))
    return { ...entry, scan: { ...scan, rows } }
  }
  // If the user has left Check, message and warnings are kept but the form is not overwritten.
  if (entry.values.payment_method !== 'Check') return { ...entry, scan }
  // Set directly, so the amount does not run through the rules of reduceEntry. A touched
  // payment_method means that Check was left and chosen again; the form's date then stands.
  const values = {
    ...entry.values,
    cheque_bank_dropdown: first.bank,
    cheque_bank_other: first.otherBank,
    check_number: first.number,
    amount: first.amount,
    ...(!scan.touched.includes('payment_method') && { date: first.date }),
  }
  return { ...entry, scan, values }
}

function withTouched(read: Cheque, values: Values, touched: readonly string[]): Cheque {
  const { bank, otherBank, number, date, amount } = chequeOfForm(values)
  // Touching either bank field keeps both, because the choice and its free text belong together.
  return {
    ...read,
    ...(touched.includes('date') && { date }),
    ...(touched.includes('amount') && { amount }),
    ...(touched.includes('check_number') && { number }),
    ...(touched.some(field => field.startsWith('cheque_bank_')) && { bank, otherBank }),
  }
}
