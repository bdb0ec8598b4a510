import { CashRegisterModal } from '../register/CashRegisterModal'
import type { LayerData } from '../screen/layerNames'
import type { Till } from '../screen/tillStore'
import { cancelRegisterDialog, completeRegisterOpen, handleAfterRegisterClosed } from './registerFlows'

/** The dialog that opens and closes registers, joined to this till. */
export function CashRegisterLayer({ till, data }: { till: Till; data: LayerData['cashRegister'] }) {
  const { mode, isNew } = data
  const afterClose = () => void handleAfterRegisterClosed(till)
  return (
    <CashRegisterModal
      key={mode}
      mode={mode}
      forceShowOpenForm={isNew}
      onComplete={register => (mode === 'close' ? afterClose() : completeRegisterOpen(till, register))}
      onDone={afterClose}
      onCancel={() => cancelRegisterDialog(till, mode)}
    />
  )
}
