import type { RegisterDateMismatch } from '../../../common/register/registerAge'
import type { ReturnSelection } from '../../../common/sale/returnValue'
import type { Expense } from '../../data/expenses/expenses'
import type { RegisterSession } from '../../data/registers/session'
import type { SaleWithItems } from '../../data/sales/saleLines'
import type { ApprovalRequest } from '../approvals/approvalRequest'
import type { ExactMatches } from '../catalogue/catalogue'
import type { NewCustomer } from '../customer/customerWait'
import type { SaleOffer, Sending } from '../payment/saleOffer'
import type { TenderQuestion, ValidityQuestion } from '../vouchers/questions'

/** Every layer that can lie over the till, with what it is opened with. */
export interface LayerData {
  searchHistory: undefined
  searchResults: undefined
  pictures: { images: string[]; currentIndex: number }
  billDiscount: undefined
  charges: { field: 'name' | 'tax' }
  newItem: { product_name?: string; barcode?: string; add_to_inventory?: boolean }
  customValue: undefined
  allItems: undefined
  /** A code that several products have. */
  sharedCode: ExactMatches & { code: string; openedAt: number }
  stockAdjustment: { productId: string }
  billDetails: { bill: SaleWithItems; startInSelectMode?: boolean; selection?: ReturnSelection }
  billHistory: { view: 'bills' | 'tokens' }
  holdBillNotes: undefined
  heldBills: undefined
  heldBillHistory: undefined
  approval: ApprovalRequest
  voucherValidity: ValidityQuestion
  voucherTender: TenderQuestion
  warranty: { lineKey: string }
  recheckQuantity: { lineKey: string }
  /** Without one, a new one. */
  expense: { expense?: Expense }
  expenseList: undefined
  customerForm: NewCustomer
  payment: undefined
  saleComplete: SaleOffer
  saleCustomer: { billId: string; sale: SaleWithItems; way?: Sending['way'] }
  cashOut: undefined
  registerAge: RegisterDateMismatch & { register: RegisterSession }
  cashRegister: { mode: 'open' | 'close' }
  /**
   * Who locked the till, if it is locked; `message` says why somebody has to sign in again. While the cashiers are on
   * their way to a new device nobody can be chosen.
   */
  cashierSignIn: { lockedEmployeeId: number | null; message?: string; isWaiting?: boolean }
  drawerSelection: undefined
  settings: undefined
}

export type LayerName = keyof LayerData

export type OpenLayer = { [Name in LayerName]: { name: Name; data: LayerData[Name] } }[LayerName]
