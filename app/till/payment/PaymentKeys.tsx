import './payment.css'
import { useStore } from 'zustand'
import type { PaymentMethod } from '../../data/registers/methodRules'
import { Kbd } from '../../ui/controls/Kbd'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { PRECISE_POINTER } from '../keypad/functionKeys'
import { usePress } from '../keypad/usePress'
import { recheckHold } from '../recheck/checking'
import type { LayerName } from '../screen/layerNames'
import type { Till } from '../screen/tillStore'
import { MethodIcon } from './MethodIcon'
import { PaymentGuide } from './PaymentGuide'
import { payBill } from './payBill'
import { opensDrawer, shortcutKeyLabel } from './paymentKeys'
import { openCashDrawer } from './printing'
import { useKeyGrid } from './useKeyGrid'

/**
 * These leave the keys in reach. One pressed beside them would pay past the amount or discount that is typed there, or
 * without the goods that are being chosen.
 */
const SHEETS: readonly LayerName[] = [
  'payment',
  'billDiscount',
  'charges',
  'newItem',
  'customValue',
  'sharedCode',
  'allItems',
  // The second half of a double press would pay the bill that waits behind the first one.
  'saleComplete',
]

/** One key for each way to pay. Tapped it pays and prints, held it pays without paper. */
export function PaymentKeys({ till }: { till: Till }) {
  const methods = useStore(till, state => state.paymentMethods)
  const isForAccount = useStore(till, ({ bill }) => bill.lines.length === 0 && bill.customer !== null)
  return (
    <div className="till-pay" style={useKeyGrid(till)}>
      <div className="till-pay__keys">
        {methods.map((method, position) => (
          <MethodKey key={method.method_code} till={till} method={method} isFirst={position === 0} />
        ))}
      </div>
      <div className="till-pay__hint">
        {isForAccount ? (
          <p>Type amount in search bar, then tap Cash / Card / …</p>
        ) : (
          <>
            <span>Tap: pay</span>
            <span>Hold: pay without paper</span>
          </>
        )}
        <PaymentGuide till={till} />
      </div>
    </div>
  )
}

function MethodKey({ till, method, isFirst }: { till: Till; method: PaymentMethod; isFirst: boolean }) {
  const canPay = useStore(
    till,
    ({ bill, isPaying, layers }) =>
      (bill.lines.length > 0 || bill.customer !== null) &&
      !isPaying &&
      !layers.some(({ name }) => SHEETS.includes(name)),
  )
  const hasKeyboard = useMediaQuery(PRECISE_POINTER)
  const shortcut = shortcutKeyLabel(method.shortcut)
  const pay = (withReceipt: boolean) => {
    const typed = till.getState().entry.searchText
    void payBill(till, { method, typed, withReceipt })
  }
  const press = usePress({
    onDown: () => {
      const isHeld = Boolean(recheckHold(till.getState()))
      if (!isHeld && opensDrawer(method)) void openCashDrawer({ isQuiet: true })
    },
    // The end of a touch clicks whatever lies there by then, so the dialog comes after it.
    onPress: () => setTimeout(pay, 0, true),
    onHold: () => pay(false),
  })
  return (
    <button
      type="button"
      className={isFirst ? 'till-pay__key till-pay__key--first' : 'till-pay__key'}
      disabled={!canPay}
      {...press}
    >
      <MethodIcon method={method} />
      <span className="till-pay__name">{method.method_name || method.method_code}</span>
      {hasKeyboard && shortcut && (
        <span className="till-pay__shortcut" title={`Keyboard: optional tender in search, then ${shortcut}`}>
          <Kbd>{shortcut}</Kbd>
        </span>
      )}
    </button>
  )
}
