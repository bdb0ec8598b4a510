/*
 * Connects the warranty popup to one cart line. The line is looked up by its key in the live
 * store, so the popup follows changes to the bill, and applying a text writes back under the same
 * key.
 */
import { useStore } from 'zustand'
import { WarrantyPopup } from '../../backoffice/productForm/WarrantyPopup'
import { findLine } from '../cart/bill'
import { showTillToast } from '../screen/feedback'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { updateCartItemWarranty } from './warranty'

export function WarrantyLayer({ till, data }: { till: Till; data: { lineKey: string } }) {
  const line = useStore(till, state => findLine(state.bill, data.lineKey))
  return (
    <WarrantyPopup
      targetItem={line}
      footerHint="Saved with the bill and printed on the receipt."
      onApply={text => updateCartItemWarranty(till, data.lineKey, text)}
      onNotice={showTillToast}
      onClose={() => closeLayer(till, 'warranty')}
    />
  )
}
