import { CashRegisterModal } from '../register/CashRegisterModal'
import type { LayerData } from '../screen/layerNames'
import type { Till } from '../screen/tillStore'
import {
  cancelRegisterDialog,
  completeRegisterOpen,
  forgetClosedRegister,
  handleAfterRegisterClosed,
} from './registerFlows'

/** The dialog that opens and closes registers, joined to this till. */
export function CashRegisterLayer({ till, data }: { till: Till; data: LayerData['cashRegister'] }) {
  const { mode } = data
  const afterClose = () => void handleAfterRegisterClosed(till)
  return (
    <CashRegisterModal
      key={mode}
      mode={mode}
      // The till asks only when somebody needs a register of his own, whatever else is open.
      forceShowOpenForm
      onComplete={register => (mode === 'close' ? afterClose() : completeRegisterOpen(till, register))}
      onClosed={() => forgetClosedRegister(till)}
      onDone={afterClose}
      onCancel={() => cancelRegisterDialog(till, mode)}
    />
  )
}
