import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Channel } from '../../../../common/social/answers'
import type { Product } from '../../../data/products/product'
import type { StockCheckRequest } from '../../../data/suppliers/supplierKey'

export type DialogOfProduct = 'stickers' | 'purchased' | 'tags' | 'photos' | 'camera' | Channel

type ProductDialog =
  | { kind: DialogOfProduct; product: Product }
  | { kind: 'rename'; name: string; products: readonly Product[] }
  | { kind: 'bulkEdit' | 'supplierReports' }

interface ActionState {
  dialog: ProductDialog | null
  /** It may lie over the supplier reports. */
  stockCheck: { request?: StockCheckRequest } | null
  /** The products whose switch for the shopfront waits for the server, by `keyOf`. */
  publishing: readonly string[]
  /** The social channels that a product can be sent to, and where they fetch its photos. */
  channels: readonly Channel[]
  publicOrigin: string
}

export const actionState = createStore<ActionState>(() => ({
  dialog: null,
  stockCheck: null,
  publishing: [],
  channels: [],
  publicOrigin: '',
}))

export const useActionState = <Value>(select: (state: ActionState) => Value) => useStore(actionState, select)

export const openDialog = (dialog: ProductDialog) => actionState.setState({ dialog })
export const closeDialog = () => actionState.setState({ dialog: null })

export const openStockCheck = (request?: StockCheckRequest) =>
  actionState.setState({ stockCheck: { request } })
export const closeStockCheck = () => actionState.setState({ stockCheck: null })
