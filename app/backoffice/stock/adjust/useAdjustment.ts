import { useRef, useState } from 'react'
import { Refusal } from '../../../../common/refusal'
import type { Product } from '../../../data/products/product'
import { listRecords } from '../../../data/records/listRecords'
import { entityRefId } from '../../../data/records/shopRows'
import {
  type AdjustedStock,
  createStockAdjustment,
  type StockAction,
} from '../../../data/stock/recordMovement'
import { isDamageCategory } from '../../../data/stock/removalCategories'
import { isStockInMovement, type StockMovement } from '../../../data/stock/stockMovement'
import { listLocalSuppliers } from '../../../data/suppliers/suppliers'
import { useLive } from '../../../storage/live/useLive'
import { useTask } from '../../../ui/form/useTask'
import { useChangedWork } from '../../../ui/layers/unsavedWork'
import type { Quantity } from './quantity'
import { type Prefilled, rememberSource, rememberValues, startSource, startValues } from './remembered'
import { followBill, type Lists, sourceOfGoods, sourceOfRemoval, type Wanted } from './source'
import { NEW_REMOVAL, toAdjustment, type Values } from './values'

export interface AdjustmentProps extends Prefilled {
  /** By its server id, its local id or its key. */
  productId: number | string
  onClose: (reason: 'cancel' | 'save' | 'viewBill') => void
  /** After the dialog has closed. Screens that read with `useLive` need none. */
  onSuccess?: (saved: { productId: number | string; result: AdjustedStock }) => unknown
  /** For what fails when the dialog may be gone. */
  onBackgroundError?: (message: string) => void
  /** Left out: all four. */
  allowedActions?: readonly StockAction[] | null
  submitAdjustment?: typeof createStockAdjustment
}

export type Adjustment = ReturnType<typeof useAdjustment>

const NO_LISTS: Lists = { suppliers: [], bills: [] }

async function readLists(): Promise<Lists> {
  const [suppliers, bills] = await Promise.all([listLocalSuppliers(), listRecords('supplier_bills')])
  return { suppliers, bills }
}

const messageOf = (error: unknown, fallback: string) => (error instanceof Error && error.message) || fallback

/** What is typed and chosen in the stock dialog, and its booking. Nothing that is read later touches what was typed. */
export function useAdjustment(
  props: AdjustmentProps,
  product: Product | null | undefined,
  history: readonly StockMovement[],
) {
  const { productId, allowedActions, submitAdjustment = createStockAdjustment } = props
  const [values, setValues] = useState<Values>(() => ({
    action: allowedActions?.[0] ?? 'add',
    ...startValues(props),
  }))
  const [ofGoods, setOfGoods] = useState(() => startSource(props))
  const [ofRemoval, setOfRemoval] = useState<Wanted>({})
  const lists = useLive(['suppliers', 'supplier_bills'], readLists).data
  const task = useTask()
  const letGo = useChangedWork(values.quantity)
  const isBooked = useRef(false)
  const isRemoval = values.action === 'remove'

  function sourceIn(known: Lists) {
    if (!isRemoval) return sourceOfGoods(known, followBill(known, ofGoods))
    const ownSupplier = product?.supplier_id || product?.supplier_server_id || product?.supplier_local_id
    const otherwise = isDamageCategory(values.category) && ofRemoval.supplier !== '' ? ownSupplier : null
    return sourceOfRemoval(known, ofRemoval, history.filter(isStockInMovement), otherwise)
  }

  function set(change: Partial<Values>) {
    // A note that came with the row of a load list tells a supplier's prices, and says nothing of the next item.
    const { notes, ...others } = change
    rememberValues(props.initialNotes == null ? change : others)
    setValues(before => ({ ...before, ...change }))
  }

  async function book(stored: Product) {
    // A quick hand is there before the lists, and its goods belong on the remembered bill all the same.
    const source = sourceIn(lists ?? (await readLists()))
    const { quantity, options } = toAdjustment(values, stored, {
      supplier_id: entityRefId(source.supplier) || null,
      bill_id: entityRefId(source.bill) || null,
    })
    const result = await submitAdjustment(productId, values.action, quantity, options).catch(error => {
      if (!(error instanceof Refusal)) props.onBackgroundError?.(messageOf(error, 'Failed to update stock'))
      throw error
    })
    isBooked.current = true
    letGo()
    // Whom damaged goods go back to says nothing about the delivery that is being booked.
    if (!isRemoval) rememberSource(source)
    props.onClose('save')
    void tellSuccess(result)
  }

  async function tellSuccess(result: AdjustedStock) {
    try {
      await props.onSuccess?.({ productId, result })
    } catch (error) {
      console.error('After the stock was saved:', error)
      props.onBackgroundError?.(messageOf(error, 'Stock saved but refresh failed.'))
    }
  }

  return {
    values,
    set,
    source: sourceIn(lists ?? NO_LISTS),
    task,
    changeQuantity: (change: (quantity: Quantity) => Quantity) =>
      setValues(before => ({ ...before, quantity: change(before.quantity) })),
    chooseAction(action: StockAction) {
      set({ action, ...NEW_REMOVAL })
      setOfRemoval({})
    },
    chooseSource(wanted: Wanted) {
      if (isRemoval) return setOfRemoval(wanted)
      setOfGoods(wanted)
      rememberSource(sourceOfGoods(lists ?? NO_LISTS, wanted))
    },
    /** False when it was refused. */
    async save(): Promise<boolean> {
      // Between the booking and the closing there is time for one more press.
      if (!product || isBooked.current) return true
      return task.run(() => book(product), 'Failed to update stock')
    },
  }
}
