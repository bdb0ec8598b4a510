/*
 * Moves the mark over the result cards or the selection on the bill, and tells the key listener
 * whether the key was used up. The mark is an index in the till's state, while the number of cards
 * and columns is read from the page.
 */
import { selectLine } from '../cart/operations'
import { markedCustomer } from '../customer/selectCustomer'
import { isCustomerSearch } from '../customer/waiting'
import { runningRecheck } from '../recheck/checking'
import { shownLines } from '../recheck/recheck'
import { moveInRecheck } from '../recheck/recheckKeys'
import type { Till } from './tillStore'

/** The next card of a grid for an arrow key. The first press lands on the first card, which is what Enter then takes. */
function moveGridFocus(index: number, key: string, count: number, columns: number): number {
  if (!(count > 0)) return -1
  if (index < 0) return 0
  const steps: Record<string, number> = {
    ArrowRight: 1,
    ArrowLeft: -1,
    ArrowDown: Math.max(1, columns || 1),
    ArrowUp: -Math.max(1, columns || 1),
  }
  // Stops at the ends: with 10 cards in 4 columns, down from 7 gives 11, held at 9, and up from 2
  // gives -2, held at 0.
  return Math.max(0, Math.min(count - 1, index + (steps[key] ?? 0)))
}

function columnsOf(grid: Element | null): number {
  if (!grid) return 1
  const tracks = getComputedStyle(grid).gridTemplateColumns
  // The computed style lists a width per column: "200px 200px 200px" gives 3.
  return tracks === 'none' ? 1 : tracks.split(' ').length
}

/** An arrow key goes through the results where they are open, and otherwise up and down the bill. */
export function moveFocus(till: Till, key: string): boolean {
  const { entry, layers } = till.getState()
  const isPicking = isCustomerSearch(entry.searchText)
  if (isPicking || layers.some(({ name }) => name === 'searchResults')) {
    const grid = document.querySelector('.till-results__grid')
    const cards = grid?.children.length ?? 0
    const from = isPicking ? markedCustomer(till.getState()) : entry.resultFocus
    const resultFocus = moveGridFocus(from, key, cards, columnsOf(grid))
    till.setState({ entry: { ...entry, resultFocus } })
    showOnceDrawn('.till-card[data-focused]')
    return cards > 0
  }
  // False leaves the arrows to the browser, which moves the caret in the text.
  if (entry.searchText.trim()) return false
  if (runningRecheck(till.getState())) {
    moveInRecheck(till, key)
    showOnceDrawn('.till-row[aria-selected="true"]')
    return true
  }
  return /Up|Down/.test(key) && moveCartSelection(till, key === 'ArrowDown')
}

function moveCartSelection(till: Till, down: boolean): boolean {
  const { lines, selectedLine, recheck } = till.getState().bill
  const keys = shownLines(recheck, lines).map(line => line.cart_item_id)
  if (keys.length === 0) return false
  const at = keys.indexOf(selectedLine ?? '')
  // With no shown line selected, down starts at the first and up at the last.
  const next =
    at < 0 ? (down ? 0 : keys.length - 1) : Math.max(0, Math.min(keys.length - 1, at + (down ? 1 : -1)))
  selectLine(till, keys[next] ?? null)
  showOnceDrawn('.till-row[aria-selected="true"]')
  return true
}

function showOnceDrawn(selector: string): void {
  // Until the change is drawn, the selector could still find the element marked before.
  requestAnimationFrame(() => {
    document.querySelector(selector)?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  })
}
