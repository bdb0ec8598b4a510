import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { close, drawer, exchange, fullscreen, lock, note, pause, print } from '../../ui/controls/icons'
import { openBillHistory } from '../bills/openBills'
import { handleKeyboardClear } from '../cart/typing'
import { handleHoldBill } from '../held/holding'
import { openCashDrawer, printLastBill } from '../payment/printing'
import { openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

export interface FunctionKey {
  id: string
  caption: string
  icon: string
  /** Missing: the till cannot do it yet, and the key keeps its number. */
  run?: () => void
  /** What else it does when it is held, and the words for both. */
  hold?: { hint: string; run: () => void }
  /** Why the cashier should press it soon. */
  reminder?: string
}

/** Hands on a keyboard, beside a mouse: there the keys F1 to F8 do what the buttons say. */
export const PRECISE_POINTER = '(hover: hover) and (pointer: fine)'
export const hasFunctionKeys = () => matchMedia(PRECISE_POINTER).matches

/** The action keys in the order of their numbers. Two of them are there while a register is open. */
export function functionKeys(till: Till): FunctionKey[] {
  const { bill, register, remindCashOut } = till.getState()
  const hasLines = bill.lines.length > 0
  const withRegister: FunctionKey[] = [
    {
      id: 'open-tokens',
      caption: hasLines ? 'Tokens' : 'All bills',
      icon: exchange,
      run: () => openBillHistory(till, hasLines ? 'tokens' : 'bills'),
    },
    {
      id: 'close-register',
      caption: 'Close register',
      icon: lock,
      run: () => openLayer(till, 'cashRegister', { mode: 'close' }),
      hold: {
        hint: 'Click: Close register | Long press: Cash out',
        run: () => openLayer(till, 'cashOut'),
      },
      reminder: remindCashOut ? 'Cash sales are above Rs. 50,000 — take a cash out.' : undefined,
    },
  ]
  return [
    { id: 'cash-drawer', caption: 'Open drawer', icon: drawer, run: () => void openCashDrawer() },
    { id: 'print-last', caption: 'Print last bill', icon: print, run: () => void printLastBill(till) },
    {
      id: 'hold-bill',
      caption: hasLines ? 'Hold bill' : 'Held bills',
      icon: pause,
      run: () => handleHoldBill(till),
    },
    ...(register.isOpen ? withRegister : []),
    { id: 'bill-history', caption: 'Bill history', icon: note, run: () => openBillHistory(till) },
    {
      id: 'fullscreen',
      caption: document.fullscreenElement ? 'Exit fullscreen' : 'Fullscreen',
      icon: fullscreen,
      // Phones have none.
      run: document.fullscreenEnabled ? toggleFullscreen : undefined,
    },
    { id: 'clear', caption: 'Clear cart / search', icon: close, run: () => void handleKeyboardClear(till) },
  ]
}

function toggleFullscreen(): void {
  const change = document.fullscreenElement
    ? document.exitFullscreen()
    : document.documentElement.requestFullscreen()
  change.catch(error => logCaughtError('[POS] Fullscreen toggle failed', error, { level: 'error' }))
}
