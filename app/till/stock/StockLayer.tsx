import { useEffect, useRef } from 'react'
import { formatQuantity } from '../../../common/money'
import type { StockKeypad } from '../../backoffice/stock/StockAdjustmentModal'
import type { AdjustedStock } from '../../data/stock/recordMovement'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { showTillFault, showTillToast } from '../screen/feedback'
import type { LayerData } from '../screen/layerNames'
import { closeLayer, takeKeypad } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

let loaded: typeof import('../../backoffice/stock/StockAdjustmentModal') | undefined

/** Comes before the layer is opened, so that the dialog is there for the very next key. */
export async function loadStockDialog(): Promise<void> {
  loaded ??= await import('../../backoffice/stock/StockAdjustmentModal')
}

/** The stock dialog over the cart, with the keypad typing its quantity. A phone has no room for both. */
export function StockLayer({ till, data }: { till: Till; data: LayerData['stockAdjustment'] }) {
  const isSideBySide = useMediaQuery('(min-width: 769px)')
  const keypad = useRef<StockKeypad>(null)
  useEffect(
    () =>
      takeKeypad(till, {
        type: key => keypad.current?.appendKey(key),
        backspace: () => keypad.current?.backspace(),
        clear: () => keypad.current?.resetQuantity(),
        submit: () => keypad.current?.submit(),
      }),
    [till],
  )
  return (
    loaded && (
      <loaded.StockAdjustmentModal
        productId={data.productId}
        isInside={isSideBySide}
        keypadBridgeRef={keypad}
        onClose={reason => {
          closeLayer(till, 'stockAdjustment')
          // Who opens a bill goes on with that: the next scan is to sell.
          if (reason === 'viewBill') till.setState({ isAddingStock: false })
        }}
        onSuccess={({ result }) => showSaved(result)}
        onBackgroundError={message => showTillFault(message || 'Stock update failed', 6000)}
      />
    )
  )
}

/** The dialog is gone, and with it the figure: this is all that tells that the goods are booked. */
function showSaved({ product_name, new_stock }: AdjustedStock): void {
  showTillToast(`${product_name || 'Product'}: ${formatQuantity(new_stock)} in stock`)
}
