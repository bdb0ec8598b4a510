import { plainText } from '../../../common/text/cleanText'
import { textsIn } from '../../../common/text/storedJson'
import { getCurrentUserContext } from '../../auth/scope'
import { deviceSetting } from '../../foundation/deviceSetting'
import { readRowsSince } from '../records/recordsSince'

const NOTES_HISTORY_LIMIT = 50
const LOOKS_BACK_MS = 366 * 86_400_000
/** What divided payments add to a note. */
const POSITION = /^payment \d+ of \d+$/i

const history = deviceSetting('transaction_notes_history', textsIn)

/** Each note once, in its first spelling. */
function distinct(notes: readonly string[]): string[] {
  const seen = new Set([''])
  return notes
    .filter(note => !seen.has(plainText(note)) && seen.add(plainText(note)))
    .map(note => note.trim())
}

export function addNoteToHistory(note: string): void {
  if (note.trim()) history.write(distinct([note, ...history.read()]).slice(0, NOTES_HISTORY_LIMIT))
}

/** The notes of the last year's transactions, the newest first, and then those typed on this device. */
export async function listKnownNotes(): Promise<string[]> {
  const { branch_id } = await getCurrentUserContext()
  const stored = await readRowsSince('transactions', branch_id ?? 0, Date.now() - LOOKS_BACK_MS)
  const parts = stored
    .reverse()
    .flatMap(({ notes, deleted_at }) => (notes && !deleted_at ? notes.split(' · ') : []))
  return distinct([...parts.filter(part => !POSITION.test(part.trim())), ...history.read()])
}

export function suggestNotes(known: readonly string[], typed: string): string[] {
  const text = plainText(typed)
  return known
    .filter(note => plainText(note).includes(text) && plainText(note) !== text)
    .slice(0, text ? 5 : 10)
}
