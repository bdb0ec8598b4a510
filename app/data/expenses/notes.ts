/*
 * Gathers notes to offer for an expense from two sources: a device setting with what was typed
 * here, and the stored expenses. `buildExpenseNoteSuggestions` splits the joined list by position,
 * so it relies on the order that `listExpenseNotes` gives.
 */
import { textsIn } from '../../../common/text/storedJson'
import { getCurrentUserContext, matchesScope } from '../../auth/scope'
import { deviceSetting } from '../../foundation/deviceSetting'
import { getAllByIndex } from '../../storage/reads/queries'
import { type Expense, expenseCreatedMs } from './expenses'

const MOST_KEPT = 50
const MOST_OFFERED = 5

const history = deviceSetting('expense_notes_history', textsIn)

/** The first spelling of each stays. */
function uniqueNotesIgnoringCase(notes: readonly string[]): string[] {
  // A Map keeps the order of insertion: 'Tea', 'A', 'tea' become 'Tea', 'A'.
  const unique = new Map<string, string>()
  for (const note of notes.map(text => text.trim()))
    if (note && !unique.has(note.toLowerCase())) unique.set(note.toLowerCase(), note)
  return [...unique.values()]
}

/**
 * The new note goes in front, so typing an old one again moves it to the top in its new spelling.
 * Beyond the limit the oldest drop out.
 */
export function addExpenseNotesToHistory(note: string): void {
  history.write(uniqueNotesIgnoringCase([note, ...history.read()]).slice(0, MOST_KEPT))
}

/** What was typed on this device, then the notes of all branches; the newest first. */
export async function listExpenseNotes(): Promise<string[]> {
  const { business_id } = await getCurrentUserContext()
  const notes = (await getAllByIndex<Expense>('tables', 'table', 'expenses'))
    .filter(expense => expense.notes && !expense.deleted_at && matchesScope(expense, business_id, null))
    .map(expense => ({ note: String(expense.notes), ms: expenseCreatedMs(expense) }))
    .sort((a, b) => b.ms - a.ms)
  return uniqueNotesIgnoringCase([...history.read(), ...notes.map(({ note }) => note)])
}

/** The latest notes, and older ones that hold what is being typed. */
export function buildExpenseNoteSuggestions(notes: readonly string[], typed: string) {
  const query = typed.trim().toLowerCase()
  // A note equal to the query is left out, as it has nothing to add.
  const completes = (note: string) => note.toLowerCase().includes(query) && note.toLowerCase() !== query
  return {
    recent: notes.slice(0, MOST_OFFERED),
    suggestions: query ? notes.slice(MOST_OFFERED).filter(completes).slice(0, MOST_OFFERED) : [],
  }
}
