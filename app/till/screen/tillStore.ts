import { createStore, type StoreApi } from 'zustand/vanilla'
import type { Id, SaleRegisterSession, StoredSale } from '../../../common/sale/records'
import type { usePermissions } from '../../auth/permissions'
import type { Product } from '../../data/products/product'
import type { PaymentMethod } from '../../data/registers/methodRules'
import { type Bill, emptyBill } from '../cart/bill'
import type { CustomerWait } from '../customer/customerWait'
import type { OpenLayer } from './layerNames'

/** Where the keypad types while a figure outside the search bar is being entered. */
export interface KeypadTarget {
  /** A digit, ".", "%", "-" or "+". */
  type(key: string): void
  backspace(): void
  clear(): void
  submit?(): void
}

export interface TillScope {
  id: Id
  business_id: Id
  branch_id: Id
}

/** Who stands at the till, when an employee signed in with a PIN. */
export interface TillCashier {
  employee_id: Id
  name: string
  is_cashier_admin: boolean
  /** Discounts up to this percent need no approval; null when this cashier may give none. */
  maxDiscountPercent: number | null
}

/** What just happened to a row of the cart, for its animation. */
export interface RowMark {
  /** In milliseconds. A row drawn much later shows nothing. */
  at: number
  added?: boolean
  quantity?: 'more' | 'less'
  discount?: boolean
}

export interface TillState {
  bill: Bill
  /** Of the newest change only, by `cart_item_id`; "bill" marks a new discount on the whole bill. */
  marks: Readonly<Record<string, RowMark>>
  /** The bill that was left, if there was one, is back. */
  isReady: boolean
  /** While a payment is being stored, the draft still holds its bill. */
  isDraftHeld: boolean
  entry: {
    searchText: string
    /** What was found for it; while more is typed still the former ones. */
    results: readonly Product[]
    /** The card that was reached with the arrow keys, -1 for none. The one after the results makes a new item. */
    resultFocus: number
    keypadTarget: KeypadTarget | null
  }
  /** While the list of customers is open for a purpose. */
  customerWait: CustomerWait | null
  /** A scan opens the stock dialog and sells nothing. */
  isAddingStock: boolean
  /** The shop wants every bill checked before it is paid. */
  checksEveryBill: boolean
  /** Where the arrow keys are during a check, and what was just checked if it was more than one. */
  recheckView: { side: 'recheck' | 'cart'; position: number; notice: { name: string; units: number } | null }
  /** What lies open over the till, the newest last. */
  layers: readonly OpenLayer[]
  /** What the screen shows beside the bill, read from the database. */
  feeds: { recentBills: readonly StoredSale[]; lastBill: StoredSale | null }
  /** `isOpen` is null until it is known. */
  register: { isOpen: boolean | null; session: SaleRegisterSession | null }
  /** How a bill can be paid here, in the order of the keys. */
  paymentMethods: readonly PaymentMethod[]
  /** From the press of a payment key until the payment cannot be lost any more. */
  isPaying: boolean
  /** There is so much cash in the drawer that some should be taken out. */
  remindCashOut: boolean
  /** Somebody is going over to another register, and signs in or chooses a drawer for it. */
  registerChange: 'signIn' | 'drawer' | null
  /** Null: the signed-in person sells. */
  cashier: TillCashier | null
  /** Without one in the shop nobody could approve anything, and nothing needs approval. */
  hasCashierAdmin: boolean
  /** Written by the page, which follows them. */
  rights: Pick<ReturnType<typeof usePermissions>, 'isOwnerOrAdmin' | 'hasPermission'>
}

/** One mounted till: all its state, for one person, business and branch. */
export interface Till extends Omit<StoreApi<TillState>, 'setState'> {
  readonly scope: TillScope
  setState(change: Partial<TillState> | ((state: TillState) => Partial<TillState>)): void
  isAlive(): boolean
  /** Shows the page before the till. */
  leave(): void
  /** Called when the page goes away: whatever comes later changes nothing. */
  end(): void
}

export function createTillStore(scope: TillScope, leave: () => void = () => {}): Till {
  let isAlive = true
  const store = createStore<TillState>(() => ({
    bill: emptyBill(),
    marks: {},
    isReady: false,
    isDraftHeld: false,
    entry: { searchText: '', results: [], resultFocus: -1, keypadTarget: null },
    customerWait: null,
    isAddingStock: false,
    checksEveryBill: false,
    recheckView: { side: 'recheck', position: 0, notice: null },
    layers: [],
    feeds: { recentBills: [], lastBill: null },
    register: { isOpen: null, session: null },
    paymentMethods: [],
    isPaying: false,
    remindCashOut: false,
    registerChange: null,
    cashier: null,
    hasCashierAdmin: false,
    rights: { isOwnerOrAdmin: false, hasPermission: () => false },
  }))
  return {
    ...store,
    scope,
    setState: change => {
      if (isAlive) store.setState(change)
    },
    isAlive: () => isAlive,
    leave,
    end: () => {
      isAlive = false
    },
  }
}

/** Changes the bill as it is now. `mark` lets the row show it. */
export function changeBill(
  till: Till,
  change: (bill: Bill) => Bill,
  mark?: { row: string } & Omit<RowMark, 'at'>,
): void {
  till.setState(({ bill }) => {
    if (!mark) return { bill: change(bill) }
    const { row, ...what } = mark
    return { bill: change(bill), marks: { [row]: { ...what, at: Date.now() } } }
  })
}

/** For work that waits: the returned function says whether the till and this very bill are still there. */
export function followBill(till: Till): () => boolean {
  const { billId } = till.getState().bill
  return () => till.isAlive() && till.getState().bill.billId === billId
}

export function setSearchText(till: Till, searchText: string): void {
  till.setState(({ entry }) => ({ entry: { ...entry, searchText, resultFocus: -1 } }))
}
