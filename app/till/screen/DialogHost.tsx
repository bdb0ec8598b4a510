import { type ComponentType, createElement, lazy, Suspense } from 'react'
import { useStore } from 'zustand'
import { ImageViewerModal } from '../../ui/pictures/ImageViewerModal'
import { SaleCompleteOffer } from '../payment/SaleCompleteOffer'
import type { LayerData, LayerName } from './layerNames'
import { closeLayer, openLayer } from './openLayers'
import type { Till } from './tillStore'

type Dialogs = { [Name in LayerName]?: ComponentType<{ till: Till; data: LayerData[Name] }> }

/** Fetches the code of a dialog when it is first opened, or before that with all others. */
const loaders: (() => Promise<unknown>)[] = []

function dialog<Name extends string, Props>(
  load: () => Promise<Record<Name, ComponentType<Props>>>,
  name: Name,
) {
  loaders.push(load)
  return lazy(async () => ({ default: (await load())[name] }))
}

/** The dialog of each layer. A new one is a line here and one in `layerNames`. */
const DIALOGS: Dialogs = {
  billDiscount: dialog(() => import('../entry/BillDiscountPopup'), 'BillDiscountPopup'),
  charges: dialog(() => import('../entry/AddChargesModal'), 'AddChargesModal'),
  newItem: dialog(() => import('../entry/AddNewItemModal'), 'AddNewItemModal'),
  customValue: dialog(() => import('../entry/CustomInputModal'), 'CustomInputModal'),
  pictures: ({ till, data }) => (
    <ImageViewerModal
      imageModal={data}
      setImageModal={next => (next ? openLayer(till, 'pictures', next) : closeLayer(till, 'pictures'))}
    />
  ),
  payment: dialog(() => import('../payment/PaymentModal'), 'PaymentModal'),
  // At hand from the start: the cashier counts the change by it.
  saleComplete: SaleCompleteOffer,
  cashRegister: dialog(() => import('../access/CashRegisterLayer'), 'CashRegisterLayer'),
  cashierSignIn: dialog(() => import('../access/CashierEmployeeLoginModal'), 'CashierEmployeeLoginModal'),
  drawerSelection: dialog(() => import('../access/DrawerSelectionModal'), 'DrawerSelectionModal'),
}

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
