import type { RegisterSession } from '../../data/registers/session'

export interface CashRegisterModalProps {
  mode: 'open' | 'close'
  /** Without a register when one was open already. */
  onComplete(register?: RegisterSession): void
  /** The register is closed and its report was read. */
  onDone?(): void
  onCancel?(): void
  /** Also when a register is open: somebody opens another one. */
  forceShowOpenForm?: boolean
}

/** Opens a register with a counted float, or closes the current one with what is in the drawer. */
export function CashRegisterModal(_props: CashRegisterModalProps) {
  return null
}
