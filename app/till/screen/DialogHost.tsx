import { type ComponentType, createElement, lazy, Suspense, useState } from 'react'
import { useStore } from 'zustand'
import { ImageViewerModal } from '../../ui/pictures/ImageViewerModal'
import { SaleCompleteOffer } from '../payment/SaleCompleteOffer'
import { StockLayer } from '../stock/StockLayer'
import type { LayerData, LayerName } from './layerNames'
import { closeLayer, openLayer } from './openLayers'
import { SettingsLayer } from './SettingsLayer'
import type { Till } from './tillStore'

type Dialogs = { [Name in LayerName]?: ComponentType<{ till: Till; data: LayerData[Name] }> }

/** Fetches the code of a dialog when it is first opened, or before that with all others. */
const loaders: (() => Promise<unknown>)[] = []

function dialog<Name extends string, Props extends object>(
  load: () => Promise<Record<Name, ComponentType<Props>>>,
  name: Name,
) {
  let Loaded: ComponentType<Props> | undefined
  const fetchView = async () => (Loaded = (await load())[name])
  const Fetched = lazy(async () => ({ default: await fetchView() }))
  loaders.push(fetchView)
  // `lazy` waits a moment also for code that is here, and the keys of that moment would go to the till.
  return function LoadedDialog(props: Props) {
    const [View] = useState<ComponentType<Props>>(() => Loaded ?? Fetched)
    return <View {...props} />
  }
}

/** The dialog of each layer. A new one is a line here and one in `layerNames`. */
const DIALOGS: Dialogs = {
  billDiscount: dialog(() => import('../entry/BillDiscountPopup'), 'BillDiscountPopup'),
  charges: dialog(() => import('../entry/AddChargesModal'), 'AddChargesModal'),
  newItem: dialog(() => import('../entry/AddNewItemModal'), 'AddNewItemModal'),
  customValue: dialog(() => import('../entry/CustomInputModal'), 'CustomInputModal'),
  allItems: dialog(() => import('../search/AllItemsModal'), 'AllItemsModal'),
  sharedCode: dialog(() => import('../search/DuplicateBarcodeModal'), 'DuplicateBarcodeModal'),
  billDetails: dialog(() => import('../bills/SaleBillDetailModal'), 'SaleBillDetailModal'),
  billHistory: dialog(() => import('../bills/BillHistory'), 'BillHistory'),
  holdBillNotes: dialog(() => import('../held/HoldBillNotesModal'), 'HoldBillNotesModal'),
  heldBills: dialog(() => import('../held/HeldBillsModal'), 'HeldBillsModal'),
  heldBillHistory: dialog(() => import('../held/HeldBillHistoryModal'), 'HeldBillHistoryModal'),
  // Much of the back office comes with it: fetched when somebody begins to add stock.
  stockAdjustment: StockLayer,
  pictures: ({ till, data }) => (
    <ImageViewerModal
      imageModal={data}
      setImageModal={next => (next ? openLayer(till, 'pictures', next) : closeLayer(till, 'pictures'))}
    />
  ),
  approval: dialog(() => import('../approvals/PosActionApprovalModal'), 'PosActionApprovalModal'),
  voucherValidity: dialog(() => import('../vouchers/GiftVoucherValidityPicker'), 'GiftVoucherValidityPicker'),
  voucherTender: dialog(() => import('../vouchers/GiftVoucherPrompt'), 'GiftVoucherPrompt'),
  warranty: dialog(() => import('../warranty/WarrantyLayer'), 'WarrantyLayer'),
  recheckQuantity: dialog(() => import('../recheck/RecheckQuantityDialog'), 'RecheckQuantityDialog'),
  expense: dialog(() => import('../panel/ExpenseLayer'), 'ExpenseLayer'),
  expenseList: dialog(() => import('../panel/ExpenseListLayer'), 'ExpenseListLayer'),
  customerForm: dialog(() => import('../customer/CustomerFormModal'), 'CustomerFormModal'),
  payment: dialog(() => import('../payment/PaymentModal'), 'PaymentModal'),
  // At hand from the start: the cashier counts the change by it.
  saleComplete: SaleCompleteOffer,
  saleCustomer: dialog(() => import('../payment/SaleCustomerForm'), 'SaleCustomerForm'),
  cashOut: dialog(() => import('../register/CashOutModal'), 'CashOutModal'),
  registerAge: dialog(() => import('../access/RegisterDateMismatchModal'), 'RegisterDateMismatchModal'),
  cashRegister: dialog(() => import('../access/CashRegisterLayer'), 'CashRegisterLayer'),
  cashierSignIn: dialog(() => import('../access/CashierEmployeeLoginModal'), 'CashierEmployeeLoginModal'),
  settings: SettingsLayer,
  drawerSelection: dialog(() => import('../access/DrawerSelectionModal'), 'DrawerSelectionModal'),
}

/** Stands beside the bill instead of over it, and is fetched like a dialog. */
export const BillRecheckPanel = dialog(() => import('../recheck/BillRecheckPanel'), 'BillRecheckPanel')

export const CustomerPicker = dialog(() => import('../customer/CustomerPicker'), 'CustomerPicker')
export const EmployeeResults = dialog(() => import('../search/EmployeeResults'), 'EmployeeResults')

/** A dialog must open when the network is down, also the first time. */
export const loadDialogs = () => Promise.allSettled(loaders.map(load => load()))

/** Everything that lies over the cart. Stands in the panel of the cart, which forms may cover alone. */
export function DialogHost({ till }: { till: Till }) {
  const layers = useStore(till, state => state.layers)
  return layers.map(({ name, data }) => {
    // The table pairs each name with the data that its layer is opened with.
    const View = DIALOGS[name] as ComponentType<{ till: Till; data: unknown }> | undefined
    return View && <Suspense key={name}>{createElement(View, { till, data })}</Suspense>
  })
}
