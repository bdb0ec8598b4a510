/*
 * Shows the register dialog and passes each of its outcomes to the register flows, together with
 * the till they act on. The mode is also the key, so a change of mode mounts a new dialog that
 * keeps no state of the former one.
 */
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
  return (
    <CashRegisterModal
      key={mode}
      mode={mode}
      onOpened={register => completeRegisterOpen(till, register)}
      onClosed={() => forgetClosedRegister(till)}
      onDone={() => void handleAfterRegisterClosed(till)}
      onCancel={() => cancelRegisterDialog(till, mode)}
    />
  )
}
