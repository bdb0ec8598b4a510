import { markUiActivity } from '../../storage/database/busy'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { clearSearch } from '../screen/openLayers'
import { changeBill, followBill, setSearchText, type Till } from '../screen/tillStore'
import { runCommand } from './commands'
import { handBack } from './handBack'
import { cancelEdit, resetBill } from './operations'

// The keypad and the keys that are typed outside a field: into the figure that is being entered, or else into the
// search bar, where "+", "-" and "%" are commands.

export function handleKeyboardInput(till: Till, key: string): void {
  markUiActivity()
  const { bill, entry } = till.getState()
  const text = entry.searchText
  if (entry.keypadTarget) {
    entry.keypadTarget.type(key)
    return
  }
  if (runCommand(till, text + key, 'keypad')) return
  // With a customer and no goods it is the amount that he pays on his account.
  const isAccountPayment = bill.customer !== null && bill.lines.length === 0 && /^\s*\d*\.?\d*\s*$/.test(text)
  setSearchText(till, isAccountPayment ? typeFigure(text.trim(), key) : text + key)
}

/** Adds a key to an amount: one point, no zeros in front. */
function typeFigure(text: string, key: string): string {
  if (key === '.') return text.includes('.') ? text : `${text || '0'}.`
  if (/[+%]/.test(key) && text) return text
  return text === '0' ? key : text + key
}

export function handleKeyboardBackspace(till: Till): void {
  const { keypadTarget, searchText } = till.getState().entry
  if (keypadTarget) keypadTarget.backspace()
  else setSearchText(till, searchText.slice(0, -1))
}

/** Empties what is being entered, and only when there is nothing of that, the bill. */
export async function handleKeyboardClear(till: Till): Promise<void> {
  const { bill, entry } = till.getState()
  if (entry.keypadTarget) return entry.keypadTarget.clear()
  if (entry.searchText.trim()) return clearSearch(till)
  if (bill.lines.length === 0) {
    // Left open, the edit would take the next customer's goods, and who was only looked up would owe them.
    if (bill.editingSale) cancelEdit(till)
    else if (bill.customer) changeBill(till, latest => ({ ...latest, customer: null }))
    return
  }
  const isSameBill = followBill(till)
  const isSure = await confirmDialog({
    title: 'Are you sure you want to clear the entire cart?',
    confirm: 'Yes, clear it',
    cancel: 'No',
    danger: true,
  })
  if (!isSure || !isSameBill()) return
  handBack(till, till.getState().bill.partialPayments)
  resetBill(till)
  clearSearch(till)
}
